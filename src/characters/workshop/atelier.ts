// The workshop: builds people in background workers before they are needed, and keeps them ready. Who knows whom
// he will need calls `preparer`; `buildCharacter` then takes the finished build from here by itself.

import { rngOf } from '../../shared/random'
import { BADGES, resolveBadge } from '../outfit/badges'
import { paintMonsterSkin } from '../paint/monster-skin'
import type {
  BadgeTicket,
  BuildOptions,
  Character,
  CharacterBuild,
  CharacterSpec,
  ReservedBuild,
} from '../types'
import { brancherReserve, buildCharacter } from './build'
import { type BuildReply, type BuildRequest, rebuildCharacterBuild } from './emballage'
import { embaucher, ouvriersBranches } from './ouvriers'
import { prepareSpec } from './wear'

const MOST_WORKERS = 32

/** One worker for each processor beyond two, at most four; `atelier=<n>` in the address wins, 0 for none. */
export function workersFor(processors: number | undefined, address: string): number {
  const asked = /[?&]atelier=(\d+)(?:&|#|$)/.exec(address)
  if (asked) return Math.min(MOST_WORKERS, Number(asked[1]))
  return Math.max(1, Math.min(4, (processors || 4) - 2))
}

function workersHere(): number {
  const able =
    typeof Worker !== 'undefined' && typeof OffscreenCanvas !== 'undefined' && typeof document !== 'undefined'
  if (!able) return 0
  // The game rewrites its address while it runs; what it was opened with counts.
  const opened = performance.getEntriesByType('navigation')[0]?.name
  return workersFor(navigator.hardwareConcurrency, opened || location.href)
}

const workers = workersHere()

/** May be changed before the first worker starts. */
export const ATELIER = {
  ouvriers: Math.max(1, workers),
  /** People kept ready. */
  reserve: 48,
}

/** Builds received, milliseconds in workers and on the page, builds taken, and takes that came too early. */
export interface Mesures {
  faites: number
  ouvrier: number
  page: number
  prises: number
  ratees: number
}

/** One person on order. */
interface Job {
  cle: string
  spec: CharacterSpec
  opts: BuildRequest['opts']
  monstre: number | null
  badge: BadgeTicket
  /** Once it is finished. */
  F: CharacterBuild | null
  id: number
  envoye: boolean
  fini: Promise<CharacterBuild>
  finir: (build: CharacterBuild) => void
  rater: (error: Error) => void
}

interface Hand {
  worker: Worker
  /** What it has been given, in the order in which it answers. */
  jobs: Job[]
}

/** A page has one, below; tests and benchmarks make their own. */
export class Atelier {
  readonly mesures: Mesures = { faites: 0, ouvrier: 0, page: 0, prises: 0, ratees: 0 }
  private readonly reserve = new Map<string, Job>()
  private file: Job[] = []
  private hands: Hand[] | null = null
  private count = 0

  constructor(
    private readonly settings: { ouvriers: number; reserve: number } = ATELIER,
    private on = true,
  ) {}

  atelierActif(): boolean {
    return this.on && ouvriersBranches()
  }

  /** Starts the workers, once. */
  chauffer(): void {
    if (!this.atelierActif() || this.hands) return
    this.hands = []
    try {
      while (this.hands.length < this.settings.ouvriers) {
        const hand: Hand = { worker: embaucher(), jobs: [] }
        this.hands.push(hand)
        hand.worker.onmessage = event => this.onWorkerReply(hand, event.data)
        const broken = (event: Event) => {
          event.preventDefault()
          this.eteindre((event as ErrorEvent).message || event)
        }
        hand.worker.onerror = broken
        hand.worker.onmessageerror = broken
      }
    } catch (error) {
      this.eteindre(error)
    }
  }

  /**
   * Before the page is blocked for seconds: everybody on order is handed out, so that no worker waits for the page to
   * give it the next. Who is urgent later on comes after them.
   */
  distribuer(): void {
    const { hands } = this
    if (!hands?.length) return
    while (this.file.length > 0) {
      const least = hands.reduce((a, b) => (b.jobs.length < a.jobs.length ? b : a))
      this.give(least, this.file.shift()!)
    }
  }

  /** Has somebody built ahead of time. Null when that can't be done here; `urgent` ones come first. */
  preparer(
    sheet: unknown,
    options: BuildOptions = {},
    { monstre = null, urgent = false }: { monstre?: number | null; urgent?: boolean } = {},
  ): Promise<CharacterBuild | null> {
    if (!this.takes(options)) return Promise.resolve(null)
    const spec = prepareSpec(sheet)
    const cle = keyOf(spec, options, monstre)
    const known = this.reserve.get(cle)
    if (known) {
      const at = this.file.indexOf(known)
      if (urgent && at > 0) this.file.unshift(...this.file.splice(at, 1))
      return known.fini
    }

    const { detail, textureSize, interieur = false } = options
    const job = {
      cle,
      spec,
      opts: { detail, textureSize, interieur },
      monstre,
      badge: resolveBadge(spec, options.badges),
      F: null,
      id: ++this.count,
      envoye: false,
    } as Job
    job.fini = new Promise((resolve, reject) => {
      job.finir = resolve
      job.rater = reject
    })
    job.fini.catch(() => {})
    this.reserve.set(cle, job)
    if (urgent) this.file.unshift(job)
    else this.file.push(job)
    this.chauffer()
    this.dispatch()
    this.trim()
    return job.fini
  }

  /** The finished build of a prepared sheet; from here on it belongs to the caller. */
  prendre(
    spec: CharacterSpec,
    options: BuildOptions = {},
    monstre: number | null = null,
  ): ReservedBuild | null {
    if (this.reserve.size === 0 || !this.takes(options)) return null
    const job = this.reserve.get(keyOf(spec, options, monstre))
    if (!job) return null
    if (!job.F) {
      this.mesures.ratees++
      return null
    }
    this.reserve.delete(job.cle)
    this.mesures.prises++
    return { F: job.F, badge: job.badge }
  }

  /** Nobody would have to wait: finished, or to be built on the page in any case. */
  pret(sheet: unknown, options: BuildOptions = {}, monstre: number | null = null): boolean {
    if (!this.takes(options)) return true
    return Boolean(this.reserve.get(keyOf(prepareSpec(sheet), options, monstre))?.F)
  }

  async construire(sheet: unknown, options: BuildOptions = {}): Promise<Character> {
    // Prepared once: a sheet without an id gets a new one each time.
    const spec = prepareSpec(sheet)
    await this.preparer(spec, options).catch(() => null)
    return buildCharacter(spec, options, this.prendre(spec, options))
  }

  etatAtelier() {
    const jobs = [...this.reserve.values()]
    return {
      actif: this.atelierActif(),
      reserve: jobs.length,
      prets: jobs.filter(job => job.F).length,
      file: this.file.length,
      ouvriers: this.hands?.length ?? 0,
      occupes: this.hands?.filter(hand => hand.jobs.length > 0).length ?? 0,
      ids: jobs.map(({ spec, opts, monstre }) => [spec.id, opts.textureSize, monstre].join('|')),
    }
  }

  /** For good: everybody is built on the page from here on. */
  eteindre(error?: unknown): void {
    if (!this.on) return
    this.on = false
    if (error) console.warn('atelier : construction des personnages sur le fil principal', error)
    for (const { worker } of this.hands ?? []) worker.terminate()
    this.hands = null
    this.file = []
    for (const job of [...this.reserve.values()]) this.drop(job)
  }

  private takes({ faceRef, badges }: BuildOptions): boolean {
    return this.atelierActif() && !faceRef && (badges === undefined || badges === BADGES)
  }

  private dispatch(): void {
    for (const hand of this.hands ?? []) {
      if (hand.jobs.length > 0) continue
      const job = this.file.shift()
      if (!job) return
      this.give(hand, job)
    }
  }

  private give(hand: Hand, job: Job): void {
    hand.jobs.push(job)
    job.envoye = true
    const { id, spec, opts, badge, monstre } = job
    hand.worker.postMessage({ id, spec, opts, badge: badge.text, monstre } satisfies BuildRequest)
  }

  /** Lets go of the oldest when too many are kept; what a worker is busy with stays. */
  private trim(): void {
    for (const job of [...this.reserve.values()]) {
      if (this.reserve.size <= this.settings.reserve) return
      if (job.F || !job.envoye) this.drop(job)
    }
  }

  private drop(job: Job): void {
    this.reserve.delete(job.cle)
    this.file = this.file.filter(other => other !== job)
    job.badge.release()
    job.rater(new Error('atelier éteint'))
    if (job.F) free(job.F)
  }

  private onWorkerReply(hand: Hand, reply: BuildReply): void {
    if ('pret' in reply) return
    const job = hand.jobs.shift()
    this.dispatch()
    if (job?.id !== reply.id) return
    if (!reply.ok) {
      console.warn('atelier :', reply.err)
      this.drop(job)
      return
    }
    if (this.reserve.get(job.cle) !== job) {
      reply.map.bmp.close()
      reply.finishMap?.bmp.close()
      return
    }

    const { mesures } = this
    mesures.faites++
    mesures.ouvrier += reply.ms
    const build = this.onPage(job, () => rebuildCharacterBuild(reply, job.spec, job.opts, job.badge.text))
    if (!build) return
    if (job.monstre === null || reply.peau) {
      this.finish(job, build)
      return
    }
    // In a task of its own, so that two short stalls take the place of a long one.
    setTimeout(() => {
      if (this.reserve.get(job.cle) !== job) {
        free(build)
        return
      }
      const { spec, parts, map } = build
      const view = { spec, parts, mesh: { material: { map } } }
      const done = this.onPage(job, () => {
        paintMonsterSkin(view, rngOf(`peau:${job.monstre}`))
        return true
      })
      if (done) this.finish(job, build)
    })
  }

  private finish(job: Job, build: CharacterBuild): void {
    job.F = build
    job.finir(build)
  }

  /** The page's share of a job, on the clock. A failure costs this job only. */
  private onPage<T>(job: Job, work: () => T): T | null {
    const start = performance.now()
    try {
      return work()
    } catch (error) {
      console.warn('atelier :', error)
      this.drop(job)
      return null
    } finally {
      this.mesures.page += performance.now() - start
    }
  }
}

function keyOf(spec: CharacterSpec, options: BuildOptions, monstre: number | null): string {
  const { detail, textureSize, interieur } = options
  const sheet = JSON.stringify({ ...spec, created: undefined })
  return [detail || 'normal', textureSize || 512, interieur ? 'i' : '', monstre ?? '', sheet].join('|')
}

function free({ geometry, glass, map, finishMap }: CharacterBuild): void {
  for (const part of [geometry, glass, map, finishMap]) part?.dispose()
}

// ------------------------------------------------------------------------------ the page's workshop

const atelier = new Atelier(ATELIER, workers > 0)
export const { mesures } = atelier
export const atelierActif = atelier.atelierActif.bind(atelier)
export const chauffer = atelier.chauffer.bind(atelier)
export const distribuer = atelier.distribuer.bind(atelier)
export const preparer = atelier.preparer.bind(atelier)
export const prendre = atelier.prendre.bind(atelier)
export const pret = atelier.pret.bind(atelier)
export const construire = atelier.construire.bind(atelier)
export const etatAtelier = atelier.etatAtelier.bind(atelier)
export const eteindre = atelier.eteindre.bind(atelier)

brancherReserve((spec, options) => prendre(spec, options))
