// Makes one record of two copies, of which either may be the older: the newest counts, and no save is lost.

interface Sauvegarde {
  id?: unknown
  date?: unknown
}

/** `sur` is the text that counts where neither copy tells its time. */
export function reunir(cle: string, sur: string, autre: string | undefined): string {
  if (autre === undefined || autre === sur) return sur
  if (cle === 'vantorel.partie') return plusRecent(lire(autre)?.maj, lire(sur)?.maj) ? autre : sur
  if (cle === 'vantorel.sauvegardes') return reunirListes(sur, autre)
  return sur
}

function reunirListes(sur: string, autre: string): string {
  const [liste, plus] = [lire(sur), lire(autre)]
  if (!Array.isArray(plus)) return sur
  if (!Array.isArray(liste)) return autre
  const toutes: Sauvegarde[] = [...liste]
  for (const sauvegarde of plus as Sauvegarde[]) {
    const place = toutes.findIndex(connue => connue?.id === sauvegarde?.id)
    if (place < 0) toutes.push(sauvegarde)
    else if (plusRecent(sauvegarde?.date, toutes[place]?.date)) toutes[place] = sauvegarde
  }
  return JSON.stringify(toutes)
}

/** ISO times; one that is missing is the oldest. */
const plusRecent = (a: unknown, b: unknown) => String(a ?? '') > String(b ?? '')

function lire(texte: string) {
  try {
    return JSON.parse(texte)
  } catch {
    return null
  }
}
