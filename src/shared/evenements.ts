// A map event is the same map at another moment of the story, stored as its differences from a base map.
// The desktop host and the development server apply events; the server and the map editor write them.

/** The map settings that an event may change. Relief, ground, size and floors always stay the base's. */
export const REGLAGES = [
  'description',
  'waterLevel',
  'lumiere',
  'fog',
  'meteo',
  'meteoForce',
  'vent',
  'ventDir',
] as const

type Reglage = (typeof REGLAGES)[number]

/** What the editors assume where a map lacks the setting. */
const DEFAUTS: Record<Reglage, unknown> = {
  description: '',
  waterLevel: 0,
  lumiere: 'nuit',
  fog: 'aucune',
  meteo: 'nuageux',
  meteoForce: 40,
  vent: 30,
  ventDir: 270,
}

/** What the merge reads of a map; every other field is carried along. */
export interface CarteFusionnable {
  id: string
  name?: string
  items: { id: string }[]
}

/** What an applied map says of its event: `base` is the id of the base map. */
export interface MarqueEvenement {
  base: string
  nom: string
  ordre: number
}

type Element<C extends CarteFusionnable> = C['items'][number]

/** The file `worlds/<id>.json` of an event. In `modifs`, a field whose value is null is taken off the item. */
export interface MapEvent<I extends { id: string } = { id: string }> {
  format?: string
  version?: number
  id: string
  kind: 'evenement'
  base: string
  name?: string
  evenement?: string
  ordre?: number
  reglages?: Partial<Record<Reglage, unknown>>
  ajouts?: I[]
  retraits?: string[]
  modifs?: Record<string, Record<string, unknown>>
}

/** What an event changes, for the marks of the map editor. `retraits` holds the base's items, whole. */
export interface BilanEvenement<I> {
  ajouts: Set<string>
  modifs: Set<string>
  retraits: I[]
}

/** The full map of an event: the base map with the event's differences laid over it. */
export function appliquer<C extends CarteFusionnable>(
  base: C,
  evt: MapEvent,
): C & { evenement: MarqueEvenement } {
  const carte = copie(base) as C & { evenement: MarqueEvenement }
  const nom = evt.evenement || evt.name || 'Événement'
  carte.id = evt.id
  carte.evenement = { base: base.id, nom, ordre: evt.ordre ?? 0 }
  carte.name = evt.name || `${base.name} · ${nom}`

  const reglages = evt.reglages ?? {}
  for (const cle of REGLAGES) {
    if (Object.hasOwn(reglages, cle)) Object.assign(carte, { [cle]: copie(reglages[cle] ?? null) })
  }

  const retraits = new Set(evt.retraits)
  const modifs = new Map(Object.entries(evt.modifs ?? {}))
  carte.items = [
    ...carte.items
      .filter(item => !retraits.has(item.id))
      .map(item => (modifs.has(item.id) ? modifie(item, modifs.get(item.id)!) : item)),
    ...copie(evt.ajouts ?? []),
  ]
  return carte
}

/**
 * The event file that turns `base` into `carte`; `precedent` is the event's file before this change. What that says of
 * items that the base lacks stays: they may come back.
 */
export function differences<C extends CarteFusionnable>(
  base: C,
  carte: C & { evenement?: Partial<MarqueEvenement> },
  precedent: Partial<MapEvent> = {},
): MapEvent<Element<C>> {
  const { ajouts, modifs, retraits } = comparer(base, carte)
  const reglages = REGLAGES.filter(cle => {
    if (!Object.hasOwn(carte, cle)) return false
    return !pareil(champ(carte, cle), Object.hasOwn(base, cle) ? champ(base, cle) : DEFAUTS[cle])
  })
  const connus = new Set(base.items.map(item => item.id))
  const absents = (precedent.retraits ?? []).filter(id => !connus.has(id))
  const modifsAbsents = Object.entries(precedent.modifs ?? {}).filter(([id]) => !connus.has(id))
  return copie({
    format: champ(base, 'format') as string,
    version: champ(base, 'version') as number,
    id: carte.id,
    kind: 'evenement',
    base: base.id,
    name: carte.name,
    evenement: carte.evenement?.nom || precedent.evenement || carte.name,
    ordre: carte.evenement?.ordre ?? precedent.ordre ?? 0,
    reglages: Object.fromEntries(reglages.map(cle => [cle, champ(carte, cle)])),
    ajouts,
    retraits: [...retraits.map(item => item.id), ...absents],
    modifs: Object.fromEntries([...modifs, ...modifsAbsents]),
  })
}

export function bilan<C extends CarteFusionnable>(base: C, carte: C): BilanEvenement<Element<C>> {
  const { ajouts, modifs, retraits } = comparer(base, carte)
  return { ajouts: new Set(ajouts.map(item => item.id)), modifs: new Set(modifs.keys()), retraits }
}

/** The fields that differ between two versions of an item, with their new values; null where it has none. */
export function changed(avant: object, apres: object): Record<string, unknown> {
  const cles = new Set([...Object.keys(avant), ...Object.keys(apres)])
  return Object.fromEntries(
    [...cles]
      .filter(cle => !pareil(champ(avant, cle), champ(apres, cle)))
      .map(cle => [cle, champ(apres, cle) ?? null]),
  )
}

function comparer<C extends CarteFusionnable>(base: C, carte: C) {
  // Items that share an id are paired in their order, so a second one never overwrites the first.
  const restants = new Map<string, Element<C>[]>()
  for (const item of base.items) restants.set(item.id, [...(restants.get(item.id) ?? []), item])

  const ajouts: Element<C>[] = []
  const modifs = new Map<string, Record<string, unknown>>()
  for (const item of carte.items) {
    const avant = restants.get(item.id)?.shift()
    if (!avant) {
      ajouts.push(item)
      continue
    }
    const champs = changed(avant, item)
    if (Object.keys(champs).length) modifs.set(item.id, champs)
  }
  const presents = new Set(carte.items.map(item => item.id))
  return { ajouts, modifs, retraits: base.items.filter(item => !presents.has(item.id)) as Element<C>[] }
}

function modifie<I extends object>(item: I, champs: Record<string, unknown>): I {
  const fusion = { ...item, ...copie(champs) }
  return Object.fromEntries(
    Object.entries(fusion).filter(([cle]) => !Object.hasOwn(champs, cle) || champs[cle] !== null),
  ) as I
}

const champ = (objet: object, cle: string): unknown =>
  Object.hasOwn(objet, cle) ? (objet as Record<string, unknown>)[cle] : undefined

const pareil = (a: unknown, b: unknown): boolean => JSON.stringify(a) === JSON.stringify(b)

const copie = <T>(valeur: T): T => JSON.parse(JSON.stringify(valeur))
