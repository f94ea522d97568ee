// Inner doors without a lock. They give way to whoever comes near, and fall shut when nobody has been there for a while.
// While a text shows one shut or open, it stays so.
import type { Vector3 } from 'three'
import { ramp, saturate } from '../../shared/maths'
import { placeOf } from '../../world/geo'
import type { HingedDoor } from '../../world/types'
import type { SwingDoors as Api, Jeu } from '../types'

const SWING_DOOR = { pres: 1.7, loin: 2.3, attente: 1.4, ouvre: 0.45, ferme: 0.9, angle: Math.PI / 2 }
/** Metres below and above its threshold between which somebody is on a door's floor. */
const ETAGE = { dessous: 0.8, dessus: 1.8 }
/** Metres from a door's middle at which a text means it; and from its threshold, on Dada's side, at which one is in its way. */
const MONTREE = { ici: 0.5, embrasure: 0.4 }
const ETATS = ['fermée', 'ouverte'] as const

interface Battant {
  porte: HingedDoor
  /** From shut to open. */
  k: number
  voulue: boolean
  cote: number
  /** Seconds without anybody near. */
  seule: number
  /** As the text that is read shows it. */
  montree?: (typeof ETATS)[number]
}

export class SwingDoors implements Api {
  private readonly battants: Battant[]

  constructor(private readonly jeu: Jeu) {
    const libres = (jeu.W.battants ?? []).filter(
      ({ o }) => !o.to && !jeu.locked.some(({ d }) => d.id === o.id),
    )
    this.battants = libres.map(porte => ({ porte, k: 0, voulue: false, cote: 1, seule: 0 }))
  }

  update(step: number): void {
    if (!this.battants.length) return
    const { world, dada } = this.jeu.P
    const passants = world.movers?.() ?? [dada.root.position]
    for (const battant of this.battants) {
      if (battant.montree) this.tenir(battant, passants)
      else this.guetter(battant, passants, step)
      const k = saturate(battant.k + (battant.voulue ? step / SWING_DOOR.ouvre : -step / SWING_DOOR.ferme))
      if (k === battant.k) continue
      battant.k = k
      const angle = battant.cote * SWING_DOOR.angle * ramp(k)
      for (const { pivot, th0, sd } of battant.porte.leaves) pivot.rotation.y = th0 - sd * angle
    }
  }

  /** A page of a `montre` that ends with how the door there stands: "x,y,fermée". Any other leaves all as it is. */
  montrer(page: string): void {
    const etat = ETATS.find(etat => page.trim().endsWith(`,${etat}`))
    const lieu = etat && placeOf(page)
    if (!lieu) return
    for (const battant of this.battants) {
      const { x, y, z } = battant.porte
      if (battant.montree === etat || Math.hypot(x - lieu.x, z - lieu.z) > MONTREE.ici) continue
      if (!aSonEtage(battant.porte, this.jeu.P.dada.root.position)) continue
      battant.montree = etat
      this.jeu.son.porte({ x, y, z })
    }
  }

  /** The text is over. */
  lacher(): void {
    for (const battant of this.battants) {
      if (battant.montree) battant.seule = 0
      battant.montree = undefined
    }
  }

  /** It opens as if from the other side; and shuts neither on somebody in its way nor on who still comes in after Dada. */
  private tenir(battant: Battant, passants: Vector3[]): void {
    const { porte, montree, k } = battant
    const cote = Math.sign(enTravers(porte, this.jeu.P.dada.root.position)) || 1
    const entre = (p: Vector3) =>
      distanceAuSeuil(porte, p) < SWING_DOOR.pres && cote * enTravers(porte, p) < MONTREE.embrasure
    battant.voulue = montree === 'ouverte' || passants.some(entre)
    if (battant.voulue && k < 0.05) battant.cote = -cote
  }

  private guetter(battant: Battant, passants: Vector3[], step: number): void {
    let [premier, distance] = [null as Vector3 | null, Infinity]
    for (const passant of passants) {
      const d = distanceAuSeuil(battant.porte, passant)
      if (d >= distance) continue
      premier = passant
      distance = d
    }
    if (premier && distance < SWING_DOOR.pres) {
      if (!battant.voulue && battant.k < 0.05) {
        battant.cote = Math.sign(enTravers(battant.porte, premier)) || 1
        this.jeu.son.porte(premier === this.jeu.P.dada.root.position ? undefined : premier)
      }
      battant.voulue = true
      battant.seule = 0
    } else if (distance > SWING_DOOR.loin) {
      battant.seule += step
      if (battant.seule > SWING_DOOR.attente) battant.voulue = false
    }
  }
}

const enTravers = ({ x, z, n }: HingedDoor, p: Vector3) => (p.x - x) * n[0] + (p.z - z) * n[1]

const aSonEtage = ({ y }: HingedDoor, p: Vector3) => p.y >= y - ETAGE.dessous && p.y <= y + ETAGE.dessus

function distanceAuSeuil(porte: HingedDoor, p: Vector3): number {
  const { x, z, u, w } = porte
  if (!aSonEtage(porte, p)) return Infinity
  const leLong = Math.abs((p.x - x) * u[0] + (p.z - z) * u[1])
  return Math.hypot(Math.max(0, leLong - w / 2), enTravers(porte, p))
}
