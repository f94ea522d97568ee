// Finds every French text that a player can be shown: in the game's code, in the engine's notes, on the game's
// page, and in the maps.
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { parseSync, Visitor } from 'vite'
import { carte } from '../../app/serveur/http'
import { sansTitre } from '../../src/jeu/recit/gens-noms'
import { itemText } from '../../src/jeu/recit/texte-objet'
import type { MapItem } from '../../src/world/types'

/** French text → the first file that has it, and whether it is said in a dialogue or a subtitle. */
export type Textes = Map<string, { fichier: string; parle: boolean }>

/** The calls whose first argument is shown, by folder. The engine's notes are translated by their element. */
const APPELS: readonly [dossier: string, noms: string[]][] = [
  ['src/jeu', ['translate', 'markForTranslation']],
  ['src/engine', ['showNote', 'note']],
]
/** Notes of the target range, which the game never shows. */
const HORS_JEU = /\.test\.ts$|(^|[\\/])dev[\\/]|range\.ts$/
/** What the engine puts into the page's translating elements by other ways than a call. */
export const DU_MOTEUR: Readonly<Record<string, string[]>> = {
  'src/engine/hud/condition.ts': ['Bien', 'Attention', 'Danger', 'Mort'],
  'src/engine/player/life.ts': ['Mordu, agrippé !', 'Agrippé !', 'Mordu !', 'Griffé !'],
}
/** In code, a colon mostly follows a label; only in the endings does somebody speak before one. */
const REPLIQUE_DE_FIN = /^(Jo|Dada|Kevin|Reyes) : /
const PAGE = 'src/jeu.html'
const CARTES = 'app/jeu/worlds'

const NOMMES: ReadonlySet<string> = new Set(['trigger', 'door', 'building', 'zone', 'item', 'monster'])
const DITS = ['texte', 'redit', 'avec', 'salut', 'texteVariante'] as const

/** As much of the syntax tree as is read here. */
interface Noeud {
  type: string
  name?: string
  value?: unknown
  property?: Noeud
  consequent?: Noeud
  alternate?: Noeud
  left?: Noeud
  right?: Noeud
  expressions?: unknown[]
  quasis?: { value: { cooked: string | null } }[]
}

/** `composes`: calls of the game's whose text is put together, so that no table can have it. */
export function textesDuCode(source: string, noms: string[]): { textes: string[]; composes: number } {
  const lu = { textes: [] as string[], composes: 0 }
  const lire = (noeud?: Noeud): void => {
    if (!noeud) return
    if (noeud.type === 'Literal' && typeof noeud.value === 'string') lu.textes.push(noeud.value)
    else if (noeud.type === 'TemplateLiteral' && !noeud.expressions!.length)
      lu.textes.push(noeud.quasis![0].value.cooked!)
    else if (noeud.type === 'TemplateLiteral' || noeud.type === 'BinaryExpression') lu.composes++
    else if (noeud.type === 'ConditionalExpression') [noeud.consequent, noeud.alternate].forEach(lire)
    else if (noeud.type === 'LogicalExpression') [noeud.left, noeud.right].forEach(lire)
  }
  new Visitor({
    CallExpression(appel) {
      const { name, property } = appel.callee as Noeud
      // A canvas translates too.
      if (property?.name === 'translate') return
      if (noms.includes(name ?? property?.name ?? '')) lire(appel.arguments[0] as Noeud)
    },
  }).visit(parseSync('source.ts', source).program)
  return lu
}

export function textesDeLaPage(html: string): string[] {
  return [...html.matchAll(/<\w+[^>]*\sdata-t[\s>][^<]*/g)].map(([balise]) =>
    balise.slice(balise.indexOf('>') + 1).trim(),
  )
}

export function textesDeLaCarte(map: { name?: string; items?: MapItem[] }): {
  montres: string[]
  dits: string[]
} {
  const montres = [map.name]
  const dits: (string | undefined)[] = []
  for (const item of map.items ?? []) {
    if (NOMMES.has(item.type)) montres.push(item.name)
    if (item.type === 'npc' && item.behavior === 'parle') montres.push(sansTitre(item))
    if (item.type === 'item') montres.push(itemText(item))
    else dits.push(...DITS.map(champ => item[champ]))
  }
  const ecrits = (textes: unknown[]) => textes.filter(texte => typeof texte === 'string')
  return { montres: ecrits(montres), dits: ecrits(dits) }
}

/** `composes` are the files that have such calls. */
export function rassembler(): { textes: Textes; composes: string[] } {
  const textes: Textes = new Map()
  const composes: string[] = []
  const noter = (fichier: string, trouves: string[], parle = false) => {
    for (const texte of trouves) if (texte && !textes.has(texte)) textes.set(texte, { fichier, parle })
  }
  for (const [dossier, noms] of APPELS) {
    for (const nom of readdirSync(dossier, { recursive: true, encoding: 'utf8' }).sort()) {
      if (!nom.endsWith('.ts') || HORS_JEU.test(nom)) continue
      const fichier = join(dossier, nom)
      const lu = textesDuCode(readFileSync(fichier, 'utf8'), noms)
      for (const texte of lu.textes) noter(fichier, [texte], REPLIQUE_DE_FIN.test(texte))
      if (lu.composes && noms.includes('translate')) composes.push(fichier)
    }
  }
  for (const [fichier, trouves] of Object.entries(DU_MOTEUR)) noter(fichier, trouves)
  noter(PAGE, textesDeLaPage(readFileSync(PAGE, 'utf8')))
  for (const nom of readdirSync(CARTES).sort()) {
    const id = /^((?:ext|int)-[\w-]+)\.json$/.exec(nom)?.[1]
    if (!id) continue
    const { montres, dits } = textesDeLaCarte(carte(CARTES, id) as { items: MapItem[] })
    noter(nom, dits, true)
    noter(nom, montres)
  }
  return { textes, composes }
}
