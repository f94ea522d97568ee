// How long one waits behind a door: from the moment in which Dada passes it to the next map's first frame, on a return
// visit. Two builds take turns, each with its own server and browser: the game as it is, and as it was before doors were
// made faster. Nothing is traced once the map stands, so that it is the processor's time and not the software renderer's;
// the black is measured with it.
import { mkdtempSync, rmSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type CDPSession, chromium, type Page } from 'playwright-core'
import { trouverNavigateur } from '../app/fenetre/navigateur.mjs'
import { serveur } from '../app/serveur/http'
import type { Banc, Mesure } from '../src/shared/banc'
import { construireAncien } from './ancien.mjs'
import { construire } from './construire.mjs'
import { ARGUMENTS_NAVIGATEUR } from './navigateur.mjs'
import { surveiller } from './pages.mjs'

const AVANT = 'b10b20a946e05cf54ef30f80c7e7918937a4f405'
/** `max`: of the time that it took before. */
const CARTES = [
  { carte: 'int-ashford-manor', chapitre: 4, max: 0.65 },
  { carte: 'ext-elk-hollow', chapitre: 3, max: 0.7 },
]
/** Of each build on each map, after one that fills its caches. */
const VISITES = 3
/** Seconds of black without a sign of life, and the brightest channel that still counts as black. */
const NOIR = { max: 1, niveau: 20 }
const DELAI = 600_000

interface Poste {
  page: Page
  cdp: CDPSession
  fermer(): Promise<void>
}

const INSTALLER = () => {
  const gl = WebGL2RenderingContext.prototype
  const muets = ['clear', 'blitFramebuffer', 'drawArrays', 'drawElements', 'drawArraysInstanced'] as const
  for (const nom of [...muets, 'drawElementsInstanced'] as const) {
    const tracer = gl[nom] as (...args: unknown[]) => void
    Object.assign(gl, {
      [nom](...args: unknown[]) {
        if (!globalThis.__player?.world) tracer.apply(this, args)
      },
    })
  }
}

/** A player's browser, which keeps what it is allowed to keep from one visit to the next. */
async function ouvrir(jeu: string, servir: typeof serveur): Promise<Poste> {
  const http = servir(jeu)
  await new Promise<void>(pret => http.listen(0, '127.0.0.1', pret))
  const baseURL = `http://127.0.0.1:${(http.address() as AddressInfo).port}/`
  const profil = mkdtempSync(join(tmpdir(), 'vantorel-'))
  const contexte = await chromium.launchPersistentContext(profil, {
    executablePath: trouverNavigateur(),
    args: [...ARGUMENTS_NAVIGATEUR, '--mute-audio'],
    baseURL,
    viewport: { width: 480, height: 270 },
  })
  contexte.setDefaultTimeout(DELAI)
  await contexte.addInitScript(INSTALLER)
  const page = await contexte.newPage()
  surveiller(page, { attendu: /AudioContext/ })
  const fermer = async () => {
    await contexte.close()
    http.closeAllConnections()
    http.close()
    rmSync(profil, { recursive: true, force: true, maxRetries: 5 })
  }
  return { page, cdp: await contexte.newCDPSession(page), fermer }
}

/** In the page: through a door of this map that leads to the same one. Answers when. */
const passer = (carte: string) => {
  const jeu = globalThis.__jeu!
  jeu.passage = {
    sorte: 'manoir',
    couleur: '#2a1a12',
    largeur: 2.6,
    mur: 'pierre',
    murC: '#8a8478',
    dedans: false,
    allumee: false,
    nom: '',
    vers: null,
  }
  const debut = performance.timeOrigin + performance.now()
  if (!jeu.aller(carte, null)) throw new Error(`nobody gets to ${carte}`)
  return debut
}

/** Seconds to the first frame, and the longest black on the way there. The first visit comes from outside. */
async function visiter(
  { page, cdp }: Poste,
  { carte, chapitre }: (typeof CARTES)[number],
  premiere: boolean,
) {
  const images: { t: number; data: string }[] = []
  const noter = ({
    data,
    metadata,
    sessionId,
  }: {
    data: string
    metadata: { timestamp?: number }
    sessionId: number
  }) => {
    images.push({ t: metadata.timestamp ?? 0, data })
    cdp.send('Page.screencastFrameAck', { sessionId }).catch(() => {})
  }
  cdp.on('Page.screencastFrame', noter)
  await cdp.send('Page.startScreencast', { format: 'png', maxWidth: 120, maxHeight: 68 })
  let debut = 0
  if (premiere) await page.goto(`jeu.html?chapitre=${chapitre}&carte=${carte}`, { waitUntil: 'commit' })
  else debut = await page.evaluate(passer, carte)
  await page.waitForFunction(
    debut => performance.timeOrigin > debut && globalThis.__chargement?.pret,
    debut,
    { polling: 100 },
  )
  await cdp.send('Page.stopScreencast')
  cdp.off('Page.screencastFrame', noter)
  const fin = await page.evaluate(() => performance.timeOrigin + __chargement!.pret!)
  const claires = await page.evaluate(eclairees, [images.map(({ data }) => data), NOIR.niveau] as const)
  const signes = images.flatMap(({ t }, i) => (claires[i] ? [1000 * t] : []))
  const bornes = [debut, ...signes.filter(t => t > debut && t < fin), fin]
  // Whoever leaves has seen the map before.
  await page.waitForFunction(() => 'pret' in document.documentElement.dataset)
  return {
    pret: (fin - debut) / 1000,
    noir: Math.max(...bornes.slice(1).map((t, i) => t - bornes[i])) / 1000,
  }
}

/** In the page: which of these pictures show anything. */
const eclairees = ([images, niveau]: readonly [string[], number]) =>
  Promise.all(
    images.map(async data => {
      const image = new Image()
      image.src = `data:image/png;base64,${data}`
      await image.decode()
      const ctx = new OffscreenCanvas(image.width, image.height).getContext('2d')!
      ctx.drawImage(image, 0, 0)
      const { data: octets } = ctx.getImageData(0, 0, image.width, image.height)
      return octets.some((octet, i) => i % 4 < 3 && octet > niveau)
    }),
  )

const milieu = (nombres: number[]) => nombres.sort((a, b) => a - b)[nombres.length >> 1]

export default {
  ou: 'node',
  async mesurer() {
    const ancien = construireAncien(AVANT)
    if (!ancien)
      console.log(`  the history doesn't reach back to ${AVANT.slice(0, 7)}: nothing to compare with`)
    const postes = [await ouvrir(`${await construire()}/jeu`, serveur)]
    if (ancien) {
      const sien = await import(/* @vite-ignore */ `${ancien}/app/serveur/http.ts`)
      postes.push(await ouvrir(`${ancien}/dist/jeu`, sien.serveur))
    }
    const mesures: Mesure[] = []
    try {
      for (const entree of CARTES) {
        const temps: number[][] = postes.map(() => [])
        let noir = 0
        for (let n = 0; n <= VISITES; n++) {
          for (const [i, poste] of postes.entries()) {
            const visite = await visiter(poste, entree, n === 0)
            if (n > 0) temps[i].push(visite.pret)
            if (n > 0 && i === 0) noir = Math.max(noir, visite.noir)
          }
        }
        const [neuf, vieux] = temps.map(milieu)
        const { carte, max } = entree
        mesures.push({ nom: `${carte}: door to first frame`, valeur: neuf, unite: 's' })
        if (vieux)
          mesures.push({
            nom: `${carte}: the same / before (${vieux.toFixed(1)} s)`,
            valeur: neuf / vieux,
            max,
          })
        mesures.push({ nom: `${carte}: longest black`, valeur: noir, unite: 's', max: NOIR.max })
      }
    } finally {
      for (const { fermer } of postes) await fermer()
    }
    return mesures
  },
} satisfies Banc
