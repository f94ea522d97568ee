// Approved maps: `worlds/officiel/<id>/v<N>/` keeps a map as it was on the day its author approved it.
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { listerCartes } from './cartes'
import { codeDe, ecrire, ecrireJson, lire, noms } from './ecriture'
import { compterNotesOuvertes } from './notes'
import { type Demande, exigerTextes, objetEnvoye, Refus } from './requete'
import type { ApprovalReply, MapListEntry } from './types'
import { dossierCartes, exigerIdCarte } from './worlds'

/**
 * Checks everything it can before it makes the version folder, then copies the files one by one
 * and writes `version.json` last. It runs inside the server's write queue, so no save through the
 * server changes a map between two copies.
 */
export async function approuver(racine: string, { reste: id, corps }: Demande): Promise<ApprovalReply> {
  exigerIdCarte(id)
  const envoi = objetEnvoye(corps)
  exigerTextes(envoi, ['comment'])
  const liste = new Map((await listerCartes(racine)).map(e => [e.id, e]))
  const carte = liste.get(id)
  if (!carte) throw new Refus(404, 'introuvable')
  if (carte.base && !liste.has(carte.base))
    throw new Refus(409, `carte de base « ${carte.base} » introuvable`)

  // One damaged map among the interiors is enough to refuse the approval, and nothing has been
  // written by then.
  const maps = avecInterieurs(id, liste)
  const illisible = maps.find(m => liste.get(m)?.defaut)
  if (illisible) throw new Refus(409, `la carte « ${illisible} » est illisible`)
  // Bases come along so that the version still opens by itself; they aren't approved by it.
  const bases = maps.flatMap(m => liste.get(m)?.base ?? [])
  const { version, dossier } = await nouvelleVersion(join(dossierCartes(racine), 'officiel', id))
  try {
    // The set copies a file once, even when a base is also one of the approved maps or is shared
    // by two of them.
    for (const m of new Set([...maps, ...bases])) {
      const octets = await lire(join(dossierCartes(racine), `${m}.json`))
      if (!octets) throw new Refus(409, `la carte « ${m} » vient de disparaître`)
      await ecrire(dossier, `${m}.json`, octets)
    }
    const date = new Date().toISOString()
    await ecrireJson(dossier, 'version.json', {
      carte: id,
      version,
      date,
      comment: envoi.comment ?? '',
      maps,
    })
  } catch (erreur) {
    // A half-filled version is taken away whole, so its number is free again for the next attempt.
    await rm(dossier, { recursive: true, force: true })
    throw erreur
  }
  return {
    id,
    version,
    dir: `worlds/officiel/${id}/v${version}`,
    maps,
    notesOuvertes: await compterNotesOuvertes(racine, maps),
  }
}

/**
 * Starts from the map itself, so the result is never empty and has `id` first. Maps that lead into
 * each other don't loop for ever, since a set takes a name only once.
 */
function avecInterieurs(id: string, liste: Map<string, MapListEntry>): string[] {
  const maps = new Set([id])
  // A set that grows while it is walked through: interiors of interiors follow.
  for (const m of maps) for (const interieur of liste.get(m)?.interiors ?? []) maps.add(interieur)
  return [...maps]
}

async function nouvelleVersion(parent: string): Promise<{ version: number; dossier: string }> {
  await mkdir(parent, { recursive: true })
  // Names that are no version count as 0: `v1`, `v3` and `notes` give 1, 3 and 0, so the next is 4
  // and the gap at 2 stays.
  const faites = (await noms(parent)).map(n => Number(/^v(\d+)$/.exec(n)?.[1] ?? 0))
  for (let version = Math.max(0, ...faites) + 1; ; version++) {
    const dossier = join(parent, `v${version}`)
    try {
      // Without `recursive`, mkdir fails on a folder that exists. That makes it the claim on the
      // number: on EEXIST the next one is tried.
      await mkdir(dossier)
      return { version, dossier }
    } catch (erreur) {
      if (codeDe(erreur) !== 'EEXIST') throw erreur
    }
  }
}
