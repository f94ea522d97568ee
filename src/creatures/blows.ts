// Whoever is surrounded is struck by one after the other: between two blows he can step back. Monsters ask here before
// they strike, and so do the game's cultists.

/** Seconds from one blow to the next. */
const APART = 1.1

export class Blows {
  private time = 0
  /** By prey, when the next blow may land. */
  private readonly next = new Map<string, number>()

  update(step: number): void {
    this.time += step
  }

  /** Whether somebody may strike now, with a blow that lands in so many seconds. The others wait for it. */
  take(prey: string, lands = 0): boolean {
    const at = this.time + lands
    if (at < (this.next.get(prey) ?? 0)) return false
    this.next.set(prey, at + APART)
    return true
  }
}
