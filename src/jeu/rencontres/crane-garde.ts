// What keeps Crane whole while he is a man: from the moment he is seen at the Heart until its roots take him, bullets
// are warded off.
import { Line3, Vector3 } from 'three'
import { groundDistance } from '../../creatures/monsters/senses'
import { translate } from '../etat/langue'
import type { Jeu, MapNpc, Spawner } from '../types'

/** Metres round him, and above the floor, in which they are; and before him, where it flashes: his coat would hide it. */
const GARDE = { rayon: 0.7, hauteur: 2.3, devant: 0.4 }

const _sur = new Vector3()
const _lui = new Vector3()
const _aPlat = new Line3()

/** His group; he is there before it fights. */
export interface Boss extends Spawner {
  garde?: Garde
}

export class Garde {
  lui: MapNpc | null = null
  /** The last shot's way, from the muzzle to the aim point. */
  readonly coup = new Line3()
  /** The same of the frame before: by the time a shot is counted, the gun has kicked. */
  private readonly vise = new Line3()
  private aVise = false
  private shots: number | null = null
  private warned = false

  /** `sol`: the height of the floor that he stands on. */
  constructor(
    private readonly jeu: Jeu,
    private readonly sol: number,
  ) {}

  /** Once a frame, as long as there is no Heart to be hit. */
  update(): void {
    if (this.tire()) this.ward()
  }

  /** Once a frame: whether Dada has fired since the last. */
  tire(): boolean {
    const { shots, dot, bore } = this.jeu.P.state
    const { aVise, vise, coup } = this
    if (aVise) coup.copy(vise)
    this.aVise = !!dot
    if (dot) vise.set(bore.origin, dot.point)
    if (!aVise) coup.copy(vise)
    const tire = shots > (this.shots ?? shots) && (aVise || this.aVise)
    this.shots = shots
    return tire
  }

  /** No ray stops at him, so it is the bullet's whole way that is held against his place. */
  ward(): void {
    if (!this.lui) return
    const { x, z } = this.lui
    const { coup } = this
    const { start, end } = _aPlat.copy(coup)
    start.y = end.y = 0
    const t = _aPlat.closestPointToPointParameter(_lui.set(x, 0, z), true)
    coup.at(t, _sur)
    if (groundDistance(_sur, _lui) > GARDE.rayon || _sur.y > this.sol + GARDE.hauteur) return
    this.jeu.muzzle(coup.at(Math.max(0, t - GARDE.devant / coup.distance()), _sur))
    if (!this.warned) this.jeu.P.note(translate("Les balles ne l'atteignent pas. Le Cœur le protège…"))
    this.warned = true
  }
}
