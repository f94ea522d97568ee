/*
 * Drives the atelier's queue with fake workers that reply only when a test calls `rendre`, so the
 * order of events is fixed by the test and not by timing. Each fake registers itself in a shared
 * static list and records its requests, and the tests read both to see who was given what. Replies
 * carry real builds, computed in the same process and packed as a worker would send them. The
 * hooks plug the fakes in before each test and clear the shared state after it. The last group
 * checks the packing by itself.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { BADGES, BadgeRegistry } from '../outfit/badges'
import { createDefaultSpec, dressHazmat } from '../spec'
import type { BuildOptions, CharacterBuild, CharacterSpec } from '../types'
import { Atelier, workersFor } from './atelier'
import { computeCharacter } from './build'
import { type BuildReply, type BuildRequest, packBuildResult, packValue, reviveValue } from './emballage'
import { brancherOuvriers } from './ouvriers'
import { prepareSpec } from './wear'

/** A worker that answers when the test says so. Pictures stay blank in Node. */
class Ouvrier {
  /**
   * Filled in order of creation, so an index picks a given worker. It is shared by all tests and
   * must be emptied before each one.
   */
  static tous: Ouvrier[] = []
  recus: BuildRequest[] = []
  onmessage: (event: { data: BuildReply }) => void = () => {}
  onerror: (event: { message: string; preventDefault(): void }) => void = () => {}
  terminate = vi.fn()

  constructor() {
    Ouvrier.tous.push(this)
  }

  postMessage(request: BuildRequest) {
    this.recus.push(request)
  }

  /**
   * Answers the latest request unless `nth` picks an older one. Requests stay in `recus` after the
   * answer, so later indices do not shift.
   */
  rendre(retouche = false, nth = this.recus.length - 1) {
    const { id, spec, opts, badge } = this.recus[nth]
    const build = computeCharacter(spec, opts, badge)
    const bmp = { width: 128, height: 128, close() {} }
    for (const texture of [build.map, build.finishMap]) {
      if (texture) Object.assign(texture.image, { transferToImageBitmap: () => bmp })
    }
    const { msg } = packBuildResult(build)
    this.onmessage({ data: { id, ok: true, ms: 5, retouche, peau: false, ...msg } })
  }
}

const PETIT: BuildOptions = { detail: 'ps1', textureSize: 128 }
const personne = (id: string): CharacterSpec => ({ ...createDefaultSpec('male'), id })
const ouvrir = (ouvriers = 1, reserve = 48) => new Atelier({ ouvriers, reserve })
/**
 * Grouped by worker, not by time: with two workers, all requests of the first come before those of
 * the second.
 */
const ids = () => Ouvrier.tous.flatMap(ouvrier => ouvrier.recus.map(({ spec }) => spec.id))

beforeEach(() => {
  Ouvrier.tous = []
  brancherOuvriers(() => new Ouvrier() as unknown as Worker)
})
afterEach(() => {
  brancherOuvriers(null)
  vi.restoreAllMocks()
  // The registry is shared by the whole module, so numbers given out in one test would otherwise
  // show up in the next.
  BADGES.reset()
})

// Without an address parameter the rows fit processors minus two, held between 1 and 4, with an
// unknown number treated like 4. A parameter named exactly `atelier` overrides this, even with 0,
// and 9999 is cut to 32.
it.each([
  [6, '', 4],
  [4, '', 2],
  [2, '', 1],
  [1, '', 1],
  [undefined, '', 2],
  [16, 'jeu.html?carte=bois', 4],
  [4, 'jeu.html?atelier=8', 8],
  [4, 'jeu.html?carte=bois&atelier=0&rendu=final', 0],
  [4, 'jeu.html?atelier=9999#bois', 32],
  [4, 'jeu.html?monatelier=8', 2],
])('%s processors and "%s" make %i workers', (processors, address, count) => {
  expect(workersFor(processors, address)).toBe(count)
})

describe('an order', () => {
  it('is shared by all who ask for the same person in the same way', () => {
    const atelier = ouvrir()
    const first = atelier.preparer(personne('A'), PETIT)
    // `created` does not tell two orders apart, so the very same promise comes back.
    expect(atelier.preparer({ ...personne('A'), created: 'yesterday' }, PETIT)).toBe(first)
    for (const [options, plus] of [
      [{ ...PETIT, textureSize: 256 }, {}],
      [{ ...PETIT, detail: 'high' }, {}],
      [{ ...PETIT, interieur: true }, {}],
      [PETIT, { monstre: 0 }],
    ] as const) {
      expect(atelier.preparer(personne('A'), options, plus)).not.toBe(first)
    }
    // One shared order and four variants make five in reserve: one is with the only worker, four
    // wait in line.
    expect(atelier.etatAtelier()).toMatchObject({ reserve: 5, file: 4, ouvriers: 1, occupes: 1, prets: 0 })
  })

  it('goes to the first free worker, urgent ones before the others', () => {
    const atelier = ouvrir(2)
    for (const id of ['A', 'B', 'C', 'D', 'E']) atelier.preparer(personne(id), PETIT)
    // E is already queued, so this moves it forward instead of adding a second order. F is urgent
    // later and goes ahead of it: the line becomes F, E, C, D. A and B, already with workers, are
    // not interrupted.
    atelier.preparer(personne('E'), PETIT, { urgent: true })
    atelier.preparer(personne('F'), PETIT, { urgent: true })
    expect(ids()).toEqual(['A', 'B'])
    const [one, two] = Ouvrier.tous
    two.rendre()
    one.rendre()
    two.rendre()
    expect(one.recus.map(({ spec }) => spec.id)).toEqual(['A', 'E'])
    expect(two.recus.map(({ spec }) => spec.id)).toEqual(['B', 'F', 'C'])
  })

  it('is handed out at once when the page will be blocked, and answered in order', async () => {
    const atelier = ouvrir(2)
    const builds = ['A', 'B', 'C', 'D', 'E'].map(id => atelier.preparer(personne(id), PETIT))
    // Deals the waiting orders out in turn without waiting for replies, so a worker can hold
    // several at once. F, ordered afterwards, is sent only once a worker has answered all it
    // holds.
    atelier.distribuer()
    const [one, two] = Ouvrier.tous
    expect(one.recus.map(({ spec }) => spec.id)).toEqual(['A', 'C', 'E'])
    expect(two.recus.map(({ spec }) => spec.id)).toEqual(['B', 'D'])
    atelier.preparer(personne('F'), PETIT)
    for (const nth of [0, 1, 2]) one.rendre(false, nth)
    for (const nth of [0, 1]) two.rendre(false, nth)
    expect((await Promise.all(builds)).map(build => build?.spec.id)).toEqual(['A', 'B', 'C', 'D', 'E'])
    expect(one.recus[3].spec.id).toBe('F')
  })

  it('is taken once, and only when it is finished', async () => {
    const atelier = ouvrir()
    const spec = prepareSpec(personne('A'))
    const fini = atelier.preparer(spec, PETIT)
    expect(atelier.prendre(spec, PETIT)).toBeNull()
    expect(atelier.pret(spec, PETIT)).toBe(false)
    Ouvrier.tous[0].rendre()
    expect(atelier.pret(spec, PETIT)).toBe(true)
    expect(atelier.prendre(spec, PETIT)?.F).toBe(await fini)
    expect(atelier.prendre(spec, PETIT)).toBeNull()
    // `ouvrier` is the 5 ms that the fake reply reports. Two calls to `prendre` came back empty,
    // yet only one counts in `ratees`.
    expect(atelier.mesures).toMatchObject({ faites: 1, ouvrier: 5, prises: 1, ratees: 1 })
  })

  it('is not taken when the options are not for workers', async () => {
    const atelier = ouvrir()
    // Even `badges: null` keeps an order away from the workers. The promise then gives null and
    // `pret` says true, since there is nothing to wait for.
    for (const options of [{ faceRef: { mode: 'mix' } }, { badges: new BadgeRegistry() }, { badges: null }]) {
      expect(await atelier.preparer(personne('A'), options)).toBeNull()
      expect(atelier.pret(personne('A'), options)).toBe(true)
    }
    expect(ids()).toEqual([])
  })
})

describe('a full reserve', () => {
  // One spy listens to both geometry and map, so a build that is fully freed counts two calls.
  const freed = ({ geometry, map }: CharacterBuild) => {
    const free = vi.fn()
    geometry.addEventListener('dispose', free)
    map.addEventListener('dispose', free)
    return free
  }

  it('frees the oldest finished build with its number, and keeps what is being built', async () => {
    const atelier = ouvrir(1, 2)
    const finished = atelier.preparer(dressHazmat(personne('A')), PETIT)
    Ouvrier.tous[0].rendre()
    const free = freed((await finished)!)
    expect(BADGES.of('A')).toBeGreaterThan(0)
    atelier.preparer(personne('B'), PETIT)
    expect(free).not.toHaveBeenCalled()
    // The reserve holds two, so C pushes out A, the only finished build, while B stays because a
    // worker is on it.
    const waiting = atelier.preparer(personne('C'), PETIT)
    expect(free).toHaveBeenCalledTimes(2)
    expect(BADGES.of('A')).toBe(0)
    // Nothing is finished now, so the order still waiting in line, C, gives way to D and its
    // promise is rejected.
    atelier.preparer(personne('D'), PETIT, { urgent: true })
    await expect(waiting).rejects.toThrow('atelier éteint')
    expect(atelier.etatAtelier().ids).toEqual(['B|128|', 'D|128|'])
  })
})

describe('a failure', () => {
  // `void` keeps the hook from returning the spy: Vitest would take a returned function for a
  // cleanup and call it after the test.
  beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))

  it('of one build costs that build', async () => {
    const atelier = ouvrir()
    const lost = atelier.preparer(personne('A'), PETIT)
    const next = atelier.preparer(personne('B'), PETIT)
    // Orders are numbered from 1 in each atelier, so this refuses A. The worker then receives B,
    // which `rendre` answers.
    Ouvrier.tous[0].onmessage({ data: { id: 1, ok: false, err: 'pas de tête' } })
    Ouvrier.tous[0].rendre()
    await expect(lost).rejects.toThrow('atelier éteint')
    expect((await next)?.spec.id).toBe('B')
    expect(console.warn).toHaveBeenCalledWith('atelier :', 'pas de tête')
  })

  it('on the page, while a reply is unpacked, does not leave anybody waiting', async () => {
    const atelier = ouvrir()
    const lost = atelier.preparer(personne('A'), PETIT)
    // The reply claims success but carries no build, so unpacking throws. The order must be
    // rejected and its worker freed, while the atelier stays active.
    Ouvrier.tous[0].onmessage({ data: { id: 1, ok: true } as BuildReply })
    await expect(lost).rejects.toThrow('atelier éteint')
    expect(atelier.etatAtelier()).toMatchObject({ actif: true, reserve: 0, occupes: 0 })
  })

  it('of a worker sends all building to the page, for good', async () => {
    const atelier = ouvrir(2)
    const lost = ['A', 'B', 'C'].map(id => atelier.preparer(personne(id), PETIT))
    const preventDefault = vi.fn()
    // Only the second worker breaks, but A on the healthy one and C in the queue are rejected too,
    // and both workers are stopped. Later orders give null, and `construire` still delivers a
    // build.
    Ouvrier.tous[1].onerror({ message: 'cassé', preventDefault })
    for (const job of lost) await expect(job).rejects.toThrow('atelier éteint')
    for (const ouvrier of Ouvrier.tous) expect(ouvrier.terminate).toHaveBeenCalledOnce()
    expect(preventDefault).toHaveBeenCalled()
    expect(await atelier.preparer(personne('A'), PETIT)).toBeNull()
    expect(atelier.pret(personne('A'), PETIT)).toBe(true)
    expect((await atelier.construire(personne('A'), PETIT)).spec.id).toBe('A')
  })

  it('to start a worker does the same', async () => {
    brancherOuvriers(() => {
      throw new Error('refusé')
    })
    const atelier = ouvrir()
    await expect(atelier.preparer(personne('A'), PETIT)).rejects.toThrow('atelier éteint')
    expect(atelier.atelierActif()).toBe(false)
  })
})

describe('packing', () => {
  it('brings values back as they were', () => {
    const { rig, parts } = computeCharacter(prepareSpec(personne('A')), PETIT)
    const { neck, waist } = rig.J
    const value = {
      a: [neck, waist],
      b: [neck, null],
      c: [],
      d: { e: undefined, f: parts.torso.paintInfo?.len },
    }
    // A list of vectors only is packed into one flat array, here 2 * 3 = 6 numbers. A single null
    // in the list makes each vector travel separately.
    expect(packValue(value)).toMatchObject({ a: { $v3a: { length: 6 } }, b: [{ $v3: neck.toArray() }, null] })
    // `structuredClone` copies as `postMessage` does. `toEqual` ignores undefined properties, so
    // `e` may be missing afterwards.
    expect(reviveValue(structuredClone(packValue(value)))).toEqual(value)
  })

  it('names the place of what cannot travel', () => {
    // The second argument names the root of the path; keys are added with a dot and list positions
    // in brackets.
    expect(() => packValue({ b: [1, { c: () => 0 }] }, 'a')).toThrow('emballage : fonction en a.b[1].c')
    expect(() => packValue([new Map()], 'a')).toThrow('emballage : objet Map en a[0]')
  })
})
