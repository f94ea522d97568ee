// What the encounters and the endings build their things with, while the game runs.
import {
  BoxGeometry,
  type BufferGeometry,
  CatmullRomCurve3,
  type ColorRepresentation,
  IcosahedronGeometry,
  type Material,
  Mesh,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
  PointLight,
  type Texture,
  TubeGeometry,
  Vector3,
} from 'three'
import { canvas2d } from '../../shared/canvas'
import { between } from '../../shared/random'
import { canvasTexture } from '../../shared/texture'
import { applyRetroSnap } from '../../world/render/snap'
import type { MapWorld, Triple } from '../../world/types'

export const PESANTEUR = 9.8
/** A lump of radius 1, for all rubble. */
export const CAILLOU = new IcosahedronGeometry(1, 0)

export const autour = (ampleur: number) => between(-ampleur, ampleur)

export function matiere(
  color: ColorRepresentation,
  roughness: number,
  plus: MeshStandardMaterialParameters = {},
) {
  return applyRetroSnap(new MeshStandardMaterial({ color, roughness, flatShading: true, ...plus }))
}

export function piece(
  geometry: BufferGeometry,
  material: Material | Material[],
  at: Triple = [0, 0, 0],
): Mesh {
  const mesh = new Mesh(geometry, material)
  mesh.position.set(...at)
  mesh.castShadow = mesh.receiveShadow = true
  return mesh
}

export const pave = (taille: Triple, material: Material | Material[], at?: Triple) =>
  piece(new BoxGeometry(...taille), material, at)

export function fil(points: Triple[], rayon: number, couleur: string): Mesh {
  const courbe = new CatmullRomCurve3(points.map(point => new Vector3(...point)))
  return piece(new TubeGeometry(courbe, 10, rayon, 4), matiere(couleur, 0.6))
}

/** A white spot: `coeur` is its alpha in the middle, `mi` at the share `ou` of its radius. */
export function tacheDouce(coeur: number, ou: number, mi: number): Texture {
  const { canvas, ctx } = canvas2d(64, 64)
  const fondu = ctx.createRadialGradient(32, 32, 0, 32, 32, 32)
  fondu.addColorStop(0, `rgba(255,255,255,${coeur})`)
  fondu.addColorStop(ou, `rgba(255,255,255,${mi})`)
  fondu.addColorStop(1, 'rgba(255,255,255,0)')
  ctx.fillStyle = fondu
  ctx.fillRect(0, 0, 64, 64)
  return canvasTexture(canvas, { filter: 'smooth' })
}

/** A dark light from the world's reserve: a new one would have every lit material compiled again. */
export function emprunter(
  W: MapWorld,
  at: Vector3,
  couleur: string,
  portee: number,
  decay: number,
): PointLight {
  const light = W.emprunterLumiere?.(couleur, portee, decay) ?? new PointLight(couleur, 0, portee, decay)
  light.position.copy(at)
  return light
}

export function rendre(W: MapWorld, light: PointLight): void {
  light.intensity = 0
  W.reserveLumieres?.push(light)
}
