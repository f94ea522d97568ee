// What building a map works out anew at every visit, and always alike: painted pictures, where puddles lie. The
// machine keeps it from one visit to the next. Whoever makes such a thing asks here first, and makes it when there is
// none: a first visit, another build of the game, a browser that stores nothing.

import { hashStr } from './random'

const BASE = 'vantorel.visites'
const SHELF = 'cartes'
/** Milliseconds after which a storage that doesn't answer is done without. */
const PATIENCE = 3000
/** The development server's, whose pages change without it. */
const UNFINISHED = 'atelier'

/** A map's last visit. */
interface Visit {
  /** Tells the build of the game, and the map's plan. */
  from: string
  things: Map<string, unknown>
}

interface Session {
  map: string
  from: string
  things: Map<string, unknown>
  /** Something was made that the last visit had not left. */
  more: boolean
}

let _session: Session | null = null

/** Before the map is built: brings what its last visit left. */
export async function openKept(map: string, plan: unknown): Promise<void> {
  _session = null
  const [build, visit] = await Promise.all([buildOfTheGame(), soon(read(map))])
  if (!build || build === UNFINISHED || visit === undefined) return
  const from = `${build} ${hashStr(JSON.stringify(plan))}`
  const things = visit?.from === from && visit.things instanceof Map ? visit.things : new Map()
  _session = { map, from, things, more: false }
}

/** Undefined when nobody has left it. */
export function recall<T>(key: string): T | undefined {
  return _session?.things.get(key) as T | undefined
}

/** Nobody changes `thing` from here on. It must be something that the browser can store. */
export function retain(key: string, thing: unknown): void {
  if (!_session || _session.things.has(key)) return
  _session.things.set(key, thing)
  _session.more = true
}

/** What `make` answers, or what it answered on an earlier visit. */
export function remembered<T>(key: string, make: () => T): T {
  const known = recall<T>(key)
  if (known !== undefined) return known
  const made = make()
  retain(key, made)
  return made
}

/** Once the map stands: leaves everything for the next visit, and lets go of it. */
export async function closeKept(): Promise<void> {
  const session = _session
  _session = null
  if (!session?.more) return
  const { map, from, things } = session
  try {
    const base = await open()
    const change = base.transaction(SHELF, 'readwrite')
    change.objectStore(SHELF).put({ from, things } satisfies Visit, map)
    // Without room for it, the next visit works it all out again.
    await new Promise(end => (change.onabort = change.oncomplete = end))
    base.close()
  } catch {}
}

async function buildOfTheGame(): Promise<string | null> {
  try {
    const answer = await fetch('./version.json', { cache: 'no-cache' })
    return (await answer.json()).empreinte ?? null
  } catch {
    return null
  }
}

/** Undefined when the storage can't be used, null when it holds nothing for this map. */
async function read(map: string): Promise<Visit | null | undefined> {
  try {
    const base = await open()
    const visit = await answerOf<Visit | undefined>(base.transaction(SHELF).objectStore(SHELF).get(map))
    base.close()
    return visit ?? null
  } catch {
    return undefined
  }
}

function open(): Promise<IDBDatabase> {
  const request = indexedDB.open(BASE, 1)
  request.onupgradeneeded = () => request.result.createObjectStore(SHELF)
  return answerOf(request)
}

function answerOf<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((done, fail) => {
    request.onsuccess = () => done(request.result)
    request.onerror = () => fail(request.error)
  })
}

const soon = <T>(answer: Promise<T>): Promise<T | undefined> =>
  Promise.race([answer, new Promise<undefined>(late => setTimeout(late, PATIENCE, undefined))])
