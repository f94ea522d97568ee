// How a story text is written: pages between bars, and a speaker's name before " : ".

const ORATEUR = /^([^:«»|]{2,40}) : (.*)$/s

export function pagesDe(text: string | string[]): string[] {
  return (Array.isArray(text) ? text : text.split('|')).map(page => page.trim()).filter(Boolean)
}

/** `qui` is null when the page names nobody. */
export function replique(page: string): { qui: string | null; texte: string } {
  const lu = ORATEUR.exec(page)
  return lu ? { qui: lu[1], texte: lu[2] } : { qui: null, texte: page }
}

/** Cuts a text into pages that fit the element, each behind `prefix`; a bar forces a new one. */
export function paginate(element: HTMLElement, prefix: string, text: string): string[] {
  const tient = (mots: string[]) => {
    element.textContent = prefix + mots.join('')
    return element.scrollHeight <= element.clientHeight + 1
  }
  const pages: string[] = []
  for (const partie of pagesDe(text)) {
    const mots: string[] = partie.match(/\S+\s*/g) ?? []
    while (mots.length) {
      const page = mots.splice(0, tient(mots) ? mots.length : motsQuiTiennent(mots, tient))
      pages.push((prefix + page.join('')).trimEnd())
    }
  }
  return pages.length ? pages : [prefix.trim()]
}

/** At least one, and never all. */
function motsQuiTiennent(mots: string[], tient: (mots: string[]) => boolean): number {
  let [bas, haut] = [1, mots.length - 1]
  while (bas < haut) {
    const milieu = Math.ceil((bas + haut) / 2)
    if (tient(mots.slice(0, milieu))) bas = milieu
    else haut = milieu - 1
  }
  return bas
}
