// Runs a generator that needs a browser, and writes what it makes into the game's data.
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { lancerNavigateur, surveiller } from '../pages.mjs'
import { RACINE, servirPages } from '../serveur.mjs'

/** `module` exports `fichiers()`, a promise of blobs by file name; they go to `app/jeu/<dossier>/`. */
export async function ecrireDepuisLeNavigateur(module, dossier) {
  const [serveur, navigateur] = await Promise.all([servirPages(), lancerNavigateur()])
  try {
    const page = await navigateur.newPage()
    const suivi = surveiller(page)
    await page.route(serveur.adresse, route => route.fulfill({ contentType: 'text/html', body: '' }))
    await page.goto(serveur.adresse)
    const fichiers = await page.evaluate(fabriquer, `/@fs/${join(RACINE, module).replace(/^\//, '')}`)
    if (suivi.erreurs)
      throw new Error(`nothing is written, for the page had errors. The first: ${suivi.premiere}`)
    const sortie = join(RACINE, 'app/jeu', dossier)
    mkdirSync(sortie, { recursive: true })
    for (const [nom, octets] of fichiers) writeFileSync(join(sortie, nom), octets)
    console.log(`${fichiers.length} files in app/jeu/${dossier}`)
  } finally {
    await navigateur.close()
    await serveur.fermer()
  }
}

/** Runs in the page. */
async function fabriquer(adresse) {
  const blobs = Object.entries(await (await import(adresse)).fichiers())
  return Promise.all(blobs.map(async ([nom, blob]) => [nom, new Uint8Array(await blob.arrayBuffer())]))
}
