// The charges on the Heart, with a timer whose digits are the countdown's.
import { Group, Mesh, MeshBasicMaterial, PlaneGeometry, type Vector3 } from 'three'
import { bearing } from '../../creatures/monsters/senses'
import { canvas2d } from '../../shared/canvas'
import { canvasTexture } from '../../shared/texture'
import { fil, matiere, pave } from './decor'

/** Metres from the core: towards who set it, and up. */
const POSE = { devant: 0.5, haut: 0.35 }

/**
 * Built and placed once, facing where Dada stands at that moment; the caller adds `group` to the
 * world. The screen has no digits until the first `draw`, which must be called again for each new
 * text.
 */
export class Minuteur {
  readonly group = new Group()
  private readonly digits = canvas2d(96, 40)
  private readonly digTex = canvasTexture(this.digits.canvas)

  constructor(core: Vector3, dada: Vector3) {
    const { group } = this
    const [pain, noir] = [matiere('#c9c2a8', 0.9), matiere('#30302c', 0.6)]
    // The dark bands are slightly wider and deeper than the blocks, so their faces don't coincide
    // and flicker.
    for (const x of [-0.17, 0.17])
      group.add(pave([0.26, 0.15, 0.07], pain, [x, 0, 0]), pave([0.27, 0.03, 0.075], noir, [x, 0.03, 0]))
    const ecran = new Mesh(
      new PlaneGeometry(0.13, 0.055),
      new MeshBasicMaterial({ map: this.digTex, toneMapped: false }),
    )
    // The casing's front is at 0.03 + 0.025 = 0.055, so the screen sits one millimetre before it.
    ecran.position.set(0, -0.02, 0.056)
    group.add(
      ecran,
      pave([0.16, 0.08, 0.05], noir, [0, -0.02, 0.03]),
      fil(
        [
          [-0.17, 0.07, 0.03],
          [-0.05, 0.12, 0.07],
          [0.05, 0.02, 0.06],
        ],
        0.006,
        '#b01818',
      ),
    )
    group.name = 'minuteur'
    group.rotation.y = bearing(core, dada)
    // Needs the rotation set above: the same angle pushes the charges out from the core and turns
    // their front that way.
    group.position.setFromCylindricalCoords(POSE.devant, group.rotation.y, POSE.haut).add(core)
  }

  draw(heure: string): void {
    const { ctx, canvas } = this.digits
    ctx.fillStyle = '#100404'
    // Covers the previous digits, which would otherwise show through the new ones.
    ctx.fillRect(0, 0, canvas.width, canvas.height)
    ctx.fillStyle = '#ff2a14'
    ctx.font = 'bold 34px monospace'
    ctx.textAlign = 'center'
    ctx.textBaseline = 'middle'
    ctx.fillText(heure, 48, 21)
    this.digTex.needsUpdate = true
  }
}
