// A built world or model as a binary glTF file. The game's objects hold much that the format can't (shader
// patches, working data, colours above white), so a plain copy of what is visible is exported in their place.
import {
  BufferAttribute,
  BufferGeometry,
  type Color,
  DoubleSide,
  FrontSide,
  Group,
  InstancedMesh,
  type Material,
  Mesh,
  MeshBasicMaterial,
  type MeshLambertMaterial,
  MeshStandardMaterial,
  type Object3D,
  PointLight,
  type Texture,
  Vector3,
} from 'three'
import { GLTFExporter } from 'three/addons/exporters/GLTFExporter.js'
import { saturate } from '../../shared/maths'
import { UP } from '../../shared/space'

const _normale = new Vector3()

export async function exportGlb(objet: Object3D): Promise<ArrayBuffer> {
  // The painter fills its canvases once the code that asked for them has yielded.
  await new Promise(suite => setTimeout(suite))
  objet.updateMatrixWorld(true)
  const copie = new Copiste().objet(objet) ?? new Group()
  return (await new GLTFExporter().parseAsync(copie, { binary: true, trs: true })) as ArrayBuffer
}

/** What the original shares, the copy shares too. */
class Copiste {
  private readonly formes = new Map<string, BufferGeometry>()
  private readonly matieres = new Map<string, Material>()

  objet(source: Object3D): Object3D | null {
    if (!source.visible) return null
    const corps = source instanceof Mesh ? this.maille(source) : lampe(source)
    const enfants = source.children.map(enfant => this.objet(enfant)).filter(enfant => enfant !== null)
    if (!corps && !enfants.length) return null
    const copie = corps ?? new Group()
    copie.name = source.name
    if (source.matrix.determinant()) source.matrix.decompose(copie.position, copie.quaternion, copie.scale)
    else copie.scale.setScalar(0)
    copie.quaternion.normalize()
    for (const enfant of enfants) copie.add(enfant)
    return copie
  }

  private maille(source: Mesh): Mesh | null {
    const { geometry } = source
    const sources = [source.material].flat()
    if (!sources.every(estExportable) || !estFigee(geometry)) return null
    const forme = this.forme(
      geometry,
      sources.some(matiere => matiere.vertexColors),
    )
    const copies = sources.map(matiere => this.matiere(matiere, forme.hasAttribute('uv')))
    const matiere = Array.isArray(source.material) ? copies : copies[0]
    if (!(source instanceof InstancedMesh)) return new Mesh(forme, matiere)
    if (!source.count) return null
    const semis = new InstancedMesh(forme, matiere, source.count)
    semis.instanceMatrix = source.instanceMatrix
    semis.instanceColor = source.instanceColor
    return semis
  }

  private forme(source: BufferGeometry, teintee: boolean): BufferGeometry {
    const cle = `${source.uuid}:${teintee}`
    const connue = this.formes.get(cle)
    if (connue) return connue
    const { position, normal, uv, color } = source.attributes
    const forme = new BufferGeometry().setIndex(source.index).setAttribute('position', enFlottants(position))
    if (normal) forme.setAttribute('normal', unitaires(enFlottants(normal)))
    if (uv) forme.setAttribute('uv', enFlottants(uv))
    if (color && teintee) forme.setAttribute('color', enFlottants(color, saturate))
    forme.groups = source.groups
    forme.drawRange = source.drawRange
    this.formes.set(cle, forme)
    return forme
  }

  private matiere(source: Material, avecUv: boolean): Material {
    const cle = `${source.uuid}:${avecUv}`
    if (!this.matieres.has(cle)) this.matieres.set(cle, matiereSimple(source as MeshLambertMaterial, avecUv))
    return this.matieres.get(cle)!
  }
}

/** What only a shader draws has no look of its own to store. */
const estExportable = (matiere: Material): boolean =>
  matiere.visible && matiere.colorWrite && 'color' in matiere && !('isShaderMaterial' in matiere)

/** Whether its points lie in memory, and not on the graphics card alone. */
function estFigee(forme: BufferGeometry): boolean {
  const { position } = forme.attributes
  return (
    position?.count > 0 &&
    'array' in position &&
    forme.drawRange.count > 0 &&
    !('isInstancedBufferGeometry' in forme)
  )
}

function enFlottants(
  source: BufferGeometry['attributes'][string],
  borner = (valeur: number) => valeur,
): BufferAttribute {
  const { count, itemSize } = source
  const valeurs = new Float32Array(count * itemSize)
  for (let i = 0; i < count; i++) {
    for (let k = 0; k < itemSize; k++) valeurs[i * itemSize + k] = borner(source.getComponent(i, k) || 0)
  }
  return new BufferAttribute(valeurs, itemSize)
}

function unitaires(normales: BufferAttribute): BufferAttribute {
  for (let i = 0; i < normales.count; i++) {
    _normale.fromBufferAttribute(normales, i)
    const { x, y, z } = _normale.lengthSq() > 1e-12 ? _normale.normalize() : UP
    normales.setXYZ(i, x, y, z)
  }
  return normales
}

function matiereSimple(source: MeshLambertMaterial, avecUv: boolean): Material {
  const image = (texture: Texture | null) =>
    avecUv && texture?.image && !texture.isRenderTargetTexture ? texture : null
  const { name, transparent, vertexColors } = source
  const commun = {
    name,
    transparent,
    vertexColors,
    color: bornee(source.color),
    map: image(source.map),
    opacity: saturate(source.opacity),
    alphaTest: source.alphaTest,
    side: source.side === FrontSide ? FrontSide : DoubleSide,
  }
  if (!source.emissive) return new MeshBasicMaterial(commun)
  const emissive = bornee(source.emissive.clone().multiplyScalar(source.emissiveIntensity))
  return new MeshStandardMaterial({
    ...commun,
    emissive,
    emissiveMap: image(source.emissiveMap),
    roughness: 1,
    metalness: 0,
  })
}

const bornee = (couleur: Color): Color => couleur.clone().fromArray(couleur.toArray().map(saturate))

function lampe(source: Object3D): PointLight | null {
  if (!(source instanceof PointLight) || source.intensity <= 0) return null
  return new PointLight(bornee(source.color), source.intensity, source.distance)
}
