// The words of the three endings, of the credits and of the report that closes the game.
import { markForTranslation } from '../etat/langue'
import type { EndingId } from '../types'

/**
 * The sentences are kept as marked source text. Nothing in this module calls `translate` on them.
 */
export interface Ending {
  /** The same in every language. */
  titre: string
  /** Null: the page of the one who was saved. */
  pages: readonly (string | null)[]
  /**
   * Only ending C has these, so a reader must cope with their absence.
   */
  cratere?: readonly string[]
}

/**
 * Shared by A and B, which open on the same sentence. C has a first page of its own, because Dada
 * is alone there.
 */
const AUBE = markForTranslation(
  "L'aube se lève sur Elk Hollow Road. Au nord, une colonne de fumée monte là où était Zidozaz Uvere.",
)

/**
 * The `Record` over `EndingId` makes the type checker ask for an entry here as soon as an id is
 * added. A null among the pages is a slot that `pagesDeLAube` fills, so the raw pages shouldn't be
 * shown without passing through it.
 */
export const ENDINGS: Readonly<Record<EndingId, Ending>> = {
  A: {
    titre: 'Dawn',
    pages: [
      AUBE,
      markForTranslation(
        'Une ambulance de Presque Isle, gyrophares muets. Reyes est sur la civière, pâle, vivante. Elle lève deux doigts vers Dada.',
      ),
      markForTranslation('Jo ramasse sa casquette dans la boue, la secoue contre sa cuisse et la remet.'),
      markForTranslation("Jo : On rentre, shérif. Cette fois, c'est toi qui conduis."),
      markForTranslation(
        "Kevin, sous une couverture, regarde ses mains. Les veines noires pâlissent à vue d'œil.",
      ),
    ],
  },
  B: {
    titre: 'Lone Star',
    pages: [
      AUBE,
      markForTranslation(
        "Une ambulance de Presque Isle. Reyes sur une civière. Une civière de moins que ce qu'il aurait fallu.",
      ),
      null,
      markForTranslation(
        "Dada décroche l'étoile épinglée sur sa veste. Il la regarde longtemps, sans rien dire.",
      ),
    ],
  },
  C: {
    titre: 'Wormwood',
    pages: [
      markForTranslation("L'aube se lève sur Elk Hollow Road. Dada est seul sur la route."),
      markForTranslation("Derrière lui, Zidozaz Uvere brûle. Personne n'est sorti avec lui."),
    ],
    cratere: [
      markForTranslation('Cut 9. Le cratère, sous la pluie. Le camp est vide.'),
      markForTranslation("Dans l'enceinte de verre, la masse noire ne bouge plus."),
    ],
  },
}

/**
 * Candidates for the null slot of ending B, where one person was saved. That is why Kevin's text
 * differs from his page in A: here he asks after Jo and gets no answer.
 */
const SAVED_PAGES = {
  jo: markForTranslation(
    "Jo est assise sur le marchepied de l'ambulance, sa casquette entre les mains. Elle ne la remet pas.",
  ),
  kevin: markForTranslation(
    "Kevin, sous une couverture, regarde ses mains. Les veines noires pâlissent à vue d'œil. Il demande où est Jo. Personne ne répond.",
  ),
}

/**
 * Two or more saved give A, one gives B, none gives C. Entries are counted without comparing
 * names, so the list must hold each person once.
 */
export const endingFor = ({ length }: readonly string[]): EndingId => (length >= 2 ? 'A' : length ? 'B' : 'C')
/**
 * The word boundary keeps longer names out: "Deputy Jo Pierce" and "jo" match, "John" doesn't. The
 * surname is enough by itself, and case doesn't matter.
 */
export const joEstSauvee = (sauves: readonly string[]) => sauves.some(nom => /jo\b|pierce/i.test(nom))
/**
 * Looser than the test for Jo: the name may stand anywhere in the entry, as in "Kevin Dawson".
 */
export const kevinEstSauve = (sauves: readonly string[]) => sauves.some(nom => /kevin/i.test(nom))

/**
 * Jo is asked about first, and Kevin's text serves for everyone else, so a list naming neither
 * still gets a page. With ["Kevin Dawson"], `endingFor` gives B and its third page becomes
 * Kevin's. A and C have no null, so their pages come out as they are, in a new array.
 */
export function pagesDeLAube(id: EndingId, sauves: readonly string[]): string[] {
  return ENDINGS[id].pages.map(page => page ?? (joEstSauvee(sauves) ? SAVED_PAGES.jo : SAVED_PAGES.kevin))
}

/**
 * A row with neither `role` nor `sorte` is a plain line, and one whose `texte` is empty is a gap.
 */
export interface CreditRow {
  texte: string
  role?: string
  /** The title line, or the final one. */
  sorte?: 't' | 'f'
}

/**
 * This one object stands four times in the credits. A change made to it would show in all four
 * gaps, and it can't serve as a unique key for a row.
 */
const BLANC: CreditRow = { texte: '' }

/**
 * The order of the array is the order of the roll. Names, and the few roles without a marker,
 * aren't put forward for translation.
 */
export const CREDITS: readonly CreditRow[] = [
  { texte: 'VANTOREL', sorte: 't' },
  { texte: markForTranslation('LE MORVAIN') },
  BLANC,
  { texte: 'Dada Harlan', role: markForTranslation('le shérif de Vodez Ivaduv') },
  { texte: 'Deputy Jo Pierce', role: markForTranslation('son adjointe') },
  { texte: 'Special Agent Dana Reyes', role: markForTranslation('FBI, bureau de Boston') },
  { texte: 'Vozi Brenner', role: markForTranslation('le garde-chasse') },
  { texte: 'Dr. Helen Marsh', role: 'USAMRIID, Fort Detrick' },
  { texte: 'Master Sgt. Brody', role: markForTranslation("intendance de l'armée") },
  { texte: 'Dr. Paul Lindqvist', role: markForTranslation('géologue') },
  { texte: 'Kevin Dawson', role: markForTranslation('16 ans') },
  { texte: 'Rita Hayes', role: markForTranslation('la répartitrice, à la radio') },
  BLANC,
  { texte: 'Silas Crane', role: "the Star's Chosen" },
  { texte: 'Eli Brenner', role: markForTranslation('baptisé') },
  { texte: 'Amos Pike', role: markForTranslation('le diacre') },
  BLANC,
  { texte: 'Church of the Morning Star', role: 'Elk Hollow, 1971 —' },
  BLANC,
  { texte: markForTranslation("Merci d'avoir joué."), sorte: 'f' },
]

/** The first two are its heading. */
export const REPORT_LINES: readonly string[] = [
  markForTranslation('RAPPORT — Dre Helen Marsh, USAMRIID'),
  markForTranslation('Site : Cut 9, comté de Vodez Ivaduv, Maine.'),
  markForTranslation(
    "La masse principale (désignation WORMWOOD) a cessé toute activité à 6 h 12, à la seconde où le fragment d'Elk Hollow a été détruit.",
  ),
  markForTranslation('Tous les sujets altérés sont morts au même instant.'),
  markForTranslation('Le satellite a suivi trois fragments.'),
  markForTranslation("Nous n'en avons retrouvé que deux."),
]
