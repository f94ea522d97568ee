// Whoever is surrounded is struck by one after the other: between two blows he can step back. Monsters ask here before
// they strike, and so do the game's cultists. Who has waited longest goes first.

/** Seconds from one blow to the next. */
const APART = 1.1
/** Seconds after which somebody who doesn't ask any more holds nobody up, and after which he has lost his place. */
const ASKS = { late: 0.3, gone: 3 }

interface Prey {
  /** When the next blow may land. */
  next: number
  /** When each began to ask, and last did. */
  waiting: Map<object, { since: number; asked: number }>
}

export class Blows {
  private time = 0
  private readonly preys = new Map<string, Prey>()

  update(step: number): void {
    this.time += step
  }

  /** Whether `who` may strike now, with a blow that lands in so many seconds. He asks again until he may. */
  take(key: string, who: object, lands = 0): boolean {
    const { time } = this
    const prey = this.preys.get(key) ?? { next: 0, waiting: new Map() }
    this.preys.set(key, prey)
    const { waiting } = prey
    for (const [other, { asked }] of waiting) if (time - asked > ASKS.gone) waiting.delete(other)
    const { since } = waiting.get(who) ?? { since: time }
    waiting.set(who, { since, asked: time })
    if (time + lands < prey.next) return false
    for (const other of waiting.values())
      if (other.since < since && time - other.asked <= ASKS.late) return false
    waiting.delete(who)
    prey.next = time + lands + APART
    return true
  }
}
