// Where the built game is played: the host's own server, a browser, and pages that have the pilot in them.
import type { AddressInfo } from 'node:net'
import { fileURLToPath } from 'node:url'
import type { Browser, Page } from 'playwright-core'
import { build } from 'vite'
import { serveur } from '../../app/serveur/http'
import { PATIENCE } from '../navigateur.mjs'
import { lancerNavigateur, surveiller } from '../pages.mjs'
import type { Reglages } from './types'

/** Milliseconds that a page may take over anything. */
export const DELAI = PATIENCE
/** How often in that time a page is asked for a sign of life. */
const POULS = 20
const TAILLE = { width: 640, height: 360 }
const AVEUGLE: Reglages = {
  carteGraphique: 'rien',
  chauffe: false,
  invincible: false,
  hasard: '',
  mains: 'clavier',
}

export interface Poste {
  page: Page
  /** What went wrong in the page so far: how much, and the first text. */
  suivi: { erreurs: number; premiere: string }
  fermer(): Promise<void>
}

export class Salle {
  private constructor(
    private readonly http: ReturnType<typeof serveur>,
    private readonly navigateur: Browser,
    private readonly pilote: string,
  ) {}

  /** `jeu`: the built game's folder. */
  static async ouvrir(jeu: string): Promise<Salle> {
    const pilote = await assemblerPilote()
    const http = serveur(jeu)
    await new Promise<void>((pret, echec) => http.on('error', echec).listen(0, '127.0.0.1', pret))
    return new Salle(http, await lancerNavigateur(['--mute-audio']), pilote)
  }

  /** A player's window, with storage of its own. */
  async poste(nom: string, reglages: Partial<Reglages> = {}, viewport = TAILLE): Promise<Poste> {
    const baseURL = `http://127.0.0.1:${(this.http.address() as AddressInfo).port}/`
    const contexte = await this.navigateur.newContext({
      viewport,
      baseURL,
      hasTouch: reglages.mains === 'tactile',
    })
    contexte.setDefaultTimeout(DELAI)
    await contexte.addInitScript(
      `globalThis.__reglages = ${JSON.stringify({ ...AVEUGLE, ...reglages })};${this.pilote}`,
    )
    const page = await contexte.newPage()
    veiller(page, nom)
    // Where nothing is drawn, the painter of textures sees that its trial fails, and paints on the processor.
    const attendu = reglages.carteGraphique === 'tout' ? undefined : /^peintre GPU : repli/
    return { page, suivi: surveiller(page, { nom: `${nom}  `, attendu }), fermer: () => contexte.close() }
  }

  async fermer(): Promise<void> {
    await this.navigateur.close()
    this.http.closeAllConnections()
    this.http.close()
  }
}

/** Closes a page that answers nothing any more: whoever waits for it then hears of that. */
function veiller(page: Page, nom: string): void {
  let muette = 0
  const pouls = setInterval(() => {
    const vivre = () => {
      muette = 0
    }
    page.evaluate('0').then(vivre, vivre)
    if (++muette <= POULS) return
    console.log(`${nom}  the page hangs`)
    void page.context().close()
  }, DELAI / POULS)
  page.on('close', () => clearInterval(pouls))
}

async function assemblerPilote(): Promise<string> {
  const entry = fileURLToPath(new URL('./page/index.ts', import.meta.url))
  const sortie = await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    build: { write: false, minify: false, lib: { entry, name: 'pilote', formats: ['iife'] } },
  })
  const [lot] = [sortie].flat()
  if (!('output' in lot)) throw new Error('the pilot was not built')
  return lot.output[0].code
}
