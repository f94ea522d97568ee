// Friends before the lens: who hides Dada or whoever talks with him, or is so near that he would fill the picture, leaves
// it whole until he or the camera has gone on.
import { Vector3, Vector4 } from 'three'
import type { Character } from '../../characters/types'
import { lerp, saturate } from '../../shared/maths'
import type { Bystanders as Api, Engine, OcclusionUniforms } from '../types'
import { WholeBody } from './see-through'
import { BODIES } from './see-through-cut'

/**
 * Metres: half of what somebody takes up, and of what is to be seen of Dada; from a head's bone to its top; Dada's hips; what
 * lies behind somebody so near to Dada that both are seen; and round the lens, where one alone fills the picture.
 */
const SIZE = { body: 0.3, him: 0.2, above: 0.25, hips: 0.9, beside: 0.5, lens: 0.75 }
/** Seconds in which they go and come back, and between two looks for what they have taken in hand. */
const FADE = 0.25
const EVERY = 1

const _at = new Vector3()
const _other = new Vector3()
const _head = new Vector3()

interface Bystander {
  body: WholeBody
  gone: number
}

export class Bystanders implements Api {
  private readonly known = new Map<Character, Bystander>()
  private since = 0
  /** Dada's place, with nothing thinned on the way to him. */
  private readonly chest = { value: new Vector4() }

  constructor(
    private readonly engine: Engine,
    private readonly uniforms: OcclusionUniforms,
  ) {}

  /** Once the camera has its place. */
  update(step: number): void {
    const { state } = this.engine
    this.since += step
    const search = this.since > EVERY
    if (search) this.since = 0
    this.chest.value.copy(this.uniforms.uOccB.value).w = 0
    for (const npc of state.people?.list ?? []) {
      const { c, o, gone } = npc
      if (gone || o.behavior === 'hostile') continue
      let one = this.known.get(c)
      if (!one) {
        const own = { ...this.uniforms, uOccB: this.chest, bodies: this.uniforms.bodies.clone() }
        this.known.set(c, (one = { body: new WholeBody(() => [c.root, npc.gun], own), gone: 0 }))
      } else if (search) one.body.search()
      one.gone = saturate(one.gone + (this.isBefore(c) ? step : -step) / FADE)
      one.body.fade(one.gone, this.uniforms.bodies.y * BODIES.near)
    }
  }

  hides(c: Character): boolean {
    return (this.known.get(c)?.gone ?? 0) > 0.5
  }

  private isBefore(c: Character): boolean {
    const { dada, talk, view, fpK } = this.engine.state
    if (view || fpK > 0 || c === talk) return false
    return this.covers(c, dada!) || (!!talk && this.covers(c, talk))
  }

  private covers(c: Character, other: Character): boolean {
    const eye = this.engine.vp.camera.position
    const feet = _at.setFromMatrixPosition(c.root.matrixWorld).y
    const { x, z } = _at.setFromMatrixPosition(c.bones.hips.matrixWorld)
    const top = _head.setFromMatrixPosition(c.bones.head.matrixWorld).y + SIZE.above
    const him = _other.setFromMatrixPosition(other.root.matrixWorld)
    const [wayX, wayZ] = [him.x - eye.x, him.z - eye.z]
    const far = Math.hypot(wayX, wayZ)
    const at = ((x - eye.x) * wayX + (z - eye.z) * wayZ) / far
    if (at < 0 || at > far - SIZE.beside) return false
    const aside = Math.abs((x - eye.x) * wayZ - (z - eye.z) * wayX) / far
    const within = (height: number) => height > feet && height < top
    if (Math.hypot(at, aside) < SIZE.lens) return within(eye.y - SIZE.lens / 2)
    const share = at / far
    return aside < SIZE.body + SIZE.him * share && within(lerp(eye.y, him.y + SIZE.hips, share))
  }
}
