// Whom a name in a story text stands for: "Reyes", "Agent Dana Reyes" and "Reyes (radio)" are one woman.
import { groundDistance } from '../../creatures/monsters/senses'
import type { MapItem } from '../../world/types'
import { translate } from '../etat/langue'
import type { Jeu, MapNpc } from '../types'
import { INTERACTION_RADII } from './mesures'

const TITLE_WORDS = new Set(
  `dr dre agent agente special speciale deputy master sgt sergent trooper pvt deacon sheriff sherif
  the de du la le mr mrs ms`.split(/\s+/),
)
const GUARD_WORDS = new Set(['garde', 'gardes', 'guard', 'soldat', 'soldier', 'sentinelle'])
const TITRE = /^(?:special agent|agent|deputy|trooper|deacon|(?:dr|master sgt|sgt|pvt)\.?)\s+/i

type Nomme = Pick<MapItem, 'name' | 'role'>

/** As the player reads it. */
export const shortName = (o: Nomme): string => translate(sansTitre(o)) || translate('Inconnu')

export function sansTitre({ name = '', role = '' }: Nomme): string {
  return name.replace(TITRE, '').trim() || role
}

/** The nearest of those present who answers to the name. Dada's companions carry guns too, and are no guards. */
export function who(jeu: Jeu, name: string, max: number = INTERACTION_RADII.voice): MapNpc | 'dada' | null {
  const mots = nameWords(name)
  if (mots.includes('dada') || mots.includes('harlan')) return 'dada'
  const appelleUnGarde = mots.some(mot => GUARD_WORDS.has(mot))
  let trouve: MapNpc | null = null
  let portee = max
  for (const p of jeu.people()) {
    const siens = nameWords(`${p.o.name ?? ''} ${p.o.role ?? ''}`)
    const garde = p.o.tenue === 'garde armé' && !p.o.suit && !p.escorte
    const repond = mots.some(mot => siens.includes(mot)) || (appelleUnGarde && garde)
    const distance = groundDistance(p, jeu.P.dada.root.position)
    if (!repond || distance >= portee) continue
    trouve = p
    portee = distance
  }
  return trouve
}

function nameWords(text: string): string[] {
  return text
    .toLowerCase()
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .split(/[^a-z0-9]+/)
    .filter(mot => mot.length > 1 && !TITLE_WORDS.has(mot))
}
