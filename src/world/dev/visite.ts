// A built map on the looking page, and the sheet on which its pictures are laid out.
import {
  Color,
  DirectionalLight,
  Fog,
  HemisphereLight,
  PerspectiveCamera,
  Scene,
  Vector3,
  type WebGLRenderer,
} from 'three'
import { canvas2d } from '../../shared/canvas'
import { DEGREES } from '../../shared/maths'
import { buildExterior } from '../build'
import { buildInterior } from '../interior'
import { retroSnapUniform } from '../render/snap'
import { lightPreset } from '../scene/light-presets'
import type { InteriorFloor, MapDocument, MapWorld } from '../types'

/**
 * Height of the eye above the floor or ground, in metres.
 */
export const OEIL = 1.65
/**
 * Camera proportions, render size, snapping grid and the cells of the sheet all follow from this
 * one size.
 */
export const IMAGE = { largeur: 480, hauteur: 270 }

/** A built map in the light that the game gives it, and somebody who walks in it. */
export class Visite {
  readonly scene = new Scene()
  readonly camera = new PerspectiveCamera(62, IMAGE.largeur / IMAGE.hauteur, 0.05, 1200)
  readonly world: MapWorld
  private readonly ciel = new HemisphereLight()
  private readonly cle = new DirectionalLight()
  /**
   * The last time given to `avancer`; the next step is measured from it.
   */
  private temps = 0

  constructor(readonly map: MapDocument) {
    this.world = map.kind === 'interieur' ? buildInterior(map, { pieces: true }) : buildExterior(map)
    // The world gets the camera's own position vector, not a copy, so it follows each move without
    // being told.
    this.world.camPos = this.camera.position
    const { cle } = this
    cle.castShadow = true
    cle.shadow.mapSize.set(2048, 2048)
    cle.shadow.normalBias = 0.05
    // Shadows cover 80 × 80 m around the target. `viser` puts the light 90 m from it, well between
    // near and far.
    Object.assign(cle.shadow.camera, { left: -40, right: 40, top: 40, bottom: -40, near: 1, far: 200 })
    // The light's target has to be in the scene too, or three.js wouldn't update its world matrix
    // when it is moved.
    this.scene.add(this.world.group, this.ciel, cle, cle.target)
    // Has to run before any `viser`, which reads the sun's direction stored here.
    this.eclairer(map.lumiere)
    this.avancer(0.3)
  }

  get dedans(): boolean {
    return this.world.floors.length > 0
  }

  /**
   * Changes colours, strengths and fog at once, but only stores the direction of the sun. The
   * light itself moves at the next `viser`.
   */
  eclairer(lumiere?: string, brouillard = true): void {
    const { sky, hemi, sun, fogK, inside } = lightPreset({ lumiere })
    const fond = new Color(this.dedans ? '#08080b' : sky)
    this.scene.background = fond
    // Outside, fog runs from 10 to 75 m at a `fogK` of 1, and from 5 to 37.5 m at 0.5. Inside it
    // is fixed.
    this.scene.fog = this.dedans ? new Fog(fond, 4, 26) : new Fog(fond, 10 * fogK, 75 * fogK)
    if (!brouillard) this.scene.fog = new Fog(fond, 500, 1000)
    this.ciel.color.set(this.dedans ? '#8a8ea4' : hemi[0])
    this.ciel.groundColor.set(hemi[1])
    this.ciel.intensity = this.dedans ? 0.7 * inside : 0.76 * hemi[2]
    this.cle.color.set(sun[0])
    this.cle.intensity = this.dedans ? 0.12 * inside : 1.47 * sun[1]
    this.cle.userData.vers = new Vector3(...sun[2]).normalize()
  }

  avancer(temps: number): void {
    // If time jumps back, the step is 0 and not negative.
    for (const anim of this.world.anims) anim(temps, Math.max(0, temps - this.temps))
    this.temps = temps
  }

  /**
   * Without a matching id, the first floor at or above ground level is taken, then the first of
   * all. Only a world without floors gives undefined.
   */
  etage(id?: string | null): InteriorFloor | undefined {
    const { floors } = this.world
    return (
      floors.find(floor => floor.id === id) ?? floors.find(({ elevation }) => elevation >= 0) ?? floors[0]
    )
  }

  sol(x: number, z: number, etage?: string | null): number {
    // Outside, the storey is ignored and the walkable height at that point counts.
    return this.dedans ? this.etage(etage)!.elevation : this.world.walkAt(x, z)
  }

  /** Degrees: 0 looks north, 90 east. */
  marcher(x: number, z: number, degres: number, etage?: string | null): void {
    const y = this.sol(x, z, etage) + OEIL
    const vers = degres * DEGREES
    // The map's north is −z: 0° aims at z − 1, 90° at x + 1. Eight centimetres down over one metre
    // tilt the look by nearly 5°.
    this.viser([x, y, z], [x + Math.sin(vers), y - 0.08, z - Math.cos(vers)])
  }

  survoler(): void {
    const [w, d] = this.map.size
    // A map of 100 × 60 outside is seen from 62 m up and 62 m south of its middle, so at 45°.
    // Inside, the look is steeper, to see over the walls.
    const haut = Math.max(w, d) * (this.dedans ? 0.9 : 0.62)
    this.viser([w / 2, haut, d / 2 + Math.max(w, d) * 0.62], [w / 2, 0, d / 2])
  }

  viser(de: [number, number, number], vers: [number, number, number]): void {
    this.camera.position.set(...de)
    this.camera.lookAt(...vers)
    // The light travels with the point looked at, which keeps the shadowed square around what the
    // picture shows.
    this.cle.target.position.set(...vers)
    this.cle.position.copy(this.cle.target.position).addScaledVector(this.cle.userData.vers, 90)
  }

  /** In the game's pixels; without `retro`, time stands still and corners don't snap. */
  prendre(renderer: WebGLRenderer, retro = true): HTMLCanvasElement {
    const { largeur, hauteur } = IMAGE
    // `false` leaves the CSS size of the canvas alone.
    renderer.setSize(largeur, hauteur, false)
    retroSnapUniform.value.set(retro ? largeur / 2 : 0, retro ? hauteur / 2 : 0)
    if (retro) this.avancer(this.temps + 0.3)
    // Drawn before the switch below, which therefore only affects the pictures after this one.
    renderer.render(this.scene, this.camera)
    // four lamps with shadows on six sides each: in a house nothing moves, so once is enough
    renderer.shadowMap.autoUpdate = !this.dedans
    // The same canvas each time: it has to be copied before the next call, as `poser` does.
    return renderer.domElement
  }
}

/** Pictures in rows, each with its name. */
export function feuille(
  colonnes: number,
  images: number,
): { poser(image: CanvasImageSource, texte: string): void; canvas: HTMLCanvasElement } {
  const { largeur, hauteur } = IMAGE
  // Five pictures in 3 columns take 2 rows, so 1440 × 540.
  const { canvas, ctx } = canvas2d(colonnes * largeur, Math.ceil(images / colonnes) * hauteur)
  ctx.font = '14px monospace'
  let n = 0
  return {
    canvas: canvas as HTMLCanvasElement,
    poser(image, texte) {
      // Read before `n` is raised in the next line. With 3 columns the fourth picture, n = 3,
      // lands at x 0, y 270.
      const x = (n % colonnes) * largeur
      const y = Math.floor(n++ / colonnes) * hauteur
      ctx.drawImage(image, x, y)
      ctx.getImageData(x, y, 1, 1) // waits for the picture
      ctx.fillStyle = '#000a'
      ctx.fillRect(x, y, ctx.measureText(texte).width + 8, 18)
      ctx.fillStyle = '#fff'
      ctx.fillText(texte, x + 4, y + 13)
    },
  }
}
