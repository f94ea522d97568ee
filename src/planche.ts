// The looking page, for developers only: shows one thing of one room the way a critic wants to see it.
// How a room adds its kinds stands in `shared/planche-types.ts`.

import {
  AmbientLight,
  Box3,
  BoxGeometry,
  type BufferGeometry,
  type Camera,
  CircleGeometry,
  Color,
  CylinderGeometry,
  DirectionalLight,
  Fog,
  Group,
  HemisphereLight,
  type InstancedMesh,
  type Material,
  Mesh,
  MeshLambertMaterial,
  PCFShadowMap,
  PerspectiveCamera,
  Scene,
  SphereGeometry,
  Texture,
  Vector3,
  WebGLRenderer,
} from 'three'
import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { DEGREES } from './shared/maths'
import type { Genre, Planche, Sujet } from './shared/planche-types'

/** The game's picture, in pixels. */
const JEU = { largeur: 480, hauteur: 270, fov: 55 }

/**
 * Without the eager option the glob yields a map from path to loader, so a room's module is
 * fetched only when its loader is called. The keys look like ./room/dev/planche.ts; the lookup at
 * the bottom and the split in `sommaire` both rely on that shape.
 */
const pieces = import.meta.glob<{ default: Planche }>('./*/dev/planche.ts')
const question = new URLSearchParams(location.search)
const racine = document.querySelector<HTMLElement>('#planche')!

/**
 * A missing or empty parameter gives the default, but text that is no number gives 0: `hauteur=`
 * means 12 degrees where `hauteur=x` means 0.
 */
const nombre = (cle: string, defaut: number) => (question.get(cle) ? Number(question.get(cle)) || 0 : defaut)
/**
 * Turns `1,2,3` into [1, 2, 3] and stays undefined when the parameter is missing, which lets
 * callers fall back with `??`. A part that is no number becomes NaN.
 */
const point = (cle: string) => question.get(cle)?.split(',').map(Number)

/** A man of 1.8 m, in three greys: what is beside him is as large as it looks. */
function temoin(): Group {
  const corps = new Group()
  // x and y place the middle of a piece, not its foot: a leg 0.82 long at 0.45 reaches from 0.04
  // to 0.86, where the trunk begins.
  const ajouter = (forme: BufferGeometry, x: number, y: number, gris: number) => {
    const piece = new Mesh(forme, new MeshLambertMaterial({ color: gris, flatShading: true }))
    piece.position.set(x, y, 0)
    corps.add(piece)
  }
  for (const cote of [-1, 1]) {
    ajouter(new CylinderGeometry(0.085, 0.06, 0.82, 8), cote * 0.1, 0.45, 0x5c6066)
    ajouter(new BoxGeometry(0.1, 0.07, 0.27), cote * 0.1, 0.035, 0x3c3f44)
    ajouter(new CylinderGeometry(0.05, 0.04, 0.66, 8), cote * 0.23, 1.13, 0x767b82)
  }
  ajouter(new CylinderGeometry(0.2, 0.16, 0.62, 10).scale(1, 1, 0.62), 0, 1.17, 0x83888f)
  ajouter(new CylinderGeometry(0.055, 0.06, 0.12, 8), 0, 1.52, 0xa9adb3)
  // The head sets the total height: 0.115 × 1.1 is 0.1265, and with the middle at 1.6735 the crown
  // comes to exactly 1.8.
  ajouter(new SphereGeometry(0.115, 12, 10).scale(0.85, 1.1, 1), 0, 1.6735, 0xa9adb3)
  return corps
}

/** Light, ground and backdrop for things that bring none. The number of lights never changes. */
class Plateau {
  readonly scene = new Scene()
  readonly temoin = temoin()
  private readonly ciel = new HemisphereLight()
  private readonly fond = new AmbientLight(0xffffff, 0)
  private readonly cle = new DirectionalLight()
  private readonly contre = new DirectionalLight()
  private readonly sol = new Mesh(new CircleGeometry(1, 48), new MeshLambertMaterial())
  /**
   * Half the diagonal of the thing. Lamp distances, fog and shadow box are multiples of it, so a
   * cup and a house get the same kind of picture.
   */
  private rayon = 1

  constructor(objet: { centre: Vector3; rayon: number }) {
    this.rayon = objet.rayon
    // A circle is built facing +z; this quarter turn makes it face up.
    this.sol.rotation.x = -Math.PI / 2
    // Two millimetres below zero, or faces of a thing that lie at y = 0 would flicker against the
    // ground.
    this.sol.position.y = -0.002
    this.sol.scale.setScalar(objet.rayon * 12 + 4)
    this.sol.receiveShadow = true
    this.cle.castShadow = true
    this.cle.shadow.mapSize.set(1024, 1024)
    // The shadow box grows with the thing while its map keeps 1024 texels a side, so one texel
    // covers more metres on a large thing and the offset has to grow along.
    this.cle.shadow.normalBias = 0.01 * objet.rayon
    this.cle.shadow.bias = -0.0005
    const camera = this.cle.shadow.camera
    // Half the width of the box that the shadow map covers. With a radius of 1 it is 1.8, so the
    // thing fits from whichever side the lamp shines.
    const r = objet.rayon * 1.6 + 0.2
    camera.left = camera.bottom = -r
    camera.right = camera.top = r
    camera.near = 0.01
    // The main lamp stands about 3.9 radii from the centre, so the far side of the thing lies near
    // 4.9 radii and well inside this limit.
    camera.far = objet.rayon * 10 + 2
    this.cle.target.position.copy(objet.centre)
    this.contre.target.position.copy(objet.centre)
    // The two targets must be in the scene too: three.js takes a lamp's direction from the
    // target's world matrix, which is updated only for objects in the tree.
    this.scene.add(
      this.ciel,
      this.fond,
      this.cle,
      this.cle.target,
      this.contre,
      this.contre.target,
      this.sol,
      this.temoin,
    )
  }

  /** `jeu`: a blue-black night with one lamp beside the viewer. Otherwise an even, white studio. */
  eclairer(jeu: boolean, versCamera: Vector3): void {
    // The viewer's right. `versCamera` must be level and of length 1, or the lamp distances below
    // change; (0, 0, 1) gives (1, 0, 0).
    const cote = new Vector3(versCamera.z, 0, -versCamera.x)
    // Gives a place around the centre in units of three radii, seen from the camera. Since
    // `prendre` passes the direction of its own view, the lamps go round with the camera and each
    // side is lit alike.
    const autour = (droite: number, haut: number, devant: number) =>
      this.cle.target.position
        .clone()
        .addScaledVector(cote, droite * this.rayon * 3)
        .addScaledVector(versCamera, devant * this.rayon * 3)
        .add(new Vector3(0, haut * this.rayon * 3, 0))
    const fond = new Color(jeu ? 0x0b0f18 : 0x9a9c9e)
    this.scene.background = fond
    // The fog has the background's colour, so the ground melts into the backdrop with distance. A
    // radius of 1 starts it at 8 m and makes it full at 38 m.
    this.scene.fog = new Fog(fond, this.rayon * 8, this.rayon * 30 + 8)
    this.sol.material.color.set(jeu ? 0x3a3d38 : 0xa4a6a8)
    this.ciel.color.set(jeu ? 0x5a7099 : 0xffffff)
    this.ciel.groundColor.set(jeu ? 0x14161a : 0xb0b0b0)
    this.ciel.intensity = jeu ? 1.1 : 2
    this.cle.color.set(jeu ? 0xffd9a0 : 0xffffff)
    this.cle.intensity = jeu ? 2.6 : 1.9
    // Left of the viewer, high and towards the camera: with a radius of 1 that is 2.25 m left,
    // 2.55 m up and 1.95 m forward.
    this.cle.position.copy(autour(-0.75, 0.85, 0.65))
    this.contre.color.set(jeu ? 0x7f9cd6 : 0xffffff)
    this.contre.intensity = jeu ? 1.3 : 0.25
    // Right, high and behind the thing, so that it draws a bright edge against the dark.
    this.contre.position.copy(autour(0.8, 0.7, -0.7))
  }
}

/** Triangles, materials, textures and draw calls of a thing. */
function compter(objet: { traverse(visite: (o: unknown) => void): void }): string {
  let triangles = 0
  let dessins = 0
  // Sets, because meshes may share a material or a texture and each should count once.
  const materiaux = new Set<Material>()
  const textures = new Set<Texture>()
  objet.traverse(o => {
    const maille = o as InstancedMesh
    if (!maille.isMesh || !maille.visible) return
    const forme = maille.geometry
    // Indexed shapes count their indices, others their vertices. `drawRange.count` is Infinity
    // unless someone limited it, so it matters only for shapes drawn in part.
    const sommets = Math.min(
      forme.index?.count ?? forme.attributes.position?.count ?? 0,
      forme.drawRange.count,
    )
    // Instances multiply triangles but not draws: a box of 36 indices drawn ten times is 120
    // triangles in one draw.
    triangles += (sommets / 3) * (maille.isInstancedMesh ? maille.count : 1)
    // A mesh holds one material or a list; wrapping and flattening treats both alike, and each
    // entry counts as a draw.
    for (const m of [maille.material].flat()) {
      dessins++
      materiaux.add(m)
      // Looks through the material's own properties instead of naming the map slots, so a texture
      // in any slot is found. Textures nested deeper, as in a uniforms object, are not.
      for (const valeur of Object.values(m)) if (valeur instanceof Texture) textures.add(valeur)
    }
  })
  return `${Math.round(triangles)} triangles · ${materiaux.size} materials · ${textures.size} textures · ${dessins} draws`
}

/**
 * A 4 × 4 grid, row by row, that holds 0 to 15 once each. Neighbours differ widely, which spreads
 * the rounding evenly.
 */
const BAYER = [0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5]

/** 32 shades a channel through an ordered dither, as the finished frame has them. */
function tramer(toile: HTMLCanvasElement): void {
  const crayon = toile.getContext('2d')!
  const image = crayon.getImageData(0, 0, toile.width, toile.height)
  const d = image.data
  for (let i = 0; i < d.length; i += 4) {
    const pixel = i >> 2
    const x = pixel % toile.width
    const y = (pixel / toile.width) | 0
    // Thresholds run from 1/32 to 31/32 and never reach 0 or 1, so pure black and pure white stay
    // as they are. A value of 128 is 15.56 steps: 9 of the 16 cells round it up to 16, the others
    // down to 15. Alpha is left alone.
    const seuil = (BAYER[(y & 3) * 4 + (x & 3)]! + 0.5) / 16
    for (let c = 0; c < 3; c++)
      d[i + c] = Math.min(255, Math.floor((d[i + c]! / 255) * 31 + seuil) * (255 / 31))
  }
  crayon.putImageData(image, 0, 0)
}

function toile(largeur: number, hauteur: number): HTMLCanvasElement {
  const t = document.createElement('canvas')
  t.width = largeur
  t.height = hauteur
  return t
}

/** Corners jump from pixel to pixel, as in the game. */
async function accrocher(sujet: Sujet): Promise<void> {
  const { applyRetroSnap, retroSnapUniform } = await import('./world/render/snap')
  // Half of each side, 240 and 135. It comes from `JEU`, so that the snapping follows the size at
  // which `tailleDuJeu` draws.
  retroSnapUniform.value.set(JEU.largeur / 2, JEU.hauteur / 2)
  ;(sujet.objet ?? sujet.scene)!.traverse(o => {
    // Groups and other objects without a material give an empty list. A material shared by several
    // meshes is passed on once for each of them.
    for (const materiau of [(o as Mesh).material ?? []].flat()) applyRetroSnap(materiau)
  })
}

/**
 * `angle` is in degrees, added to the one in the address. `jeu` chooses the light of the `Plateau`
 * and does nothing for a subject that brings its own scene.
 */
interface Vue {
  angle: number
  jeu: boolean
}

/** Photographs one subject. Every picture is drawn into a canvas of its own and copied to the sheet. */
class Studio {
  /**
   * Box, centre and size are measured once, in the constructor. A thing that moves with `temps` is
   * therefore framed the same at each moment, and a strip of pictures does not jump.
   */
  private readonly boite = new Box3()
  private readonly centre = new Vector3()
  private readonly taille = new Vector3()
  /**
   * Present only when the subject is a bare object. The other methods take its absence to mean
   * that the subject has a scene and light of its own.
   */
  private readonly plateau?: Plateau
  /**
   * One camera for all the views; `viser` sets it anew for each, so nobody may count on its place
   * after the next picture.
   */
  private readonly oeil = new PerspectiveCamera(30, 1, 0.02, 4000)
  readonly seul: boolean

  constructor(
    private readonly renderer: WebGLRenderer,
    readonly sujet: Sujet,
  ) {
    // The address wins over the subject: `temoin=0` hides the figure, and any other value shows it
    // even where the subject asks to be alone.
    this.seul = question.has('temoin') ? question.get('temoin') === '0' : (sujet.seul ?? false)
    if (!sujet.objet) return
    // Measuring comes first, since the stage takes its centre and radius from the result.
    this.mesurer()
    // Half the diagonal, about 0.87 for a cube of 1 m. The floor of 3 cm keeps lamps and shadow
    // box from shrinking to nothing around a flat or tiny thing.
    this.plateau = new Plateau({ centre: this.centre, rayon: Math.max(this.taille.length() / 2, 0.03) })
    this.plateau.scene.add(sujet.objet)
    this.plateau.temoin.visible = !this.seul
    sujet.objet.traverse(o => {
      const maille = o as Mesh
      // A mesh with even one transparent material keeps the shadow flags it came with, or glass
      // and flames would throw solid shadows.
      if (!maille.isMesh || [maille.material].flat().some(m => m.transparent)) return
      maille.castShadow = true
      maille.receiveShadow = true
    })
  }

  private mesurer(): void {
    this.sujet.objet!.updateMatrixWorld(true)
    this.boite.setFromObject(this.sujet.objet!)
    // An object without geometry has a box with infinite limits. A cube of 1 m on the ground
    // replaces it, so that the sums in `viser` stay finite.
    if (this.boite.isEmpty()) this.boite.set(new Vector3(-0.5, 0, -0.5), new Vector3(0.5, 1, 0.5))
    this.boite.getCenter(this.centre)
    this.boite.getSize(this.taille)
  }

  get mesures(): string {
    if (!this.sujet.objet) return ''
    const m = [this.taille.x, this.taille.y, this.taille.z].map(v => v.toFixed(2)).join(' × ')
    return `${m} m · `
  }

  /** The camera for an angle in degrees: 0 sees the front. It fits the thing, and the figure when there is one. */
  private viser(angle: number, largeur: number, hauteur: number, fov: number): Camera {
    const { oeil } = this
    oeil.fov = fov
    oeil.aspect = largeur / hauteur
    // `oeil` and `vers`, each as x,y,z in the address, overrule the computed place of the camera
    // and the point it looks at.
    const place = point('oeil')
    const vers = point('vers')
    if (!this.plateau) {
      const propre = this.sujet.camera
      // The scene's own camera is used unless `oeil` is given; only its aspect is fitted, and
      // angle and `vers` have no effect on it.
      if (!place) {
        if (propre instanceof PerspectiveCamera) {
          propre.aspect = oeil.aspect
          propre.updateProjectionMatrix()
        }
        if (propre) return propre
      }
      oeil.position.fromArray(place ?? [8, 6, 8])
      oeil.lookAt(new Vector3().fromArray(vers ?? [0, 1, 0]))
      oeil.updateProjectionMatrix()
      return oeil
    }
    // The angle in the address turns all the views together: with `angle=30` the four sides are
    // seen from 30, 120, 210 and 300 degrees.
    const azimut = (angle + nombre('angle', 0)) * DEGREES
    const site = nombre('hauteur', 12) * DEGREES
    // Level direction from the thing to the camera. 0 degrees gives +z and 90 gives +x, so a
    // thing's front is the side towards +z.
    const versCamera = new Vector3(Math.sin(azimut), 0, Math.cos(azimut))
    const droite = new Vector3(versCamera.z, 0, -versCamera.x)
    // Half the width of the box as seen from this angle. A box 2 wide and 1 deep gives 1 from the
    // front, 0.5 from the side and 1.06 from 45 degrees.
    const demi = (Math.abs(droite.x) * this.taille.x + Math.abs(droite.z) * this.taille.z) / 2
    const profondeur = (Math.abs(versCamera.x) * this.taille.x + Math.abs(versCamera.z) * this.taille.z) / 2
    const { temoin } = this.plateau
    // The figure stays 0.45 m left of the visible edge and faces the camera at each angle, so it
    // neither hides the thing nor goes behind it.
    temoin.position
      .copy(this.centre)
      .addScaledVector(droite, -(demi + 0.45))
      .setY(0)
    temoin.rotation.y = azimut
    // 0.75 is the figure's 0.45 plus 0.3 for its own half width; its arms reach out 0.28.
    const gauche = this.seul ? -demi : -(demi + 0.75)
    const haut = this.seul ? this.boite.max.y : Math.max(this.boite.max.y, 1.82)
    const bas = this.seul ? this.boite.min.y : Math.min(this.boite.min.y, 0)
    // The middle between both edges: with a figure 0.375 m left of the centre, whatever the width,
    // and without one the centre itself.
    const cible = this.centre.clone().addScaledVector(droite, (gauche + demi) / 2)
    // `visee` picks a height between the lower edge at 0 and the upper edge at 1.
    cible.y = question.has('visee') ? bas + (haut - bas) * nombre('visee', 0.5) : (haut + bas) / 2
    if (vers) cible.fromArray(vers)
    const t = Math.tan((fov / 2) * DEGREES)
    // Seen from above, the depth of the thing also takes up height in the picture.
    const hauteurVue = (haut - bas) / 2 + profondeur * Math.sin(site)
    // The larger of the distances that fit height and width, with 8 % of margin, plus half the
    // depth because the near side is closer. A lone cube of 1 m in a square picture, at 12 degrees
    // and fov 30: 0.604 / 0.268 × 1.08 + 0.5 is about 2.93 m. `zoom=2` halves it.
    const loin = question.has('distance')
      ? nombre('distance', 4)
      : (Math.max(hauteurVue / t, (demi - gauche) / 2 / (t * oeil.aspect)) * 1.08 + profondeur) /
        nombre('zoom', 1)
    oeil.position.copy(cible).addScaledVector(versCamera, Math.cos(site) * loin)
    oeil.position.y += Math.sin(site) * loin
    if (place) oeil.position.fromArray(place)
    // The near plane moves with the distance, which saves depth precision for large things and
    // still lets the camera come close to small ones.
    oeil.near = Math.max(0.01, loin / 200)
    oeil.lookAt(cible)
    oeil.updateProjectionMatrix()
    return oeil
  }

  /** Draws one view into `sur` at x, y. */
  prendre(sur: HTMLCanvasElement, x: number, y: number, l: number, h: number, vue: Vue, fov = 30): void {
    // Sized to this one view, so the copy at the end is pixel for pixel. `false` leaves the
    // canvas's CSS size alone.
    this.renderer.setSize(l, h, false)
    const camera = this.viser(vue.angle, l, h, fov)
    if (this.plateau) {
      // Needs the camera that `viser` has just placed. Straight above the thing this vector
      // becomes zero, and the lamps then stand over the centre.
      const versCamera = camera.position.clone().sub(this.centre).setY(0).normalize()
      this.plateau.eclairer(vue.jeu, versCamera)
    }
    this.renderer.render(this.plateau?.scene ?? this.sujet.scene!, camera)
    // Copied at once, because the next view overwrites the renderer's canvas.
    sur.getContext('2d')!.drawImage(this.renderer.domElement, x, y)
  }

  /** Lets the mouse turn around the subject, in the game's light. */
  tourner(): void {
    const ecran = this.renderer.domElement
    racine.prepend(ecran)
    const cadrer = () => {
      this.renderer.setSize(innerWidth, innerHeight - 40)
      return this.viser(0, innerWidth, innerHeight - 40, 30) as PerspectiveCamera
    }
    const camera = cadrer()
    const controles = new OrbitControls(camera, ecran)
    // From the first update on, the controls look at this point: the thing's centre and no longer
    // the middle between it and the figure. For a subject with its own scene it is the origin.
    controles.target.copy(this.centre)
    const debut = performance.now()
    // The controls go first, so that the lamps follow the camera of this frame and not of the
    // last.
    this.renderer.setAnimationLoop(() => {
      controles.update()
      // Here the night is the default and `lumiere=plate` turns it off; the single picture and the
      // strip want `lumiere=jeu` to turn it on.
      this.plateau?.eclairer(
        question.get('lumiere') !== 'plate',
        camera.position.clone().sub(this.centre).setY(0).normalize(),
      )
      this.sujet.temps?.((performance.now() - debut) / 1000)
      this.renderer.render(this.plateau?.scene ?? this.sujet.scene!, camera)
    })
  }
}

function legender(sur: HTMLCanvasElement, texte: string, x: number, y: number): void {
  const crayon = sur.getContext('2d')!
  // The font must be set before `measureText`, or the dark box gets the width of another font. y
  // is the baseline of the text.
  crayon.font = '12px monospace'
  crayon.fillStyle = '#000a'
  crayon.fillRect(x, y - 12, crayon.measureText(texte).width + 8, 16)
  crayon.fillStyle = '#fff'
  crayon.fillText(texte, x + 4, y)
}

/** Front, right, back and left; above in the game's light, below in plain light. */
function quatreCotes(studio: Studio): HTMLCanvasElement {
  const cote = nombre('cellule', 320)
  const feuille = toile(cote * 4, cote * 2)
  for (const [ligne, jeu] of [true, false].entries())
    for (let i = 0; i < 4; i++)
      studio.prendre(feuille, i * cote, ligne * cote, cote, cote, { angle: i * 90, jeu })
  return feuille
}

/** As the player gets it, 480 × 270, from three sides, and the first one with its pixels three times as large. */
function tailleDuJeu(studio: Studio, angle: number): HTMLCanvasElement {
  const { largeur, hauteur, fov } = JEU
  // The small pictures fill the first column, and the large one, 1440 × 810, the three columns
  // beside it.
  const feuille = toile(largeur * 4, hauteur * 3)
  const crayon = feuille.getContext('2d')!
  crayon.imageSmoothingEnabled = false
  for (let i = 0; i < 3; i++) {
    // A canvas of its own, since `tramer` works on a whole canvas and must see the small pixels.
    // Dithered after enlarging, the pattern would be three times too fine.
    const petite = toile(largeur, hauteur)
    studio.prendre(petite, 0, 0, largeur, hauteur, { angle: angle + i * 120, jeu: true }, fov)
    tramer(petite)
    crayon.drawImage(petite, 0, i * hauteur)
    if (i === 0) crayon.drawImage(petite, largeur, 0, largeur * 3, hauteur * 3)
  }
  return feuille
}

async function bande(studio: Studio): Promise<HTMLCanvasElement> {
  // Moments come from the address, then from the subject, and otherwise are eight steps from 0 to
  // 1 second.
  const instants = point('temps') ?? studio.sujet.instants ?? [0, 1, 2, 3, 4, 5, 6, 7].map(i => i / 7)
  const colonnes = Math.min(8, instants.length)
  const l = nombre('cellule', 240)
  const h = Math.round(l * 1.25)
  const feuille = toile(l * colonnes, h * Math.ceil(instants.length / colonnes))
  for (const [i, t] of instants.entries()) {
    // Awaited one by one: all the pictures show the same object, which must have reached its
    // moment before it is drawn.
    await studio.sujet.temps?.(t)
    // With eight columns of the default size, moment 9 goes to column 1 of row 1, at x 240 and y
    // 300.
    const [x, y] = [(i % colonnes) * l, Math.floor(i / colonnes) * h]
    studio.prendre(feuille, x, y, l, h, { angle: 0, jeu: question.get('lumiere') === 'jeu' })
    legender(feuille, `${t.toFixed(2)} s`, x + 2, y + 14)
  }
  return feuille
}

/** A flat picture, enlarged by whole steps so that its pixels stay sharp; 2 × 2 when it should tile. */
function montrerImage(sujet: Sujet): HTMLCanvasElement {
  const source = (sujet.image instanceof Texture ? sujet.image.image : sujet.image) as HTMLCanvasElement
  // A texture made from raw bytes has `data` and cannot be drawn directly. It goes through a
  // canvas first and must hold four bytes a pixel, or `ImageData` throws.
  const { data } = source as unknown as { data?: Uint8Array }
  let image = source
  if (data) {
    image = toile(source.width, source.height)
    const pixels = new ImageData(new Uint8ClampedArray(data), source.width, source.height)
    image.getContext('2d')!.putImageData(pixels, 0, 0)
  }
  const fois = sujet.carreler ? 2 : 1
  // The largest whole step that keeps the sheet within 1024 across: 64 pixels tiled twice give 8.
  // Wider images stay at 1.
  const pas = nombre('zoom', Math.max(1, Math.floor(1024 / (image.width * fois))))
  const feuille = toile(image.width * fois * pas, image.height * fois * pas)
  const crayon = feuille.getContext('2d')!
  crayon.imageSmoothingEnabled = false
  for (let i = 0; i < fois * fois; i++)
    crayon.drawImage(
      image,
      (i % fois) * image.width * pas,
      Math.floor(i / fois) * image.height * pas,
      image.width * pas,
      image.height * pas,
    )
  return feuille
}

/** A link to each room; with `quoi=<room>` a link to each of its kinds. */
function sommaire(piece?: string, genres?: Planche): void {
  const liste = document.createElement('ul')
  // The address is put in as it is, so an example after the & becomes further parameters of the
  // link.
  const lien = (adresse: string, texte: string) => {
    const a = document.createElement('a')
    a.href = `?quoi=${adresse}`
    a.textContent = adresse
    const ligne = document.createElement('li')
    ligne.append(a, ` ${texte}`)
    liste.append(ligne)
  }
  if (genres)
    for (const [nom, genre] of Object.entries(genres)) {
      lien(`${piece}/${nom}`, genre.texte)
      for (const exemple of [genre.exemple ?? []].flat()) lien(`${piece}/${nom}&${exemple}`, '')
    }
  else for (const chemin of Object.keys(pieces)) lien(chemin.split('/')[1]!, '')
  racine.append(liste)
}

async function montrer(genre: Genre): Promise<void> {
  // Smoothing is off for `vue=jeu`, whose hard pixels are the point. The kept buffer lets the
  // canvas be read after the frame has been shown.
  const renderer = new WebGLRenderer({
    antialias: question.get('vue') !== 'jeu',
    preserveDrawingBuffer: true,
  })
  renderer.shadowMap.enabled = true
  renderer.shadowMap.type = PCFShadowMap
  const sujet = await genre.montrer(question, renderer)
  const ligne = document.createElement('div')
  ligne.style.padding = '2px 6px'
  // Takes away the canvas shown before, so the page holds one sheet, above its caption.
  const poser = (feuille: HTMLCanvasElement) => {
    racine.querySelector('canvas')?.remove()
    racine.prepend(feuille)
  }
  // A flat picture needs no stage or camera and leaves here, before `__photo` is set.
  if (sujet.image) {
    const feuille = montrerImage(sujet)
    poser(feuille)
    ligne.textContent = `${feuille.width} × ${feuille.height} ${sujet.note ?? ''}`
    racine.append(ligne)
    return
  }
  if (question.get('vue') === 'jeu') await accrocher(sujet)
  const instants = point('temps')
  const studio = new Studio(renderer, sujet)
  // `grand` is not tested below: it, like any name that is not known there, falls through to one
  // single picture.
  const vue = question.get('vue') ?? (sujet.scene ? 'grand' : sujet.instants ? 'bande' : 'cotes')
  // Four sides ignore the angle. A strip comes here only through `__photo` and then gives one
  // picture instead of a strip.
  const dessiner = (angle: number) => {
    if (vue === 'jeu') return tailleDuJeu(studio, angle)
    if (vue === 'cotes') return quatreCotes(studio)
    const [l = 960, h = 720] = question.get('taille')?.split('x').map(Number) ?? []
    const feuille = toile(l, h)
    studio.prendre(feuille, 0, 0, l, h, { angle, jeu: question.get('lumiere') === 'jeu' })
    return feuille
  }
  // Counts only the subject; the stage's ground and figure are left out.
  ligne.textContent = `${studio.mesures}${compter(sujet.objet ?? sujet.scene!)} ${sujet.note ?? ''}`
  racine.append(ligne)
  if (vue === 'libre') return studio.tourner()
  // A still shows the first moment of `temps`, set before drawing. The strip goes through the
  // moments itself.
  if (vue !== 'bande' && instants) await sujet.temps?.(instants[0]!)
  poser(vue === 'bande' ? await bande(studio) : dessiner(0))
  window.__photo = async ({ angle = 0, temps }) => {
    if (temps !== undefined) await sujet.temps?.(temps)
    poser(dessiner(angle))
  }
}

declare global {
  interface Window {
    /** Shows another angle (degrees) or moment (seconds) to `npm run photo`. */
    __photo?: (vue: { angle?: number; temps?: number }) => void | Promise<void>
  }
}

try {
  // `room/kind` splits in two. Without a kind the room lists its kinds, and without a room the
  // page lists the rooms.
  const [piece, nom] = (question.get('quoi') ?? '').split('/')
  if (!piece) sommaire()
  else {
    const charger = pieces[`./${piece}/dev/planche.ts`]
    if (!charger) throw new Error(`src/${piece}/dev/planche.ts does not exist`)
    const genres = (await charger()).default
    if (!nom) sommaire(piece, genres)
    else if (Object.hasOwn(genres, nom)) await montrer(genres[nom]!)
    else throw new Error(`${piece} has no kind "${nom}", only ${Object.keys(genres).join(', ')}`)
  }
  // Reached only when all of the above, drawing included, has finished; after an error the mark
  // stays away.
  document.documentElement.dataset.pret = '#planche'
} catch (e) {
  racine.append(String(e))
  console.error(e instanceof Error ? (e.stack ?? e.message) : e)
}
