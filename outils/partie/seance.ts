// One player at one window: the guide chooses, the pilot walks, page after page, until a chapter or the game ends.
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import type { EndingId } from '../../src/jeu/types'
import { attendrePret } from '../pages.mjs'
import type { Solveur } from '../recit/solveur'
import { Guide } from './guide'
import { DELAI, type Poste, type Salle } from './salle'
import type { Chiffres, Ordre, Rapport, SorteDeMains, Tournee } from './types'

/** Whom he leaves in the cells for each ending. */
const OUBLIES: Readonly<Record<EndingId, string[]>> = {
  A: [],
  B: ['Kevin Dawson'],
  C: ['Kevin Dawson', 'Deputy Jo Pierce'],
}
/** Pages, waits on one of them for want of an idea, and a chapter's deaths and seconds, after which the game counts as lost. */
const TROP = { pages: 120, morts: 12, attentes: 4, secondes: 3600 }
/** Lines of the log that a failure shows. */
const DERNIERES = 25

export interface Options {
  invincible: boolean
  hasard: string
  /** The folder for a picture every half minute. */
  photos?: string
  /** Prints every errand and fight. */
  bavard?: boolean
  mains?: SorteDeMains
  /** Of the window. */
  taille?: { width: number; height: number }
  /** He goes through every menu: at the title, at the first radio, and with his first paper. */
  menus?: boolean
}

export interface Resultat {
  /** Null when he stopped before one. */
  fin: EndingId | null
  chiffres: Record<number, Chiffres>
  accrocs: string[]
}

export class Seance {
  /** As far as he has got. */
  resultat: Resultat = { fin: null, chiffres: {}, accrocs: [] }
  /** The rounds of the menus that he has made. */
  readonly tournees: Tournee[] = []
  private readonly journal: string[] = []
  private readonly radios = new Set<string>()

  private constructor(
    readonly poste: Poste,
    private readonly solveur: Solveur,
    private readonly options: Options,
  ) {}

  static async ouvrir(salle: Salle, solveur: Solveur, nom: string, options: Options): Promise<Seance> {
    const { invincible, hasard, photos, mains = 'clavier', taille } = options
    const poste = await salle.poste(
      nom,
      { invincible, hasard, mains, carteGraphique: photos ? 'tout' : 'rien' },
      taille,
    )
    const seance = new Seance(poste, solveur, options)
    await poste.page.exposeFunction('__journal', (ligne: string) => seance.noter(ligne))
    await preterSouris(poste.page)
    if (!photos) return seance
    mkdirSync(photos, { recursive: true })
    let prises = 0
    await poste.page.exposeFunction('__cliche', async (titre: string) => {
      const fichier = `${nom} ${String(++prises).padStart(3, '0')} ${titre}.png`.replaceAll(' ', '_')
      await poste.page.screenshot({ path: join(photos, fichier) })
    })
    return seance
  }

  /** Any key, then the menu's first button. */
  async nouvellePartie(): Promise<void> {
    const { page, suivi } = this.poste
    await page.goto('jeu.html')
    await attendrePret(page, suivi, { delai: DELAI })
    await page.evaluate(async () => {
      await __pilote.jusqua(() => false, 1)
      __pilote.dessiner()
      await globalThis.__cliche?.('titre')
    })
    if (this.options.menus) return this.parcourir('nouvellePartie')
    await page.keyboard.press('Enter')
    await Promise.all([page.waitForEvent('load'), page.keyboard.press('Enter')])
  }

  /** With that chapter's own kit. */
  async auChapitre(n: number): Promise<void> {
    await this.poste.page.goto(`jeu.html?chapitre=${n}`)
  }

  /** From the menu after an ending. */
  async rejouer(): Promise<void> {
    await this.poste.page.evaluate(() => __pilote.rejouer()).catch(siLaPagePart)
  }

  /** To this ending, or only to the end of the chapter `dernier`. Throws when he can't get on. */
  async jouer(fin: EndingId, dernier = Infinity): Promise<Resultat> {
    const guide = new Guide(this.solveur, OUBLIES[fin], this.radios)
    this.resultat = { fin: null, chiffres: {}, accrocs: guide.accrocs }
    let ordre: Ordre | null = null
    for (let [morts, attentes, pages] = [0, 0, 0]; ; ) {
      const rapport = await this.ordonner(ordre)
      if (!rapport) {
        ordre = null
        pages++
        attentes = 0
        continue
      }
      const { partie, chiffres, issue } = rapport
      Object.assign(this.resultat, { chiffres, fin: partie.fin?.id ?? null })
      if (issue === 'fin' || partie.chapitre > dernier) return this.resultat
      const siens = chiffres[partie.chapitre]
      if (pages > TROP.pages || siens.morts > TROP.morts || siens.secondes > TROP.secondes)
        throw this.echec('gives up', rapport)
      if (siens.morts !== morts) guide.reprendre()
      morts = siens.morts
      if (ordre) {
        guide.apprendre(rapport)
        if (issue !== 'derange') this.noter(`${situer(rapport)}  ${ordre.sorte} ${ordre.nom}: ${issue}`)
      }
      if (ordre && this.options.menus && (await this.visiterLesMenus(rapport, ordre))) {
        ordre = null
        continue
      }
      ordre = guide.choisir(rapport)
      if (ordre) continue
      if (++attentes > TROP.attentes) throw this.echec('finds nothing more to do', rapport)
      guide.accrocs.push(`${situer(rapport)}: finds nothing to do, and waits`)
      guide.reprendre()
      await this.ordonner('attendre')
    }
  }

  /** Each round once. True when he has left the page: he has then loaded his save at the radio, and from the title. */
  private async visiterLesMenus({ partie, issue }: Rapport, ordre: Ordre): Promise<boolean> {
    const papier = partie.objets.some(({ sorte }) => sorte === 'document')
    if (papier && !this.tournees.includes('papier')) await this.parcourir('papier')
    if (ordre.sorte !== 'sauver' || issue !== 'fait' || this.tournees.includes('radio')) return false
    await this.parcourir('radio')
    await this.ordonner(null)
    await this.parcourir('auTitre')
    await this.parcourir('charger')
    return true
  }

  /** Until the next page is ready. */
  private async parcourir(tournee: Tournee): Promise<void> {
    const { page, suivi } = this.poste
    await page.evaluate(nom => __pilote.parcourir(nom), tournee).catch(siLaPagePart)
    await attendrePret(page, suivi, { delai: DELAI })
    this.tournees.push(tournee)
    this.noter(`menus: ${tournee}`)
  }

  /** Null when the page has left meanwhile. */
  private ordonner(ordre: Ordre | 'attendre' | null): Promise<Rapport | null> {
    // As text: the browser's own packing is slow for a way of a thousand points.
    const reponse = this.poste.page
      .evaluate(async texte => JSON.stringify(await __pilote.faire(JSON.parse(texte))), JSON.stringify(ordre))
      .then(JSON.parse, siLaPagePart)
    return new Promise((repondre, echouer) => {
      const guet = setTimeout(
        () => echouer(new Error(`the page hangs after ${this.journal.at(-1)}`)),
        2 * DELAI,
      )
      reponse.then(repondre, echouer).finally(() => clearTimeout(guet))
    })
  }

  private noter(ligne: string): void {
    this.journal.push(ligne)
    if (this.options.bavard) console.log(ligne)
  }

  private echec(quoi: string, rapport: Rapport): Error {
    return new Error(
      [`${situer(rapport)}: he ${quoi}, after`, ...this.journal.slice(-DERNIERES)].join('\n  '),
    )
  }
}

/** It rests in the middle of the window, and the pilot's hands press its buttons. */
async function preterSouris(page: Page): Promise<void> {
  const { width, height } = page.viewportSize()!
  const tenus = new Set<string>()
  await page.mouse.move(width / 2, height / 2)
  await page.exposeFunction('__souris', async (button: 'left' | 'right', ...enfonce: boolean[]) => {
    for (const bas of enfonce) {
      // One that he still held when the page left comes up first.
      if (tenus.delete(button)) await page.mouse.up({ button })
      if (!bas) continue
      tenus.add(button)
      await page.mouse.down({ button })
    }
  })
}

function situer({ partie: { chapitre, carte }, chiffres, ou, etage }: Rapport): string {
  const secondes = String(Math.round(chiffres[chapitre].secondes)).padStart(4)
  return `${chapitre} ${secondes} s  ${carte} ${ou.x.toFixed(1)},${ou.z.toFixed(1)}${etage ? ` ${etage}` : ''}`
}

function siLaPagePart(erreur: Error): null {
  if (/context was destroyed|navigation/i.test(erreur.message)) return null
  throw erreur
}
