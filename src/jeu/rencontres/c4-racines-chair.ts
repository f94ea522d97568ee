// What a root wall is made of: roots that have climbed over a doorway as they climb the walls beside it, and the flesh
// that swells out between them.
import { Group, type Mesh, Vector2, Vector3 } from 'three'
import { cellarStandard } from '../../props/cave/base'
import { type CellarBuilder, cellarBuilder, finishCellarPiece, RAW } from '../../props/cave/kit'
import { fleshGlowTexture, fleshTexture } from '../../props/cave/textures'
import { livingTube, taper } from '../../props/cave/tube-vivant'
import { livingMaterial, tendrilMaterial } from '../../props/cave/vivant'
import { useShadowTwins } from '../../props/meubles/ombres'
import { gridIndices, indexedGeometry, SIDES, times } from '../../props/meubles/solides'
import { distanceToSegment, lerp, smoothstep, TAU } from '../../shared/maths'
import { fbm } from '../../world/textures/tex'

/** Metres from the floor to the top of a doorway. */
const PASSAGE = 2.1
/** Metres out of the wall's middle: its stones, the beam over a wide door, the flesh in its folds and at its fullest. */
const SORTIE = { pierre: 0.13, poutre: 0.24, pli: 0.11, pleine: 0.24 }
/** Metres by which the flesh may creep over the frame, between two of its vertices, and in which it swells from a root. */
const PEAU = { cote: 0.3, haut: 0.5, maille: 0.06, gonfle: 0.17 }
/** Where each root leaves the floor and where it ends, in halves of the doorway's width; the metres that it climbs. */
// biome-ignore format: a table
const RACINES = [
  [-1.12, -1.75, 3.1], [-0.95, -1.1, 3.5], [-0.85, -0.5, 2.7], [-0.7, 0.05, 3], [0.22, 0.42, 3.4],
  [0.72, 0.25, 2.5], [0.86, 0.8, 3.2], [0.98, 1.25, 2.9], [1.14, 1.85, 3.3],
]
const BOUT = 0.008

/** A root or a branch of it, flat on the wall. `avant`: the metres of the root that lie before the branch. */
interface Brin {
  points: Vector2[]
  rayon: number
  k: number
  avant: number
}

/** It stands on the middle of the doorway, and has a face to both rooms. */
export function buildRootWall(largeur: number): Group {
  const b = cellarBuilder(4950)
  const brins = RACINES.flatMap((_, i) => pousser(b, i, largeur))
  addFlesh(b, brins, largeur)
  for (const brin of brins) addRoot(b, brin)
  const devant = finishCellarPiece(b, 'mur de racines', {})
  const derriere = useShadowTwins(devant.clone())
  derriere.rotation.y = Math.PI
  for (const mesh of [...devant.children, ...derriere.children] as Mesh[]) {
    mesh.receiveShadow = true
    cacherLeDos(mesh)
  }
  return new Group().add(devant, derriere)
}

function pousser(b: CellarBuilder, i: number, largeur: number): Brin[] {
  const [pied, tete, hauteur] = RACINES[i]
  const [rayon, phase, k] = [0.07 + 0.035 * b.R(), TAU * b.R(), 7 + 13 * i]
  const points = times(15, j => {
    const t = j / 14
    const x = (lerp(pied, tete, t ** 1.4) * largeur) / 2
    return new Vector2(x + 0.08 * Math.sqrt(t) * Math.sin(2.6 * t * hauteur + phase), hauteur * t)
  })
  const branches = SIDES.map(cote => {
    const fourche = 2 + Math.floor(7 * b.R())
    const [{ x, y }, longueur] = [points[fourche], 0.4 + 0.7 * b.R()]
    return {
      points: times(7, j => {
        const t = j / 6
        const monte = (0.6 - 0.25 * t) * t * longueur + 0.03 * Math.sin(7 * t)
        return new Vector2(x + 0.75 * cote * t * longueur, y + monte)
      }),
      rayon: Math.max(0.022, 0.6 * taper(rayon, BOUT, fourche / 14)),
      k,
      avant: y,
    }
  })
  return [{ points, rayon, k, avant: 0 }, ...branches]
}

function addFlesh(b: CellarBuilder, brins: Brin[], largeur: number): void {
  const [w, h] = [largeur + 2 * PEAU.cote, PASSAGE + PEAU.haut]
  const [m, n] = [w, h].map(metres => Math.round(metres / PEAU.maille))
  const [bord, plis] = [fbm(4981, 7, 2), fbm(4952, 6, 2)]
  const [positions, uv, col]: number[][] = [[], [], []]
  for (let i = 0; i <= n; i++) {
    for (let j = 0; j <= m; j++) {
      const [x, y] = [(j / m - 0.5) * w, (i / n) * h]
      const [u, v] = [x / 4 + 0.5, y / 4]
      const libre = Math.min(...brins.map(brin => ecart(brin, x, y)))
      const pleine = smoothstep(0, PEAU.gonfle, libre) * smoothstep(0, 0.1, Math.abs(plis(u, 2 * v) - 0.5))
      const sortie = lerp(SORTIE.pli, SORTIE.pleine, pleine) + 0.6 * (appui(y) - SORTIE.pierre)
      // its rim sinks into the stones
      const dedans = Math.min(largeur / 2 - Math.abs(x), PASSAGE - y) + 0.9 * (bord(u, v) - 0.32)
      positions.push(x, y, -lerp(0.04, sortie, smoothstep(-0.02, 0.1, dedans)))
      uv.push(0.9 * x, 0.9 * y)
      const clair = lerp(0.36, 0.95, pleine) * lerp(0.65, 1, y / h)
      col.push(clair, 0.5 * clair, 0.45 * clair)
    }
  }
  const peau = indexedGeometry(positions, gridIndices(n + 1, m + 1, { flip: true }), { uv, col })
  b.add(peau, fleshMaterial(), RAW)
}

/** The cocoons' flesh, but it lies still: a charge sticks to it. */
function fleshMaterial() {
  const look = { map: fleshTexture(), emissive: '#ffffff', emissiveMap: fleshGlowTexture() }
  return livingMaterial(
    'chair-des-murs',
    () => cellarStandard({ ...look, roughness: 0.7, flatShading: false }),
    { beat: [0.15, 0.55] },
  )
}

/** Metres from there to the root's skin, about. */
function ecart({ points, rayon }: Brin, x: number, y: number): number {
  let pres = Infinity
  for (let i = 1; i < points.length; i++) {
    const [a, z] = [points[i - 1], points[i]]
    pres = Math.min(pres, distanceToSegment(x, y, a.x, a.y, z.x, z.y))
  }
  return pres - 0.4 * rayon
}

/** Metres out of the wall's middle at which a root finds a hold, at that height. */
function appui(y: number): number {
  return lerp(SORTIE.pierre, SORTIE.poutre, smoothstep(1.85, 2.2, y) * smoothstep(2.75, 2.4, y))
}

/** Its tip curls into the room. */
function addRoot(b: CellarBuilder, { points, rayon, k, avant }: Brin): void {
  const boucle = avant ? 0.03 : 0.2
  const axe = points.map(({ x, y }, i) => {
    const t = i / (points.length - 1)
    return new Vector3(x, y, -appui(y) - 0.5 * taper(rayon, BOUT, t) - boucle * smoothstep(0.88, 1, t))
  })
  livingTube(b, tendrilMaterial('racines-mur', 'mur', 0.32), axe, {
    r0: rayon,
    r1: BOUT,
    sides: 6,
    step: 0.12,
    k,
    d0: avant,
    c0: avant / 4,
    c1: avant ? 0.8 : 1,
    nod: 0.16,
    wf: distance => (distance / 4) ** 1.6,
  })
}

const _oeil = new Vector3()

/** With Dada's back to the wall the camera is in it, and would see its roots from behind, right before him. */
function cacherLeDos(mesh: Mesh): void {
  mesh.onBeforeRender = (_renderer, _scene, { matrixWorld }, { drawRange }) => {
    if (mesh.worldToLocal(_oeil.setFromMatrixPosition(matrixWorld)).z > 0) drawRange.count = 0
  }
  mesh.onAfterRender = (_renderer, _scene, _camera, { drawRange }) => {
    drawRange.count = Infinity
  }
}
