// The inventory screen: a grid of squares that always fits without scrolling, and for each a card with its turning
// model and its text in pages.
import { inventoryViewer } from '../../props/items/viewer'
import { chapterByNumber } from '../etat/chapitres'
import { translate } from '../etat/langue'
import { formatPlayTime } from '../etat/partie'
import type { Jeu, KeyPress } from '../types'
import { type Article, articles } from './articles'
import { bloc, makeElement, touche } from './elements'
import { commandesDe, suivreFleche } from './fleches'
import { bouton, dualLabel } from './libelles'
import { paginate } from './pages'
import './inventaire.css'

/** The panel's font, in pixels: the largest, and the least with two tabs and with three. */
const CORPS = { plein: 24, deuxOnglets: 15, troisOnglets: 13 }
/**
 * A space that doesn't collapse: the caption keeps its line while it names nothing, so `essayer`
 * measures the grid with that line in place.
 */
const VIDE = '\u00a0'

/**
 * `montrer` hides the categories that the chosen tab doesn't list.
 */
type Onglet = [nom: string, categories: HTMLElement[]]

export async function inventaire(jeu: Jeu): Promise<void> {
  await jeu.ui.menu((panneau, close) => {
    const ecran = new Inventaire(jeu, panneau, () => close())
    // The inventory's handler goes in front of the menu's, which gets only the keys answered with
    // false. The old one is read first, or the new one would call itself.
    const open = jeu.ui.open!
    const duMenu = open.key
    open.key = event => ecran.key(event) || duMenu(event)
  })
  // Closing the menu from a card, as the card's action does, doesn't pass through the card's own
  // `fermer`.
  inventoryViewer.fermer()
}

/**
 * `sansImage` runs for a missing source and for one that fails to load. With no source it runs at
 * once, before the image is returned.
 */
function image(source: string | null, sansImage: () => void): HTMLImageElement {
  const img = makeElement('img')
  img.alt = ''
  img.draggable = false
  const echec = () => {
    img.hidden = true
    sansImage()
  }
  img.addEventListener('error', echec)
  if (source) img.src = source
  else echec()
  return img
}

/**
 * Grid and card both stay in the panel, and `lecture` decides which one shows: null means the
 * grid. Change it first, then call `basculer`.
 */
class Inventaire {
  private readonly onglets = bloc('onglets')
  private readonly legende = bloc('legende', VIDE)
  private readonly vue = bloc('vue')
  private readonly carte = bloc('fiche')
  private readonly pied: HTMLElement
  private readonly categories: HTMLElement[]
  /** While a card shows. */
  private lecture: { tourner(sens: number): void; fermer(): void } | null = null

  constructor(
    jeu: Jeu,
    private readonly panneau: HTMLElement,
    private readonly close: () => void,
  ) {
    const { armes, soins, objets, documents } = articles(jeu)
    // Weapons and first aid are one category, so they share a tab in either layout of `ajuster`.
    this.categories = [
      bloc('categorie paire', this.rayon(translate('Armes'), armes), this.rayon(translate('Soins'), soins)),
      bloc('categorie', this.rayon(translate('Objets'), objets)),
      bloc('categorie', this.rayon('Documents', documents)),
    ]
    this.vue.append(this.onglets, ...this.categories, this.legende)
    this.carte.hidden = true
    this.pied = bloc('actions', touche(translate('Fermer'), close))
    panneau.classList.add('inv')
    panneau.append(
      makeElement('h2', null, translate('Inventaire')),
      this.vue,
      this.carte,
      this.pied,
      aide(jeu),
    )
    // Last, because the heights that `essayer` compares depend on everything else in the panel.
    this.ajuster()
  }

  /** True when the key was the inventory's; the menu has the others. */
  key({ key }: KeyPress): boolean {
    const nom = key.toLowerCase()
    const { lecture } = this
    // With nothing focused, an arrow goes to the first square and not to the first tab. On a tab
    // without squares `premierCarre` gives undefined, and the default of `suivreFleche` falls back
    // on the first tab.
    if (!lecture) return suivreFleche(nom, commandesDe(this.vue), this.premierCarre())
    // On a card these keys only lead back to the grid; on the grid they are left to the menu.
    if (nom === 'escape' || nom === 'backspace') lecture.fermer()
    else if (nom === 'arrowleft' || nom === 'arrowright') lecture.tourner(nom === 'arrowleft' ? -1 : 1)
    else return false
    return true
  }

  // ------------------------------------------------------------------------------------------------ the grid

  private premierCarre(): HTMLElement | undefined {
    return commandesDe(this.vue, '.carre')[0]
  }

  private rayon(titre: string, contenu: Article[]): HTMLElement {
    const carres = contenu.length
      ? contenu.map(article => this.carre(article))
      : [bloc('aucun', translate('Aucun.'))]
    return bloc('rayon', makeElement('h3', null, titre), bloc('carres', ...carres))
  }

  private carre(article: Article): HTMLElement {
    const { label, icone, compte } = article
    // The button has no text of its own: the picture stands for the article, the aria label names
    // it, and the visible name is added only when there is no picture.
    const carre = touche('', () => this.lire(article), 'case carre')
    carre.ariaLabel = label
    carre.append(image(icone, () => carre.append(makeElement('small', null, label))))
    // A count of 0 is still written; only an article without a count has none.
    if (compte !== undefined) carre.append(makeElement('span', 'compte', String(compte)))
    for (const type of ['mouseenter', 'focus']) {
      carre.addEventListener(type, () => {
        this.legende.textContent = label
      })
    }
    return carre
  }

  /** Smaller type first, and only then a third tab. */
  private ajuster(): void {
    const [equipement, objets, documents] = this.categories
    const papiers: Onglet = ['Documents', [documents]]
    if (this.essayer([[translate('Objets'), [equipement, objets]], papiers], CORPS.deuxOnglets)) return
    const armesEtSoins = `${translate('Armes')} · ${translate('Soins')}`
    // Starts again from 24 px with less in each tab. If 13 px is still too large, that size stays,
    // as the answer isn't used.
    this.essayer([[armesEtSoins, [equipement]], [translate('Objets'), [objets]], papiers], CORPS.troisOnglets)
  }

  /**
   * Goes down one pixel at a time and stops at the first size at which every tab fits. If 24 and
   * 23 overflow and 22 fits, the panel keeps 22.
   */
  private essayer(onglets: Onglet[], corpsMin: number): boolean {
    const { vue } = this
    this.onglets.replaceChildren(...onglets.map(([nom], i) => touche(nom, () => this.montrer(onglets, i))))
    let tient = false
    for (let corps = CORPS.plein; corps >= corpsMin && !tient; corps--) {
      this.panneau.style.fontSize = `${corps}px`
      tient = onglets.every((_, i) => {
        // A hidden category has no height, so each tab must be shown to be measured.
        this.montrer(onglets, i)
        // Both heights are rounded to whole pixels, hence the one pixel of tolerance.
        return vue.scrollHeight <= vue.clientHeight + 1
      })
    }
    // Measuring leaves the last tab tried on the screen.
    this.montrer(onglets, 0)
    return tient
  }

  private montrer(onglets: Onglet[], index: number): void {
    const [, siennes] = onglets[index]
    for (const categorie of this.categories) {
      categorie.hidden = !siennes.includes(categorie)
      categorie.classList.toggle('seule', !categorie.hidden && siennes.length === 1)
    }
    for (const [i, onglet] of [...this.onglets.children].entries()) onglet.classList.toggle('on', i === index)
    // The square named there may just have been hidden.
    this.legende.textContent = VIDE
  }

  // -------------------------------------------------------------------------------------------------- a card

  private lire({ titre, texte, icone, modele, usage }: Article): void {
    // Noted before the grid is hidden, since a hidden square can't keep the focus.
    const venuDe = document.activeElement
    const fermer = () => {
      inventoryViewer.fermer()
      this.lecture = null
      this.basculer()
      // When nothing had the focus this is the body, which is outside the grid; the first square
      // gets it then.
      const encoreLa = venuDe instanceof HTMLElement && this.vue.contains(venuDe)
      ;(encoreLa ? venuDe : this.premierCarre())?.focus()
    }
    // Nothing replaces a missing picture here, as the card has its title in text.
    const img = image(icone, () => {})
    const [vitrine, page, retour] = [bloc('socle', img), bloc('page'), touche(translate('Retour'), fermer)]
    const rangee = bloc('actions', retour)
    const action = usage && this.action(usage)
    if (action) rangee.prepend(action)
    this.carte.replaceChildren(vitrine, bloc('notice', makeElement('h3', null, titre), page, rangee))

    // The box must be on the screen to be measured.
    this.lecture = { fermer, tourner: () => {} }
    this.basculer()
    // Takes the place of the empty `tourner`, now that `paginate` has had a visible box to
    // measure.
    this.lecture.tourner = feuilleter(page, paginate(page, '', texte), retour)
    // After `feuilleter`, which has put the focus on an arrow or on `retour`. A disabled action
    // can't take it, so it stays there.
    action?.focus()
    inventoryViewer.montrer(vitrine, modele(), img)
  }

  private action({ label, possible, faire }: NonNullable<Article['usage']>): HTMLButtonElement {
    // Using an article closes the whole inventory, not just the card.
    const button = touche(label, () => {
      faire()
      this.close()
    })
    button.disabled = !possible
    return button
  }

  private basculer(): void {
    this.carte.hidden = !this.lecture
    // The grid's row of actions goes with it, because the card brings its own.
    this.vue.hidden = this.pied.hidden = !!this.lecture
  }
}

/**
 * Shows the first page, puts the arrows before `retour` where there are more, and answers what turns them. Who only ever
 * confirms reads to the end before he gets back.
 */
function feuilleter(boite: HTMLElement, pages: string[], retour: HTMLElement): (sens: number) => void {
  let page = 0
  const [avant, folio, apres] = [
    touche('◀', () => tourner(-1)),
    makeElement('span', 'folio'),
    touche('▶', () => tourner(1)),
  ]
  const tourner = (sens: number) => {
    // A step past either end leaves the page as it is, and 0 just draws it: on the last of 3
    // pages, `pages[3]` is undefined and `page` stays 2.
    if (pages[page + sens] !== undefined) page += sens
    boite.textContent = pages[page]
    folio.textContent = `${page + 1} / ${pages.length}`
    avant.disabled = page === 0
    apres.disabled = page === pages.length - 1
    // `commandesDe` leaves out disabled buttons, so an arrow that has just reached its end counts
    // as unfocused and the focus moves on. From `retour` it goes to the next arrow while pages
    // remain; on the action it stays.
    const choisi = commandesDe(retour.parentElement!).find(button => button === document.activeElement)
    if (!choisi || choisi === retour) (apres.disabled ? retour : apres).focus()
  }
  if (pages.length > 1) retour.before(avant, folio, apres)
  boite.addEventListener('click', () => tourner(1))
  tourner(0)
  return tourner
}

function aide({ p }: Jeu): HTMLElement {
  const { n, nom } = chapterByNumber(p.chapitre)
  const valeurs = { n, nom, temps: formatPlayTime(p.temps), y: bouton('y'), b: bouton('b') }
  return bloc(
    'aide',
    dualLabel(
      translate('Tab ou Échap : fermer · Chapitre {n} — {nom} · {temps}', valeurs),
      translate('{y} ou {b} : fermer · Chapitre {n} — {nom} · {temps}', valeurs),
    ),
  )
}
