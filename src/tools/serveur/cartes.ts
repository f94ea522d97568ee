// The maps and events of the project, `worlds/<id>.json`, as the map editor and the 3D viewer read and save them.
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { appliquer, differences, type MapEvent } from '../../shared/evenements'
import type { MapDocument, MapItem } from '../../world/types'
import { garderCarte, jeter } from './corbeille'
import { ecrire, lire, marqueDe } from './ecriture'
import { suiteDe } from './famille'
import { type Demande, estObjet, jsonDe, jsonEnvoye, Refus } from './requete'
import { formatMapJson } from './texte'
import type { MapListEntry, MapVersion } from './types'
import {
  dossierCartes,
  estIdCarte,
  exigerIdCarte,
  idsDesCartes,
  modifieLe,
  prochaineDate,
  refuserJumeau,
} from './worlds'

const FORMAT = 'vantorel-carte'

type Evenement = MapEvent<MapItem>
type Fiche = MapDocument | Evenement

const estEvenement = (fiche: Fiche): fiche is Evenement => fiche.kind === 'evenement'

/** Every map and event. Of a damaged one the entry says what is wrong: its author must not take it for gone. */
export async function listerCartes(racine: string): Promise<MapListEntry[]> {
  const fiches = new Map<string, { fiche: Fiche; date: number }>()
  const abimees = new Map<string, MapListEntry>()
  await Promise.all(
    (await idsDesCartes(racine)).map(async id => {
      const date = await stat(join(dossierCartes(racine), `${id}.json`)).then(modifieLe, () => 0)
      try {
        fiches.set(id, { fiche: (await lireFiche(racine, id)).fiche, date })
      } catch (erreur) {
        const defaut = erreur instanceof Refus ? erreur.message : `worlds/${id}.json ne se lit pas`
        // A missing one was deleted since its name was read.
        if (erreur instanceof Refus && erreur.statut === 404) return
        abimees.set(id, abimee(id, date, defaut, await portesDAbimee(racine, id)))
      }
    }),
  )

  const interieurs = (id: string): string[] => {
    const fiche = fiches.get(id)?.fiche
    const enfants = [...fiches.values()].map(f => f.fiche).filter(f => !estEvenement(f) && f.parent === id)
    const vers = new Set([...(fiche ? portes(fiche) : abimees.get(id)!.interiors), ...enfants.map(f => f.id)])
    // An event owns only what it adds: its base's interiors must not go to the trash with it.
    const base = fiche && estEvenement(fiche) ? fiches.get(fiche.base)?.fiche : undefined
    const deLaBase = base && !estEvenement(base) ? interieurs(base.id) : []
    return [...vers].filter(v => v !== id && (fiches.has(v) || abimees.has(v)) && !deLaBase.includes(v))
  }

  const lisibles = [...fiches.values()].map(({ fiche, date }): MapListEntry => {
    const { id, kind } = fiche
    if (!estEvenement(fiche)) {
      const { name, parent, items } = fiche
      return {
        id,
        kind,
        name,
        parent: parent ?? null,
        interiors: interieurs(id),
        items: items.length,
        updated: date,
      }
    }
    const base = fiches.get(fiche.base)
    const retraits = new Set(fiche.retraits)
    const restants =
      base && !estEvenement(base.fiche) ? base.fiche.items.filter(i => !retraits.has(i.id)) : []
    const ajouts = fiche.ajouts?.length ?? 0
    return {
      id,
      kind,
      name: fiche.name || id,
      parent: null,
      interiors: interieurs(id),
      items: restants.length + ajouts,
      updated: Math.max(date, base?.date ?? 0),
      base: fiche.base,
      evenement: fiche.evenement || fiche.name || id,
      ordre: fiche.ordre ?? 0,
      changes: { ajouts, modifs: Object.keys(fiche.modifs ?? {}).length, retraits: retraits.size },
    }
  })
  // Or another map that leads there too would take them to the trash with it.
  const illisibles = [...abimees.values()].map(e => ({ ...e, interiors: interieurs(e.id) }))
  return [...lisibles, ...illisibles].sort(
    (a, b) => a.name.localeCompare(b.name, 'fr') || (a.id < b.id ? -1 : 1),
  )
}

const abimee = (id: string, updated: number, defaut: string, interiors: string[]): MapListEntry => ({
  id,
  kind: 'abimee',
  name: id,
  parent: null,
  interiors,
  items: 0,
  updated,
  defaut,
})

/** The map's own text; an event as the full map it makes of its base, unless the raw file is asked for. */
export async function donnerCarte(
  racine: string,
  { reste: id, parametres }: Demande,
): Promise<Uint8Array | object> {
  if (!estIdCarte(id)) throw new Refus(404, 'introuvable')
  if (parametres.get('brut') === '1') {
    const octets = await lire(join(dossierCartes(racine), `${id}.json`))
    if (!octets) throw new Refus(404, 'introuvable')
    return octets
  }
  const { fiche, octets } = await lireFiche(racine, id)
  const base = estEvenement(fiche) ? await lireBase(racine, fiche.base) : null
  const carte = base ? appliquer(base, fiche as Evenement) : (fiche as MapDocument)
  if (parametres.get('edition') === '1') return { carte, base, lu: marqueDe(octets) } satisfies MapVersion
  return base ? carte : octets
}

/**
 * With `lu`, the mark of the text that the change was made to, a file that says something else by now is left alone;
 * an empty one stands for no file. What is replaced knowingly, or can't be read, goes to the trash.
 */
export async function rangerCarte(
  racine: string,
  { reste: id, parametres, corps }: Demande,
): Promise<object> {
  exigerIdCarte(id)
  const envoyee = jsonEnvoye(corps)
  const defaut = defautDe(envoyee, id)
  if (defaut) throw new Refus(400, defaut)
  const dossier = dossierCartes(racine)
  await refuserJumeau(dossier, `${id}.json`)

  const fiche = envoyee as Fiche
  const texte =
    estEvenement(fiche) || !fiche.evenement ? corps : formatMapJson(await enEvenement(racine, fiche))
  const present = await lire(join(dossier, `${id}.json`))
  const lu = parametres.get('lu')
  if (present && lu !== null && lu !== marqueDe(present)) {
    throw new Refus(412, `worlds/${id}.json a changé entre-temps`)
  }
  const aGarder = present && (parametres.get('corbeille') === '1' || !(await estLisible(racine, id)))
  const oublierCopie = aGarder ? await garderCarte(racine, id) : null
  try {
    await ecrire(dossier, `${id}.json`, texte, await prochaineDate(racine))
  } catch (erreur) {
    await oublierCopie?.()
    throw erreur
  }
  // The stamp that the list now gives: whoever saved can tell any later write from his own.
  return { id, updated: modifieLe(await stat(join(dossier, `${id}.json`))), lu: marqueDe(texte) }
}

export async function supprimerCarte(racine: string, { reste: id, parametres }: Demande): Promise<object> {
  exigerIdCarte(id)
  if (!(await idsDesCartes(racine)).includes(id)) throw new Refus(404, 'introuvable')
  const suite = parametres.get('interieurs') === '1' ? suiteDe(id, await listerCartes(racine)) : []
  const deleted = [id, ...suite.map(e => e.id)]
  await jeter(racine, deleted)
  return { deleted }
}

async function lireFiche(racine: string, id: string): Promise<{ fiche: Fiche; octets: Uint8Array }> {
  const octets = await lire(join(dossierCartes(racine), `${id}.json`))
  if (!octets) throw new Refus(404, 'introuvable')
  let fiche: unknown
  try {
    fiche = jsonDe(octets)
  } catch {
    throw new Refus(409, `worlds/${id}.json n'est pas du JSON lisible`)
  }
  const defaut = defautDe(fiche, id)
  if (defaut) throw new Refus(409, `worlds/${id}.json : ${defaut}`)
  return { fiche: fiche as Fiche, octets }
}

const estLisible = (racine: string, id: string): Promise<boolean> =>
  lireFiche(racine, id).then(
    () => true,
    () => false,
  )

async function lireBase(racine: string, id: string): Promise<MapDocument> {
  const { fiche } = await lireFiche(racine, id).catch(erreur => {
    if (erreur instanceof Refus && erreur.statut === 404) {
      throw new Refus(409, `carte de base « ${id} » introuvable`)
    }
    throw erreur
  })
  if (estEvenement(fiche)) throw new Refus(409, `la carte de base « ${id} » est elle-même un événement`)
  return fiche
}

async function enEvenement(racine: string, carte: MapDocument): Promise<Evenement> {
  const base = await lireBase(racine, carte.evenement!.base)
  const precedent = await lireFiche(racine, carte.id).catch(() => null)
  return differences(base, carte, precedent && estEvenement(precedent.fiche) ? precedent.fiche : {})
}

/** What keeps a value from being the map or event `id`, in French; nothing when it is one. */
function defautDe(fiche: unknown, id: string): string | null {
  if (!estObjet(fiche) || fiche.format !== FORMAT) return "ce n'est pas une carte Vantorel"
  if (fiche.id !== id) return `la carte porte un autre identifiant que « ${id} »`
  if (fiche.kind === 'evenement') {
    const { base, reglages = {}, ajouts = [], retraits = [], modifs = {} } = fiche
    const entier =
      estObjet(reglages) &&
      sontElements(ajouts) &&
      Array.isArray(retraits) &&
      retraits.every(r => typeof r === 'string') &&
      estObjet(modifs) &&
      Object.values(modifs).every(estObjet)
    if (!entier) return 'événement incomplet'
    return estIdCarte(base) && base !== id ? null : "l'événement ne nomme pas sa carte de base"
  }
  if (typeof fiche.kind !== 'string' || typeof fiche.name !== 'string' || !sontElements(fiche.items)) {
    return 'carte incomplète'
  }
  const marque = fiche.evenement
  if (marque === undefined || marque === null) return null
  return estObjet(marque) && estIdCarte(marque.base) && marque.base !== id
    ? null
    : "l'événement ne nomme pas sa carte de base"
}

const sontElements = (v: unknown): v is MapItem[] =>
  Array.isArray(v) && v.every(i => estObjet(i) && typeof i.id === 'string')

/** The maps that the buildings of a map, or those that an event adds or changes, lead into. */
function portes(fiche: Fiche): string[] {
  const elements = estEvenement(fiche)
    ? [...(fiche.ajouts ?? []), ...Object.values(fiche.modifs ?? {})]
    : fiche.items
  return elements.map(e => e.interior).filter(estIdCarte)
}

/** The same for a file that is no JSON: what still stands in it. */
async function portesDAbimee(racine: string, id: string): Promise<string[]> {
  const octets = await lire(join(dossierCartes(racine), `${id}.json`)).catch(() => null)
  const texte = new TextDecoder().decode(octets ?? undefined)
  return [...texte.matchAll(/"interior"\s*:\s*"([^"]+)"/g)].map(([, vers]) => vers).filter(estIdCarte)
}
