// Runs the benchmarks of the rooms, in Node and in the browser as each file asks, one after the other.
// What a benchmark is stands in `src/shared/banc.ts`.
import { readdirSync } from 'node:fs'
import { executer } from './lancer.mjs'
import { attendrePret, lancerNavigateur, surveiller } from './pages.mjs'
import { RACINE, servirPages } from './serveur.mjs'

/** In a page of the browser: exact clock and heap, the collector at hand. */
async function surPage(fichier) {
  const [serveur, navigateur] = await Promise.all([
    servirPages(),
    lancerNavigateur(['--enable-precise-memory-info', '--js-flags=--expose-gc']),
  ])
  try {
    const page = await navigateur.newPage()
    const suivi = surveiller(page)
    await page.goto(`${serveur.adresse}banc.html`)
    await attendrePret(page, suivi)
    const mesures = await page.evaluate(f => window.__mesurer(f), fichier.replace(/^src/, '.'))
    if (suivi.erreurs) throw new Error('the page had errors')
    return mesures
  } finally {
    await navigateur.close()
    await serveur.fermer()
  }
}

const enNode = fichier => executer(`${RACINE}${fichier}`, module => module.default.mesurer())

function imprimer({ nom, valeur, unite = '', min, max }) {
  const trop = !(valeur <= (max ?? Infinity) && valeur >= (min ?? -Infinity))
  const bornes = [min !== undefined && `at least ${min}`, max !== undefined && `at most ${max}`]
  const limite = bornes.filter(Boolean).join(', ')
  const texte = Math.abs(valeur) >= 1000 ? valeur.toFixed(0) : valeur.toPrecision(3)
  console.log(
    `  ${texte.padStart(9)} ${unite.padEnd(3)} ${nom}${limite && `  (${limite})`}${trop ? '  FAILED' : ''}`,
  )
  return trop
}

export async function bench([mot = '']) {
  const fichiers = ['src', 'outils']
    .flatMap(lieu => readdirSync(`${RACINE}${lieu}`, { recursive: true }).map(f => `${lieu}/${f}`))
    .map(f => f.replaceAll('\\', '/'))
    .filter(f => f.endsWith('.bench.ts') && f.includes(mot))
    .sort()
  if (fichiers.length === 0) console.log(`no benchmark holds "${mot}" in its path`)
  let echecs = 0
  for (const fichier of fichiers) {
    // What can't even be read in Node is meant for a page.
    const lire = executer(`${RACINE}${fichier}`, module => [module.default.ou].flat())
    for (const lieu of await lire.catch(() => ['page'])) {
      console.log(`${fichier} (${lieu === 'page' ? 'browser' : 'Node'})`)
      try {
        for (const mesure of await (lieu === 'page' ? surPage : enNode)(fichier))
          if (imprimer(mesure)) echecs++
      } catch (e) {
        echecs++
        console.log(`  FAILED: ${e.stack ?? e}`)
      }
    }
  }
  return echecs ? 1 : 0
}
