// Monsters that are made before they are needed: a worker builds the body, the page puts it together in the spare
// milliseconds of its frames, and the horde takes it without a hitch.
import type { CharacterBuild } from '../../characters/types'
import { atelierActif } from '../../characters/workshop/atelier'
import type { Steps } from '../../wounds/types'
import type { MonsterBody, MonsterSpec, PrepareOptions, Recipe } from '../types'
import {
  attachMonster,
  buildMonsterSteps,
  finish,
  type MonsterOptions,
  monsterReady,
  prepareMonster,
} from './monster'
import { recipeOf } from './recipe'

/** Milliseconds a frame, and finished monsters that are kept. */
const PREP_BUDGET = { budget: 4, garde: 6 }

interface PrepEntry {
  recipe: MonsterSpec
  k: string
  gen: Steps<MonsterBody> | null
  m: MonsterBody | null
  garder: boolean
}

export class MonsterReserve {
  readonly prets = new Map<string, PrepEntry>()
  /** Those not finished; the first is worked on. */
  aPreparer: PrepEntry[] = []

  constructor(private readonly place: () => MonsterOptions) {}

  cle(recipe: Recipe): string {
    if (typeof recipe === 'number') return `n${recipe >>> 0}`
    if (typeof recipe === 'string') return `s${recipe}`
    const { seed, missing, sprouts, spec } = recipe
    return `f${[seed, missing, sprouts, { ...spec, created: undefined }].map(x => JSON.stringify(x)).join('|')}`
  }

  prepare(
    from: Recipe,
    { urgent = false, assemble = true, garder = false }: PrepareOptions = {},
  ): Promise<CharacterBuild | null> {
    const k = this.cle(from)
    let entry = this.prets.get(k)
    const recipe = entry?.recipe ?? recipeOf(from)
    // Its body has left the workshop already: asking again would build a second one for nobody.
    if (entry?.gen || entry?.m) {
      if (urgent && entry.gen) this.putFirst(entry)
      return Promise.resolve(null)
    }
    const build = prepareMonster(recipe, { urgent })
    if (!atelierActif() || !assemble) return build
    if (!entry) {
      entry = { recipe, k, gen: null, m: null, garder }
      this.prets.set(k, entry)
      this.aPreparer.push(entry)
    }
    if (urgent) this.putFirst(entry)
    return build
  }

  /** Nothing better is to come than spawning it now. */
  ready(recipe: Recipe): boolean {
    const entry = this.prets.get(this.cle(recipe))
    return entry ? entry.m !== null : !atelierActif()
  }

  /** This frame's share of the work; its last step may overrun. */
  avancer(): void {
    if (!this.aPreparer.length) return
    const end = performance.now() + PREP_BUDGET.budget
    do {
      const entry = this.aPreparer.find(canStart)
      if (!entry) return
      this.putFirst(entry)
      this.work(entry)
    } while (performance.now() < end)
  }

  private work(entry: PrepEntry): void {
    try {
      const { done, value } = this.stepsOf(entry).next()
      if (!done) return
      entry.m = value
      entry.gen = null
    } catch (error) {
      console.warn(`monstre ${entry.recipe.seed} : assemblage en échec`, error)
      this.prets.delete(entry.k)
    }
    this.aPreparer.shift()
    this.borner()
  }

  /** The oldest go first. */
  borner(): void {
    const finished = [...this.prets.values()].filter(({ m }) => m)
    const spare = finished.filter(({ garder }) => !garder)
    for (const { k, m } of spare.slice(0, Math.max(0, finished.length - PREP_BUDGET.garde))) {
      this.prets.delete(k)
      m!.dispose()
    }
  }

  /** In the scene and whole, even if that takes the rest of its work now. */
  takeReady(recipe: Recipe): MonsterBody | null {
    const entry = this.prets.get(this.cle(recipe))
    if (!entry || !(entry.m || canStart(entry))) return null
    this.prets.delete(entry.k)
    this.aPreparer = this.aPreparer.filter(other => other !== entry)
    const m = entry.m ?? finish(this.stepsOf(entry))
    attachMonster(m, this.place())
    return m
  }

  clear(): void {
    for (const { m, gen } of this.prets.values()) (m ?? (gen && finish(gen)))?.dispose()
    this.prets.clear()
    this.aPreparer = []
  }

  private stepsOf(entry: PrepEntry): Steps<MonsterBody> {
    entry.gen ??= buildMonsterSteps(entry.recipe, { ...this.place(), hors: true })
    return entry.gen
  }

  private putFirst(entry: PrepEntry): void {
    if (this.aPreparer[0] !== entry)
      this.aPreparer = [entry, ...this.aPreparer.filter(other => other !== entry)]
  }
}

const canStart = ({ gen, recipe }: PrepEntry) => gen !== null || monsterReady(recipe)
