// A note in the scene: a numbered head on a stalk, in the colour of its status. It shows faintly through walls.
import {
  BufferGeometry,
  type CanvasTexture,
  Group,
  Line,
  LineBasicMaterial,
  Mesh,
  MeshBasicMaterial,
  SphereGeometry,
  Sprite,
  SpriteMaterial,
  Vector3,
} from 'three'
import { canvas2d } from '../../../shared/canvas'
import { clamp, TAU } from '../../../shared/maths'
import { UP } from '../../../shared/space'
import { canvasTexture } from '../../../shared/texture'
import type { MapNote } from '../types'
import { ABANDONNE, couleurDe, estPoint } from './carnet'

/** The head stands off the surface, and above it. */
const TIGE = { normale: 0.7, haut: 0.55 }
/** Metres of head for a metre of distance: about the same size on the screen from everywhere. */
const TETE = { parMetre: 0.07, min: 0.4, max: 14 }
const ENCRE = '#111'
/** Keeps a head under the brightness at which bloom begins: its glow would drown the number. */
const SANS_LUEUR = '#ccc'

export class Epingle {
  readonly obj = new Group()
  readonly head: Sprite
  readonly ghost: Sprite
  private readonly aLiberer: { dispose(): void }[]

  constructor(
    readonly note: MapNote,
    numero: number,
  ) {
    const pied = new Vector3(...note.pos)
    const normale = estPoint(note.normal) ? new Vector3(...note.normal) : UP
    const tete = pied.clone().addScaledVector(normale, TIGE.normale).addScaledVector(UP, TIGE.haut)
    const color = couleurDe(note.status)
    const map = notePinTexture(numero, note.status)

    const pointe = new Mesh(new SphereGeometry(0.05, 6, 4), new MeshBasicMaterial({ color }))
    pointe.position.copy(pied)
    const tige = new Line(new BufferGeometry().setFromPoints([pied, tete]), new LineBasicMaterial({ color }))
    const aspect = { map, color: SANS_LUEUR, fog: false }
    this.head = new Sprite(new SpriteMaterial(aspect))
    this.head.renderOrder = 20
    this.head.userData.noteId = note.id
    this.ghost = new Sprite(new SpriteMaterial({ ...aspect, depthTest: false, opacity: 0.3 }))
    this.ghost.renderOrder = 21
    for (const face of [this.head, this.ghost]) face.position.copy(tete)

    this.obj.userData.floor = note.floor
    this.obj.add(pointe, tige, this.head, this.ghost)
    const matieres = [pointe, tige, this.head, this.ghost].map(({ material }) => material)
    this.aLiberer = [map, pointe.geometry, tige.geometry, ...matieres]
  }

  update(oeil: Vector3): void {
    const taille = clamp(this.head.position.distanceTo(oeil) * TETE.parMetre, TETE.min, TETE.max)
    this.head.scale.setScalar(taille)
    this.ghost.scale.setScalar(taille)
  }

  dispose(): void {
    this.obj.removeFromParent()
    for (const chose of this.aLiberer) chose.dispose()
  }
}

function notePinTexture(numero: number, status: string): CanvasTexture {
  const { canvas, ctx } = canvas2d(64, 64)
  const disque = (y: number, rayon: number, couleur: string) => {
    ctx.beginPath()
    ctx.arc(32, y, rayon, 0, TAU)
    ctx.fillStyle = couleur
    ctx.fill()
  }
  disque(34, 27, '#000a')
  disque(32, 25, couleurDe(status))
  ctx.lineWidth = 4
  ctx.strokeStyle = '#fff'
  ctx.stroke()

  ctx.fillStyle = ENCRE
  ctx.font = `800 ${numero > 99 ? 22 : 28}px Inter, system-ui, sans-serif`
  ctx.textAlign = 'center'
  ctx.textBaseline = 'middle'
  ctx.fillText(`${numero}`, 32, 33)
  if (status === ABANDONNE) {
    ctx.strokeStyle = ENCRE
    ctx.beginPath()
    ctx.moveTo(14, 50)
    ctx.lineTo(50, 14)
    ctx.stroke()
  }
  return canvasTexture(canvas, { filter: 'smooth' })
}
