// Dada and his guns, as the rest of the engine reaches them.
import type { Group } from 'three'
import type { Character } from '../../characters/types'
import type * as T from '../types'
import { poseGunCycles, resetCycle, stepCycle } from './cycles'
import { pullTrigger, recoilKick } from './firing'
import { gunInHand, handleWeapon, longGunHands, placeGun } from './handling'
import { fitHolster } from './holster'

export { GRIP, gunFrame, REACH, SUPPORT, WEAPONS } from './weapon-table'

/**
 * Keeps nothing but the engine: guns, times and poses live in its state. In a frame stepCycle()
 * and poseGunCycles() come before handleWeapon(), which is handed the result of recoilKick().
 */
export class WeaponHandling implements T.WeaponHandling {
  constructor(private readonly engine: T.Engine) {}

  pullTrigger(): T.ShotResult | T.VolleyResult | null {
    // The bare name is the imported function, not this method, so nothing calls itself; the same
    // holds for the methods below.
    return pullTrigger(this.engine)
  }
  handleWeapon(step: number, kick: number, turnRate: number | null): void {
    handleWeapon(this.engine, step, kick, turnRate)
  }
  stepCycle(step: number): void {
    stepCycle(this.engine, step)
  }
  resetCycle(): void {
    resetCycle(this.engine)
  }
  poseGunCycles(): void {
    poseGunCycles(this.engine)
  }
  recoilKick(): number {
    return recoilKick(this.engine)
  }
  gunInHand(): boolean {
    return gunInHand(this.engine)
  }
  placeGun(key: string, inHand: boolean, blend?: number, hand?: T.Side): void {
    // A `blend` or `hand` left out is passed on as undefined, so placeGun() itself settles what
    // applies then.
    placeGun(this.engine, key, inHand, blend, hand)
  }
  fitHolster(dada: Character, pistol: T.Pistol): Group {
    return fitHolster(dada, pistol)
  }
  longGunHands(key: string): T.LongGunHands {
    return longGunHands(this.engine, key)
  }
}
