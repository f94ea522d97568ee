// What a trigger does when it fires: it gives, starts something, says its text, sends people off, or leaves the map.
// What it brings is stored before its text: a reload between two pages loses nothing.
import type { MapItem } from '../../world/types'
import { hasItem, saveCurrentGame } from '../etat/partie'
import type { Fugitive, Jeu } from '../types'
import { noterDeparts, rejoindre } from './gens'
import { avantLeTexte, routeDe } from './gens-parole'
import { aEuLieu, chapitreOk, fait } from './presence'

export async function declencheur(jeu: Jeu, trigger: MapItem): Promise<void> {
  switch (trigger.kind) {
    case 'sauvegarde':
      return jeu.radio(trigger)
    case 'fin du jeu':
      return jeu.rebours.fin()
    case 'barrage':
      return barrer(jeu, trigger)
    case 'changement de carte':
      await dit(jeu, trigger, trigger.texte)
      return partir(jeu, trigger, trigger.to || /->\s*([\w-]+)/.exec(trigger.description ?? '')?.[1])
    default:
      return raconter(jeu, trigger)
  }
}

/** On arrival: a trigger whose gifts or whose countdown are missing was cut short, and can fire again. */
export function rouvrir(jeu: Jeu): void {
  for (const trigger of jeu.triggers)
    if (aEuLieu(jeu, trigger) && chapitreOk(jeu, trigger) && resteDu(jeu, trigger))
      delete jeu.p.faits[fait(jeu, trigger.id)]
}

function resteDu({ p, items, taken }: Jeu, { kind, donne = '' }: MapItem): boolean {
  if (kind === 'compte à rebours') return !p.rebours
  return donne.split(';').some(nom => {
    const cadeaux = items.filter(({ name }) => name && name === nom.trim())
    return cadeaux.length > 0 && !cadeaux.some(({ id }) => taken.has(id))
  })
}

async function barrer(jeu: Jeu, trigger: MapItem): Promise<void> {
  const texte = (aEuLieu(jeu, trigger) && trigger.redit) || trigger.texte
  jeu.p.faits[fait(jeu, trigger.id)] = true
  saveCurrentGame(jeu.p)
  await dit(jeu, trigger, texte)
}

async function raconter(jeu: Jeu, trigger: MapItem): Promise<void> {
  const { id, kind, donne, fuite = '', fin, to } = trigger
  const { faits } = jeu.p
  const texte = texteDeclencheur(jeu, trigger)
  // "||Jo:12,30>12,40": with the third page, and she comes in at the first point. Without bars, after the text.
  const avant = fuite.split('|')
  const fugitives = fuyards(jeu, avant.pop()!)
  const montrer = avantLeTexte(jeu, () => {
    // One that leaves the map is remembered with the departure: until then it must be able to fire again.
    if (!fin && !to) faits[fait(jeu, id)] = true
    noterDeparts(jeu, fugitives)
    if (donne) jeu.donner(donne)
    if (kind === 'compte à rebours' && !jeu.rebours.on) jeu.rebours.start(trigger)
    saveCurrentGame(jeu.p)
  })
  const fuir = () => {
    if (fugitives.length) jeu.scatter(fugitives.splice(0))
  }
  if (texte && avant.length) for (const { p, route } of fugitives) rejoindre(jeu, p, route.shift()!)
  try {
    await dit(jeu, trigger, texte, page => {
      if (page && page === avant.length) fuir()
    })
  } finally {
    montrer()
    fuir()
  }
  if (!fin && !to) return
  faits[fait(jeu, id)] = true
  await partir(jeu, trigger, to)
  if (jeu.pret) delete faits[fait(jeu, id)]
}

/** And shows what it speaks of: the view turns there, and a door stands as the page tells it. */
async function dit(
  jeu: Jeu,
  { montre = '' }: MapItem,
  texte?: string,
  surPage?: (page: number) => void,
): Promise<void> {
  if (!texte) return
  const pages = montre.split('|')
  try {
    await jeu.dire(texte, {
      montre,
      surPage: page => {
        jeu.battants.montrer(pages[page] ?? '')
        surPage?.(page)
      },
    })
  } finally {
    jeu.battants.lacher()
  }
}

async function partir(jeu: Jeu, { fin }: MapItem, vers?: string | null): Promise<void> {
  if (fin) await jeu.finChapitre(Number(fin), vers)
  else if (vers) jeu.aller(vers, { from: jeu.carte })
}

/** Once what `variante` names has come about, `texte` would come too late: the other is said, or nothing. */
export function texteDeclencheur(jeu: Jeu, { texte, variante, texteVariante }: MapItem): string | undefined {
  const nom = String(variante ?? '').trim()
  return nom && estArrive(jeu, nom) ? texteVariante : texte
}

/** A monster group of this map is finished, a trigger has fired, somebody was saved, or he carries the thing. */
function estArrive(jeu: Jeu, nom: string): boolean {
  const { p } = jeu
  return jeu.apresOk({ apres: nom }) || jeu.siOk({ si: nom }) || !!p.sauves?.includes(nom) || hasItem(p, nom)
}

/** "Jo:156,178; Vozi:52,27>45,34" */
function fuyards(jeu: Jeu, fuite: string): Fugitive[] {
  return fuite.split(';').flatMap(entree => {
    const [nom, chemin = ''] = entree.split(':')
    const route = routeDe(chemin)
    const p = route.length ? jeu.who(nom, Infinity) : null
    return p && p !== 'dada' ? [{ p, route }] : []
  })
}
