// The map editor in a real browser, on a copy of the project: for tests, which must never write into the game.
import { cp, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, chromium, type Page } from 'playwright-core'
import { trouverNavigateur } from '../../../../app/fenetre/navigateur.mjs'
import { ARGUMENTS_NAVIGATEUR } from '../../../../outils/navigateur.mjs'
import { lancerNavigateur } from '../../../../outils/pages.mjs'
import { RACINE, servirPages } from '../../../../outils/serveur.mjs'
import type { Point2 } from '../../../world/types'
import { DOSSIERS_VIVANTS } from '../../serveur/dossiers.mjs'
import type { MapEditorState } from '../types'

export type AtelierEssai = Awaited<ReturnType<typeof ouvrirAtelier>>

export const FENETRE = { width: 1366, height: 768 }

export async function ouvrirAtelier() {
  const jeu = await mkdtemp(join(tmpdir(), 'vantorel-atelier-'))
  for (const dossier of DOSSIERS_VIVANTS)
    await cp(join(RACINE, 'app/jeu', dossier), join(jeu, dossier), { recursive: true })
  const [serveur, navigateur] = await Promise.all([servirPages(jeu), lancerNavigateur()])
  return {
    jeu,
    navigateur,
    adresse: serveur.adresse,
    fichier: async (nom: string) => JSON.parse(await readFile(join(jeu, nom), 'utf8')),
    /** A new user, with an empty browser storage, unless he is given a window. */
    async editeur(carte = '', page?: Page): Promise<Editeur> {
      const editeur = new Editeur(page ?? (await navigateur.newPage({ viewport: FENETRE })))
      await editeur.page.goto(`${serveur.adresse}carte.html${carte && `?carte=${carte}`}`)
      await editeur.pret()
      return editeur
    },
    /** Another browser, that blocks cookies and with them all storage. To be closed by its user. */
    async sansStockage(): Promise<BrowserContext> {
      const profil = await mkdtemp(join(jeu, 'profil-'))
      await mkdir(join(profil, 'Default'))
      const bloquer = { profile: { default_content_setting_values: { cookies: 2 } } }
      await writeFile(join(profil, 'Default/Preferences'), JSON.stringify(bloquer))
      return chromium.launchPersistentContext(profil, {
        executablePath: trouverNavigateur(),
        args: ARGUMENTS_NAVIGATEUR,
        viewport: FENETRE,
      })
    },
    async fermer() {
      await navigateur.close()
      await serveur.fermer()
      await rm(jeu, { recursive: true, force: true })
    },
  }
}

/** A user's hands. Places are in map metres. */
export class Editeur {
  readonly page: Page
  readonly erreurs: string[] = []

  constructor(page: Page) {
    this.page = page
    page.setDefaultTimeout(300_000)
    page.on('pageerror', erreur => this.erreurs.push(String(erreur)))
    page.on('dialog', question => question.accept())
  }

  pret = () => this.page.waitForSelector('html[data-pret]', { state: 'attached' })

  etat = async (): Promise<MapEditorState> => JSON.parse(await this.page.evaluate('JSON.stringify(__carte)'))

  attendre = (condition: string) => this.page.waitForFunction(condition)

  outil = (cle: string) => this.page.click(`#outils [value=${cle}]`)

  /** The last one: a dialog's lies after the page's. */
  touche = (nom: string) => this.page.getByRole('button', { name: nom, exact: true }).last().click()

  message = (texte: string) => this.page.locator('#flash', { hasText: texte }).waitFor({ state: 'attached' })

  async enregistrer(): Promise<void> {
    await this.page.evaluate("document.getElementById('flash').textContent = ''")
    await this.page.keyboard.press('Control+s')
    await this.message('Enregistré dans')
  }

  async viser([x, y]: Point2, steps = 1): Promise<void> {
    const { cam, cadre } = await this.page.evaluate<{ cam: MapEditorState['cam']; cadre: DOMRect }>(
      "({ cam: __carte.cam, cadre: document.querySelector('main').getBoundingClientRect().toJSON() })",
    )
    await this.page.mouse.move(
      cadre.x + cadre.width / 2 + (x - cam.x) * cam.z,
      cadre.y + cadre.height / 2 + (y - cam.y) * cam.z,
      { steps },
    )
  }

  async cliquer(...points: Point2[]): Promise<void> {
    for (const point of points) await this.glisser(point, point)
  }

  async glisser(de: Point2, a: Point2): Promise<void> {
    await this.viser(de)
    await this.page.mouse.down()
    if (a !== de) await this.viser(a, 4)
    await this.page.mouse.up()
  }
}
