// What there is to see of Dada: twice a second, rays go from the camera to places all over his body, and what they meet
// counts as far as the shader leaves it in the picture. Nothing is drawn for it.
//
// It sees the map's walls, doors, furniture, trunks and ground, and every needle and leaf where it hangs in still air. It
// doesn't see people and monsters who stand before him, nor rain and smoke.
import type { InstancedMesh, Material, Mesh, Texture } from 'three'
import { Matrix4 } from 'three/src/math/Matrix4.js'
import { Ray } from 'three/src/math/Ray.js'
import { Sphere } from 'three/src/math/Sphere.js'
import { Vector3 } from 'three/src/math/Vector3.js'
import { cutShare, growthOf, isLeftOut, isOfHouse } from '../../../src/engine/render/see-through-cut'
import type { Moteur } from '../../../src/jeu/types'

const LIEUX = [
  ['head', 'spine', 'hips', 'upperarm.L', 'upperarm.R', 'forearm.L', 'forearm.R'],
  ['thigh.L', 'thigh.R', 'shin.L', 'shin.R', 'foot.L', 'foot.R'],
].flat()
/** Metres from a bone to the skin that faces the camera, about. */
const CHAIR = 0.14
/** Metres that a look goes on behind what it has met, and how many things it passes. */
const SUITE = { pas: 0.03, fois: 8 }
/** Metres of a cell of the ground. */
const CASE = 4
/** Share of first person, and of a raised scope, from which he isn't meant to be seen. */
const SES_YEUX = 0.3

/** Of 255, below which a pixel is as good as black. */
const NOIR = 12

/** One tree's needles, or one bush. */
interface Feuillage {
  mesh: Mesh
  place: Matrix4
  boule: Sphere
  sorte: 'crowns' | 'plants'
}

/** Share of the picture that a player sees as black. Only while the frame is still on the canvas. */
export function partNoire({ vp }: Moteur): number {
  const { width, height } = vp.renderer.domElement
  const ctx = new OffscreenCanvas(width, height).getContext('2d')!
  ctx.drawImage(vp.renderer.domElement, 0, 0)
  const { data } = ctx.getImageData(0, 0, width, height)
  let noirs = 0
  for (let i = 0; i < data.length; i += 4) if (Math.max(data[i], data[i + 1], data[i + 2]) < NOIR) noirs++
  return (4 * noirs) / data.length
}

/** A geometry's triangles, three corners each. */
interface Faces {
  coins: Float32Array
  uvs: Float32Array
}

const _faces = new WeakMap<object, Faces>()
const _trous = new WeakMap<Texture, ((u: number, v: number) => boolean) | null>()
const _vers = new Vector3()
const _but = new Vector3()
const _point = new Vector3()
const _inverse = new Matrix4()
const _regard = new Ray()
const _oeil = new Vector3()
const _rayon = new Vector3()

export class Regard {
  private cases: Map<string, Feuillage[]> | null = null

  constructor(private readonly P: Moteur) {}

  /** Share of Dada's body that is hidden; null while the picture isn't about him. */
  cache(): number | null {
    const { state, dada, vp, life } = this.P
    if (state.view || life.dead || !state.thinning) return null
    if (state.fpK > SES_YEUX || state.scope > SES_YEUX) return 0
    if (state.unseen) return 1
    const oeil = vp.camera.position
    this.cases ??= this.planter()
    const proches = this.entre(oeil, dada.root.position)
    let somme = 0
    for (const nom of LIEUX) {
      dada.bones[nom].getWorldPosition(_but)
      somme += Math.max(this.parLesMurs(oeil, _but), this.parLesFeuilles(oeil, _but, proches))
    }
    return somme / LIEUX.length
  }

  private reste(point: Vector3, sorte: Feuillage['sorte'] | null, deLaMaison = false): number {
    const { uOccA, uOccB, uOccC, uOccD, house, ...pousse } = this.P.state.thinning!
    const murs = deLaMaison ? house : [uOccC.value, uOccD.value]
    if (murs.some(mur => isLeftOut(point, mur, uOccA.value, uOccB.value))) return 0
    return 1 - cutShare(point, uOccA.value, uOccB.value, sorte && pousse[sorte])
  }

  private parLesMurs(oeil: Vector3, but: Vector3): number {
    let pire = 0
    _point.copy(oeil)
    _vers.subVectors(but, oeil).normalize()
    for (let fois = 0; fois < SUITE.fois; fois++) {
      const loin = this.P.world.blockCamera(_point, but)
      if (loin === null || _point.distanceTo(but) - loin < CHAIR) break
      const mur = this.P.world.cast(_regard.set(_point, _vers), loin + SUITE.pas, true)?.object as Mesh
      const [matiere] = [mur?.material ?? []].flat()
      _point.addScaledVector(_vers, loin)
      pire = Math.max(pire, this.reste(_point, null, isOfHouse(matiere?.name ?? '')))
      _point.addScaledVector(_vers, SUITE.pas)
    }
    return pire
  }

  private parLesFeuilles(oeil: Vector3, but: Vector3, proches: Feuillage[]): number {
    const longueur = oeil.distanceTo(but)
    const fin = 1 - CHAIR / longueur
    let pire = 0
    for (const { mesh, place, boule, sorte } of proches) {
      _vers.subVectors(but, oeil)
      const t = Math.min(1, Math.max(0, _point.subVectors(boule.center, oeil).dot(_vers) / longueur ** 2))
      if (_point.copy(oeil).addScaledVector(_vers, t).distanceTo(boule.center) > boule.radius) continue
      _inverse.copy(place).invert()
      _oeil.copy(oeil).applyMatrix4(_inverse)
      _rayon.copy(but).applyMatrix4(_inverse).sub(_oeil)
      traverser(mesh, _oeil, _rayon, ou => {
        if (ou < fin) pire = Math.max(pire, this.reste(_point.copy(oeil).addScaledVector(_vers, ou), sorte))
      })
    }
    return pire
  }

  /** What grows in the cells round both. */
  private entre(a: Vector3, b: Vector3): Feuillage[] {
    const trouves = new Set<Feuillage>()
    for (const { x, z } of [a, b])
      for (const feuillage of this.cases!.get(caseDe(x, z)) ?? []) trouves.add(feuillage)
    return [...trouves]
  }

  /** Everything that grows on the map, by the cells over which it hangs. */
  private planter(): Map<string, Feuillage[]> {
    const cases = new Map<string, Feuillage[]>()
    const { W } = this.P.world
    const auLoin = new Set<object>((W.lodTiles ?? []).flatMap(({ far }) => far))
    const poser = (mesh: Mesh, place: Matrix4, sorte: Feuillage['sorte']) => {
      if (!mesh.geometry.boundingSphere) mesh.geometry.computeBoundingSphere()
      const boule = new Sphere().copy(mesh.geometry.boundingSphere as Sphere).applyMatrix4(place)
      const { center, radius } = boule
      for (let x = center.x - radius; x < center.x + radius + CASE; x += CASE)
        for (let z = center.z - radius; z < center.z + radius + CASE; z += CASE) {
          const cle = caseDe(x, z)
          if (!cases.has(cle)) cases.set(cle, [])
          cases.get(cle)!.push({ mesh, place, boule, sorte })
        }
    }
    W.group.traverse(objet => {
      const mesh = objet as InstancedMesh
      // Buckets hold copies of what the tiles hold.
      if (!mesh.isMesh || mesh.name.startsWith('seau:') || auLoin.has(mesh)) return
      const sorte = growthOf(([mesh.material].flat() as Material[])[0]?.name ?? '')
      if (!sorte) return
      for (let i = 0; i < (mesh.isInstancedMesh ? mesh.count : 1); i++) {
        const place = new Matrix4()
        if (mesh.isInstancedMesh) mesh.getMatrixAt(i, place)
        poser(mesh, place.premultiply(mesh.matrixWorld), sorte)
      }
    })
    return cases
  }
}

const caseDe = (x: number, z: number) => `${Math.floor(x / CASE)},${Math.floor(z / CASE)}`

/** Calls `touche` with the share of the ray at which each triangle is met where its picture isn't empty. */
function traverser(mesh: Mesh, de: Vector3, vers: Vector3, touche: (ou: number) => void): void {
  const { coins: p, uvs } = facesDe(mesh)
  const plein = trousDe(mesh)
  for (let i = 0, k = 0; i < p.length; i += 9, k += 6) {
    const [ax, ay, az] = [p[i], p[i + 1], p[i + 2]]
    const [bx, by, bz] = [p[i + 3] - ax, p[i + 4] - ay, p[i + 5] - az]
    const [cx, cy, cz] = [p[i + 6] - ax, p[i + 7] - ay, p[i + 8] - az]
    const px = vers.y * cz - vers.z * cy
    const py = vers.z * cx - vers.x * cz
    const pz = vers.x * cy - vers.y * cx
    const det = bx * px + by * py + bz * pz
    if (Math.abs(det) < 1e-12) continue
    const [tx, ty, tz] = [de.x - ax, de.y - ay, de.z - az]
    const u = (tx * px + ty * py + tz * pz) / det
    if (u < 0 || u > 1) continue
    const qx = ty * bz - tz * by
    const qy = tz * bx - tx * bz
    const qz = tx * by - ty * bx
    const v = (vers.x * qx + vers.y * qy + vers.z * qz) / det
    if (v < 0 || u + v > 1) continue
    const ou = (cx * qx + cy * qy + cz * qz) / det
    if (ou < 0 || ou > 1) continue
    const w = 1 - u - v
    if (
      !plein ||
      plein(w * uvs[k] + u * uvs[k + 2] + v * uvs[k + 4], w * uvs[k + 1] + u * uvs[k + 3] + v * uvs[k + 5])
    )
      touche(ou)
  }
}

function facesDe({ geometry }: Mesh): Faces {
  let faces = _faces.get(geometry)
  if (!faces) {
    const { index, attributes } = geometry
    const { position, uv } = attributes
    const n = index?.count ?? position.count
    faces = { coins: new Float32Array(3 * n), uvs: new Float32Array(2 * n) }
    for (let i = 0; i < n; i++) {
      const sommet = index ? index.getX(i) : i
      faces.coins.set([position.getX(sommet), position.getY(sommet), position.getZ(sommet)], 3 * i)
      if (uv) faces.uvs.set([uv.getX(sommet), uv.getY(sommet)], 2 * i)
    }
    _faces.set(geometry, faces)
  }
  return faces
}

/** Answers where the picture of a cut-out is painted; null for what has no holes. */
function trousDe({ material }: Mesh): ((u: number, v: number) => boolean) | null {
  const { map, alphaTest } = [material].flat()[0] as Material & { map?: Texture | null }
  // Node has no pictures: there every leaf fills its card.
  if (!map || !alphaTest || typeof OffscreenCanvas === 'undefined') return null
  let plein = _trous.get(map)
  if (plein === undefined) _trous.set(map, (plein = lireTrous(map, alphaTest)))
  return plein
}

function lireTrous(map: Texture, alphaTest: number): ((u: number, v: number) => boolean) | null {
  const image = map.image as CanvasImageSource & { width: number; height: number; data?: ArrayLike<number> }
  const { width, height } = image
  let points = image.data
  if (!points) {
    const ctx = new OffscreenCanvas(width, height).getContext('2d')!
    ctx.drawImage(image, 0, 0)
    points = ctx.getImageData(0, 0, width, height).data
  }
  const dans = (k: number, n: number) => Math.floor((k - Math.floor(k)) * n)
  return (u, v) => {
    const ligne = dans(map.flipY ? 1 - v : v, height)
    return points[4 * (ligne * width + dans(u, width)) + 3] >= 255 * alphaTest
  }
}
