// Takes a picture of a page once the page says that it is ready (see pages.mjs).
// For several angles or moments it may offer `window.__photo({ angle?, temps? })`, which shows that view
// (degrees, seconds). Without it, moments are waited for on the clock.
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import { attendrePret, lancerNavigateur, surveiller } from './pages.mjs'
import { servirPages } from './serveur.mjs'

export const AIDE_PHOTO = `npm run photo -- '<page and query>' out.png [options]
  --taille=960x540        size of the page (default: 1280x720)
  --angles=0,90,180,270   one picture for each angle, on one sheet
  --temps=0,0.5,1         one picture for each second, as a strip
  --colonnes=4            pictures in a row of the sheet
  --attendre='<script>'   ready when this is true, in place of data-pret
  --puis='<script>'       run in the page once it is ready, awaited
  --delai=60              seconds to wait for the page
  --element='<selector>'  only this element (default: what data-pret names)
  --bavard                print everything that the page prints
Prints what the page warns about; ends with 1 when the page had errors.`

/**
 * Turns "0,90" into [0, 90]; an empty piece counts as 0, and a word becomes NaN.
 */
const nombres = texte => texte.split(',').map(Number)

/**
 * Options and plain arguments may be mixed in any order: the first plain one is the page, the
 * second the output, and later ones are ignored.
 */
function lireOptions(args) {
  const [options, reste] = [{}, []]
  for (const a of args) {
    // Only the first "=" splits name from value, so a script may hold more of them, and line
    // breaks too. A bare `--bavard` is stored as '', which is falsy; flags are therefore tested
    // with `in`.
    const m = /^--([a-z]+)(?:=([\s\S]*))?$/.exec(a)
    if (m) options[m[1]] = m[2] ?? ''
    else reste.push(a)
  }
  return { options, page: reste[0], sortie: reste[1] ?? 'photo.png' }
}

/** Lays pictures out on one sheet, in the browser that took them. */
async function planche(contexte, images, colonnes, largeur, hauteur, titres) {
  const page = await contexte.newPage()
  // Each figure has a margin of 1 px on every side, hence the 2. Six pictures of 320 × 180 in 4
  // columns need 1288 × 364. The width makes the row wrap after `colonnes` pictures, and the
  // screenshot takes in no more than this viewport.
  await page.setViewportSize({
    width: colonnes * (largeur + 2),
    height: Math.ceil(images.length / colonnes) * (hauteur + 2),
  })
  const cases = images.map(
    (png, i) =>
      `<figure><img src="data:image/png;base64,${png.toString('base64')}"><b>${titres[i]}</b></figure>`,
  )
  await page.setContent(`<style>body{margin:0;background:#777;display:flex;flex-wrap:wrap}
    figure{margin:1px;position:relative;width:${largeur}px;height:${hauteur}px}img{display:block}
    b{position:absolute;left:4px;top:2px;font:11px monospace;color:#fff;text-shadow:0 0 2px #000}</style>${cases.join('')}`)
  const png = await page.screenshot()
  await page.close()
  return png
}

/**
 * Answers the exit code: 0 when all went well, 1 after errors, 2 when no page was named.
 */
export async function photo(args) {
  const { options, page: chemin, sortie } = lireOptions(args)
  if (!chemin || 'aide' in options) {
    console.log(AIDE_PHOTO)
    return chemin ? 0 : 2
  }
  const [largeur, hauteur] = (options.taille || '1280x720').split('x').map(Number)
  const delai = Number(options.delai || 60) * 1000
  const [serveur, navigateur] = await Promise.all([servirPages(), lancerNavigateur()])
  // Stands in until the page is watched, so that a failure before then can still be counted below.
  let suivi = { erreurs: 0 }
  try {
    const contexte = await navigateur.newContext({ viewport: { width: largeur, height: hauteur } })
    const page = await contexte.newPage()
    suivi = surveiller(page, { bavard: 'bavard' in options })
    await page.goto(serveur.adresse + chemin.replace(/^\.?\//, ''), { timeout: delai })
    await attendrePret(page, suivi, { delai, quand: options.attendre })
    // The async wrapper lets the script use `await`; the picture waits for its end.
    if (options.puis) await page.evaluate(`(async () => { ${options.puis} })()`)

    const element = options.element || (await page.evaluate('document.documentElement.dataset.pret'))
    const prendre = () => (element ? page.locator(element).first().screenshot() : page.screenshot())
    // Angles are the outer loop: angles 0,90 with times 0,1 give 0/0, 0/1, 90/0, 90/1. With as
    // many columns as times, each angle fills one row.
    const vues = options.angles
      ? nombres(options.angles).flatMap(angle =>
          options.temps ? nombres(options.temps).map(temps => ({ angle, temps })) : [{ angle }],
        )
      : options.temps
        ? nombres(options.temps).map(temps => ({ temps }))
        : []
    let png
    if (vues.length === 0) png = await prendre()
    else {
      const images = []
      const depart = Date.now()
      const guide = await page.evaluate('typeof window.__photo === "function"')
      if (options.angles && !guide) throw new Error('this page shows no angles (window.__photo is missing)')
      for (const vue of vues) {
        // Waits are measured from `depart`, so the time that screenshots take doesn't add up: if
        // the first ends at 0.3 s, the moment 0.5 is 0.2 s away. A moment already past is taken at
        // once.
        if (guide) await page.evaluate(v => window.__photo(v), vue)
        else await page.waitForTimeout(Math.max(0, depart + vue.temps * 1000 - Date.now()))
        images.push(await prendre())
      }
      // A PNG holds its width at byte 16 and its height at byte 20. The first picture sets the
      // cell size for all, since an element may be smaller than the page.
      const taille = { l: images[0].readUInt32BE(16), h: images[0].readUInt32BE(20) }
      const titres = vues.map(v =>
        [v.angle !== undefined && `${v.angle}°`, v.temps !== undefined && `${v.temps} s`]
          .filter(Boolean)
          .join(' '),
      )
      const colonnes =
        Number(options.colonnes) ||
        (options.angles && options.temps ? nombres(options.temps).length : Math.min(4, vues.length))
      png = await planche(contexte, images, colonnes, taille.l, taille.h, titres)
    }
    mkdirSync(dirname(resolve(sortie)), { recursive: true })
    writeFileSync(sortie, png)
    console.log(
      `${sortie}  ${png.readUInt32BE(16)} × ${png.readUInt32BE(20)}${suivi.erreurs ? `  (${suivi.erreurs} errors)` : ''}`,
    )
  } catch (e) {
    // Counts the failure with the page's own errors, which makes the exit code 1.
    suivi.erreurs++
    console.error(`photo: ${e.message}`)
  } finally {
    await navigateur.close()
    await serveur.fermer()
  }
  return suivi.erreurs ? 1 : 0
}
