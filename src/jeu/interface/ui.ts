// What lies over the picture: the HUD line, the action prompt, the dialogue box, menus and the chapter card.
// While one of the last three is `open`, the world stands still.
import type { GameUi as Api, DialogueOptions, KeyPress, MenuBuilder, OpenScreen, Prompt } from '../types'
import { bloc, libererSouris, makeElement } from './elements'
import { commandesDe, suivreFleche } from './fleches'
import { bouton, dualLabel } from './libelles'
import { pagesDe, replique } from './pages'
import './ui.css'

const FRAPPE = { ms: 16, signes: 2 }

export const AVANCER: ReadonlySet<string> = new Set(['e', ' ', 'enter'])
const FERMER: ReadonlySet<string> = new Set(['escape', 'tab', 'i'])

export class GameUi implements Api {
  hudEl = makeElement('div', 'jeu-hud')
  promptEl = makeElement('div', 'jeu-prompt')
  open: OpenScreen | null = null
  surFermeture: (() => void) | null = null
  /** What the HUD and the prompt hold: both are set on every frame, and seldom change. */
  private readonly montre = { hud: '', prompt: '' }

  constructor() {
    document.fonts.load("34px 'VT323'").catch(() => {})
    this.promptEl.hidden = true
    document.body.append(this.hudEl, this.promptEl)
    document.addEventListener('pointerlockchange', () => {
      if (this.open?.kind === 'menu') libererSouris()
    })
  }

  /** The owner hears of it a moment later, unless something else has opened in the same turn. */
  fermer(): void {
    this.open = null
    setTimeout(() => this.open || this.surFermeture?.())
  }

  hud(html: string): void {
    if (html !== this.montre.hud) this.hudEl.innerHTML = this.montre.hud = html
  }

  prompt(prompt: Prompt | null): void {
    this.promptEl.hidden = !prompt
    if (!prompt) return
    const { texte, sous = '', non = false, touche = 'E' } = prompt
    this.promptEl.classList.toggle('non', non)
    const cle = `${touche}|${bouton('a')}|${texte}|${sous}`
    if (cle === this.montre.prompt) return
    this.montre.prompt = cle
    const nom = makeElement('b')
    nom.append(dualLabel(touche, bouton('a')))
    this.promptEl.replaceChildren(nom, texte, ...(sous ? [makeElement('small', null, sous)] : []))
  }

  texte(text: string | string[], options: DialogueOptions = {}): Promise<void> {
    const pages = pagesDe(text)
    if (!pages.length) return Promise.resolve()
    this.prompt(null)
    this.hudEl.hidden = true
    return new Promise(fini => {
      const boite = new Dialogue(pages, options, () => {
        this.hudEl.hidden = false
        this.fermer()
        fini()
      })
      this.open = { kind: 'texte', key: event => appui(event, AVANCER) && boite.avancer() }
      boite.tourner()
    })
  }

  menu<T = never>(build: MenuBuilder<T>, { fixe = false } = {}): Promise<T | null> {
    this.prompt(null)
    libererSouris()
    const panneau = bloc('jeu-menu')
    const voile = document.body.appendChild(bloc('jeu-voile', panneau))
    return new Promise(fini => {
      const close = (valeur: T | null = null) => {
        voile.remove()
        this.fermer()
        fini(valeur)
      }
      const key = (event: KeyPress) => {
        const nom = event.key.toLowerCase()
        const choisi = document.activeElement
        if (AVANCER.has(nom) && choisi instanceof HTMLButtonElement && panneau.contains(choisi)) {
          if (!event.repeat) choisi.click()
        } else if (!fixe && appui(event, FERMER)) close()
        else suivreFleche(nom, commandesDe(panneau))
      }
      this.open = { kind: 'menu', key }
      build(panneau, close)
      if (!panneau.contains(document.activeElement)) panneau.querySelector('button')?.focus()
    })
  }

  chapitre(numero: string, titre: string, sous: string | Node = ''): Promise<void> {
    this.prompt(null)
    const carte = bloc('jeu-chap', bloc('n', numero), bloc('t', titre), bloc('s', sous))
    const voile = document.body.appendChild(bloc('jeu-voile', carte))
    return new Promise(fini => {
      const close = () => {
        voile.remove()
        this.fermer()
        fini()
      }
      voile.addEventListener('click', close)
      const key = (event: KeyPress) => {
        if (appui(event, AVANCER) || event.key.toLowerCase() === 'escape') close()
      }
      this.open = { kind: 'menu', key }
    })
  }
}

/** A held key repeats: the one that opened a screen must not page through it or close it again. */
const appui = ({ key, repeat }: KeyPress, touches: ReadonlySet<string>) =>
  !repeat && touches.has(key.toLowerCase())

/** The box that types a text, page by page. */
class Dialogue {
  private readonly qui = bloc('qui')
  private readonly tape = makeElement('span')
  /** What is still to come keeps its room, so that the box doesn't grow and no word jumps to the next line. */
  private readonly reste = makeElement('span', 'reste')
  private readonly boite: HTMLElement
  private page = -1
  private texte = ''
  private signes = 0
  private minuterie?: ReturnType<typeof setInterval>

  constructor(
    private readonly pages: string[],
    private readonly options: DialogueOptions,
    private readonly surFin: () => void,
  ) {
    const suite = bloc('suite', dualLabel('▼ E', `▼ ${bouton('a')}`))
    this.boite = document.body.appendChild(
      bloc('jeu-texte', this.qui, bloc('dit', this.tape, this.reste), suite),
    )
    this.boite.addEventListener('click', () => this.avancer())
  }

  avancer(): void {
    if (this.signes < this.texte.length) this.taper(this.texte.length)
    else this.tourner()
  }

  tourner(): void {
    if (++this.page >= this.pages.length) {
      this.boite.remove()
      this.surFin()
      return
    }
    const { qui, texte } = replique(this.pages[this.page])
    const nom = qui ?? this.options.qui ?? ''
    this.qui.textContent = nom
    this.qui.hidden = !nom
    this.texte = texte
    this.options.onPage?.(nom, this.page)
    this.minuterie = setInterval(() => this.taper(this.signes + FRAPPE.signes), FRAPPE.ms)
    this.taper(0)
  }

  private taper(signes: number): void {
    this.signes = signes
    this.tape.textContent = this.texte.slice(0, signes)
    this.reste.textContent = this.texte.slice(signes)
    if (signes >= this.texte.length) clearInterval(this.minuterie)
  }
}
