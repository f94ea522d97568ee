// What a trigger does when it fires: it says its text, and then gives, sends people off, or leaves the map.
import type { MapItem } from '../../world/types'
import { saveCurrentGame } from '../etat/partie'
import type { Fugitive, Jeu } from '../types'
import { aEuLieu, fait, nomme } from './presence'

export async function declencheur(jeu: Jeu, trigger: MapItem): Promise<void> {
  switch (trigger.kind) {
    case 'sauvegarde':
      return jeu.radio(trigger)
    case 'fin du jeu':
      return jeu.rebours.fin()
    case 'barrage':
      return barrer(jeu, trigger)
    case 'changement de carte':
      if (trigger.texte) await jeu.dire(trigger.texte)
      return partir(jeu, trigger, trigger.to || /->\s*([\w-]+)/.exec(trigger.description ?? '')?.[1])
    default:
      return raconter(jeu, trigger)
  }
}

function retenir(jeu: Jeu, trigger: MapItem): void {
  jeu.p.faits[fait(jeu, trigger.id)] = true
  saveCurrentGame(jeu.p)
}

async function barrer(jeu: Jeu, trigger: MapItem): Promise<void> {
  const texte = (aEuLieu(jeu, trigger) && trigger.redit) || trigger.texte
  retenir(jeu, trigger)
  if (texte) await jeu.dire(texte)
}

async function raconter(jeu: Jeu, trigger: MapItem): Promise<void> {
  // First, so that it never fires twice.
  retenir(jeu, trigger)
  const texte = texteDeclencheur(jeu, trigger)
  if (texte) await jeu.dire(texte)
  if (trigger.kind === 'compte à rebours' && !jeu.rebours.on) jeu.rebours.start(trigger)
  if (trigger.donne) jeu.donner(trigger.donne)
  if (trigger.fuite) jeu.scatter(fuyards(jeu, trigger.fuite))
  await partir(jeu, trigger, trigger.to)
}

async function partir(jeu: Jeu, { fin }: MapItem, vers?: string | null): Promise<void> {
  if (fin) await jeu.finChapitre(Number(fin), vers)
  else if (vers) jeu.aller(vers, { from: jeu.carte })
}

/** `variante` names a monster group that is finished, or somebody who was saved. */
export function texteDeclencheur(jeu: Jeu, { texte, variante, texteVariante }: MapItem): string | undefined {
  if (!variante || !texteVariante) return texte
  const nom = String(variante).trim()
  const groupe = jeu.map.items.some(item => item.type === 'monster' && nomme(item, nom))
  const arrive = groupe ? jeu.apresOk({ apres: nom }) : jeu.p.sauves?.includes(nom)
  return arrive ? texteVariante : texte
}

/** "Jo:156,178; Vozi:52,27>45,34" */
function fuyards(jeu: Jeu, fuite: string): Fugitive[] {
  return fuite.split(';').flatMap(entree => {
    const [nom, chemin = ''] = entree.split(':')
    const p = jeu.who(nom, Infinity)
    const route = chemin
      .split('>')
      .map(point => point.split(',').map(Number.parseFloat))
      .filter(([x, z]) => Number.isFinite(x) && Number.isFinite(z))
      .map(([x, z]) => ({ x, z }))
    return p && p !== 'dada' && route.length ? [{ p, route }] : []
  })
}
