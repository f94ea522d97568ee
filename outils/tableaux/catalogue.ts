// Every picture by the name of its file, with its size.
import { png } from '../corps/image'
import { ANCIENNE, FIEVREUSE, type Maniere, peindre } from './huile'
import { bapteme, clairDeLune, gibet, incendie, laChute, lac, sousBois } from './paysages'
import {
  dernierAshford,
  edmund,
  famille,
  felee,
  fendu,
  gibier,
  margaret,
  natureMorte,
  pretreCerf,
  regards,
  silas,
} from './portraits'
import { REVES } from './reves'
import { Toile } from './toile'

type Sujet = (t: Toile) => void

/** In the order of the frames' variants. */
const ENCADRES = [
  edmund,
  margaret,
  clairDeLune,
  laChute,
  silas,
  natureMorte,
  famille,
  lac,
  pretreCerf,
  fendu,
  gibier,
  incendie,
  felee,
  sousBois,
  regards,
  gibet,
  bapteme,
  dernierAshford,
]
/**
 * Keyed by place in ENCADRES: 2 is `clairDeLune`, 3 `laChute`, 6 `famille`, 7 `lac`. If the list
 * changes order, these keys must follow.
 */
const EN_LARGEUR: Record<number, [number, number]> = {
  2: [260, 190],
  3: [256, 192],
  6: [260, 190],
  7: [260, 190],
}

function tableau(nom: string, sujet: Sujet, [large, haut]: [number, number], maniere: Maniere) {
  // Nothing is painted until this is called, and each call starts from a new canvas made with the
  // picture's name.
  const image = () => {
    const toile = new Toile(nom, large, haut)
    sujet(toile)
    return png(large, haut, peindre(toile, maniere))
  }
  return { nom, large, haut, image }
}

/**
 * Framed pictures are named '0' to '17' and fall back to an upright 192 × 256; those from REVES
 * take the prefix `chevalet-`.
 */
export const TABLEAUX = [
  ...ENCADRES.map((sujet, n) => tableau(`${n}`, sujet, EN_LARGEUR[n] ?? [192, 256], ANCIENNE)),
  ...REVES.map((sujet, n) => tableau(`chevalet-${n}`, sujet, [168, 228], FIEVREUSE)),
]

/**
 * The closing slash matters: without it, a file name resolved against this URL would replace the
 * last folder.
 */
export const CIMAISE = new URL('../../app/jeu/textures/tableaux/', import.meta.url)
