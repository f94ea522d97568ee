// Friends before the lens: who hides Dada, whoever talks with him or what a text speaks of, or is so near that he would
// fill the picture, leaves it whole until he or the camera has gone on.
import { Vector3 } from 'three'
import type { Character } from '../../characters/types'
import type { MapNpc } from '../../creatures/types'
import { lerp, saturate } from '../../shared/maths'
import type { Bystanders as Api, Engine, OcclusionUniforms } from '../types'
import { WholeBody } from './see-through'
import { isLeftOut } from './see-through-cut'

/**
 * Metres: half of what somebody takes up, and of what is to be seen of Dada; from a head's bone to its top, and how high who
 * lies on the ground is at most; the height from which on Dada, or a thing on the ground, is to be seen; what lies behind
 * somebody so near to it that both are seen.
 */
const SIZE = { body: 0.3, him: 0.2, above: 0.25, lies: 0.6, from: 0.3, beside: 0.5 }
/**
 * Metres round the lens within which somebody fills the picture; while two talk, and a third would stand at its edge; and
 * where it is in him.
 */
const LENS = { near: 0.75, talk: 1.2, within: 0.3 }
/** Metres farther that he must be out of the way to come back: at its edge he would flicker with each breath. */
const CLEAR = 0.12
/** Seconds in which they go and come back, and between two looks for what they have taken in hand. */
const FADE = 0.25
const EVERY = 1

const _hips = new Vector3()
const _at = new Vector3()

interface Bystander {
  body: WholeBody
  leaves: boolean
  gone: number
}

export class Bystanders implements Api {
  private readonly known = new Map<Character, Bystander>()
  private since = 0
  /** The one who is looked at, besides `_hips`: the ground under him, his top, and metres to the lens, seen from above. */
  private feet = 0
  private top = 0
  private far = 0
  private lies = false
  /** Metres that are added all round him. */
  private clear = 0

  constructor(
    private readonly engine: Engine,
    private readonly uniforms: OcclusionUniforms,
  ) {}

  /** Once the camera has its place. */
  update(step: number): void {
    this.since += step
    const search = this.since > EVERY
    if (search) this.since = 0
    for (const npc of this.engine.state.people?.list ?? []) {
      const { c, o, gone } = npc
      if (gone || o.behavior === 'hostile') continue
      let one = this.known.get(c)
      if (!one) {
        // A long gun that he has let go of lies on the ground, and stays there.
        const body = new WholeBody(() => [c.root, npc.rig && npc.gun], this.uniforms)
        this.known.set(c, (one = { body, leaves: false, gone: 0 }))
      } else if (search) one.body.search()
      this.clear = one.leaves ? CLEAR : 0
      this.measure(c)
      one.leaves = this.isBefore(npc)
      // A camera that swings about would be in him before he has gone.
      const pace = one.leaves && this.far < LENS.within ? 1 : step / FADE
      one.gone = saturate(one.gone + (one.leaves ? pace : -pace))
      one.body.fade(one.gone)
    }
  }

  hides(c: Character): boolean {
    return (this.known.get(c)?.gone ?? 0) > 0.5
  }

  private measure({ root, bones }: Character): void {
    const { x, z } = this.engine.vp.camera.position
    this.feet = _at.setFromMatrixPosition(root.matrixWorld).y
    this.top = _at.setFromMatrixPosition(bones.head.matrixWorld).y + SIZE.above
    this.lies = this.top - this.feet < SIZE.lies
    _hips.setFromMatrixPosition(bones.hips.matrixWorld)
    this.far = Math.hypot(_hips.x - x, _hips.z - z)
  }

  private isBefore({ c, x, z }: MapNpc): boolean {
    const { state, ground } = this.engine
    const { dada, talk, shown, view, fpK } = state
    if (view || fpK === 1) return false
    if (this.isAtLens(talk && c !== talk ? LENS.talk : LENS.near)) return true
    // One steps over him, or he is the very one whom one is to see.
    if (this.lies || c === talk || (shown && Math.hypot(x - shown.x, z - shown.z) < SIZE.beside)) return false
    if (this.isInWall() || this.covers(_at.setFromMatrixPosition(dada!.root.matrixWorld))) return true
    if (talk && this.covers(_at.setFromMatrixPosition(talk.root.matrixWorld))) return true
    if (!shown || shown.cast?.includes(c)) return false
    return this.covers(_at.set(shown.x, ground(shown.x, shown.z), shown.z), shown.high)
  }

  private isAtLens(near: number): boolean {
    const { position, matrixWorld } = this.engine.vp.camera
    const { elements } = matrixWorld
    const behind = (_hips.x - position.x) * elements[8] + (_hips.z - position.z) * elements[10]
    if (behind > LENS.within + this.clear || this.far > near + this.clear) return false
    return this.reaches(position.y - (this.lies ? 0 : LENS.near / 2))
  }

  /** In the wall that the camera is in, or behind it: of that nothing is drawn. */
  private isInWall(): boolean {
    const { uOccB, uOccC, uOccD } = this.uniforms
    const { position } = this.engine.vp.camera
    return (
      isLeftOut(_hips, uOccC.value, position, uOccB.value) ||
      isLeftOut(_hips, uOccD.value, position, uOccB.value)
    )
  }

  /** What stands at a place is hidden by him, `from` so many metres above it on. */
  private covers({ x, y, z }: Vector3, from = SIZE.from): boolean {
    const eye = this.engine.vp.camera.position
    const [wayX, wayZ] = [x - eye.x, z - eye.z]
    const [hisX, hisZ] = [_hips.x - eye.x, _hips.z - eye.z]
    const far = Math.hypot(wayX, wayZ)
    const at = (hisX * wayX + hisZ * wayZ) / far
    if (at < 0 || at > far - SIZE.beside + this.clear) return false
    const aside = Math.abs(hisX * wayZ - hisZ * wayX) / far
    const share = at / far
    return aside < SIZE.body + SIZE.him * share + this.clear && this.reaches(lerp(eye.y, y + from, share))
  }

  private reaches(height: number): boolean {
    return height > this.feet - this.clear && height < this.top + this.clear
  }
}
