// The text layout of the project's JSON files: readable by people, and calm in a comparison of versions.

/** Two spaces of indent, but lists of numbers and flat lists of lists (a relief, an outline) on one line. */
export function formatMapJson(valeur: unknown): string {
  return ecrit(valeur, '')
}

function ecrit(valeur: unknown, marge: string): string {
  if (typeof valeur !== 'object' || valeur === null) return JSON.stringify(valeur) ?? 'null'
  const dedans = `${marge}  `
  if (Array.isArray(valeur)) {
    if (tientSurUneLigne(valeur)) return JSON.stringify(valeur)
    return `[\n${valeur.map(v => dedans + ecrit(v, dedans)).join(',\n')}\n${marge}]`
  }
  const champs = Object.entries(valeur).filter(([, v]) => v !== undefined)
  if (champs.length === 0) return '{}'
  return `{\n${champs.map(([k, v]) => `${dedans}${JSON.stringify(k)}: ${ecrit(v, dedans)}`).join(',\n')}\n${marge}}`
}

const tientSurUneLigne = (liste: unknown[]): boolean =>
  liste.every(v => typeof v === 'number') || liste.every(v => Array.isArray(v) && !v.some(Array.isArray))
