// Which part of the game folder belongs to whom. Plain JavaScript: the bundler's settings read it too.
import path from 'node:path'

/** The folders that the authoring tools write into. */
export const DOSSIERS_VIVANTS = ['worlds', 'monde', 'players', 'personnages']

/** Trash, official versions, journal, requests, review notes, and whatever is hidden. */
const AUX_AUTEURS =
  /^worlds\/(corbeille|officiel|journal\.json|demandes\.json|[^/]+\.notes\.json)$|(^|\/)\.[^/]+$/

/** The maps on which tests and benchmarks try the engine: `ext-essai`, `int-essai-poste`. */
export const CARTE_D_ESSAI = /^worlds\/(ext|int)-essai(-[^/]+)?\.json$/

/**
 * Whether a file or folder stays with the authors, out of a player's copy.
 * @param {string} racine the game folder
 * @param {string} fichier what lies in it; on Windows some callers put `\\?\` before it
 * @param {Pick<typeof path, 'relative' | 'sep' | 'toNamespacedPath'>} systeme whose paths these are
 */
export function estAuxAuteurs(racine, fichier, { relative, sep, toNamespacedPath } = path) {
  const chemin = relative(toNamespacedPath(racine), toNamespacedPath(fichier)).split(sep).join('/')
  return AUX_AUTEURS.test(chemin) || CARTE_D_ESSAI.test(chemin)
}
