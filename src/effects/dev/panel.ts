// The panel of `postfx.html`: steps through the looks, compares them with the plain image, and keeps one.

import { mod } from '../../shared/maths'
import type { PostEffects } from '../image/install'
import { POSTFX_PRESETS } from '../image/presets'
import { PIXEL_SIZES, postfxStore } from '../image/store'

const HELP =
  '[ et ] : effet précédent / suivant · O : avant / après · K : cacher ce panneau · Échap : libérer la souris'
/**
 * Keys are in lower case because onKey() lowers `event.key` before it looks here. No step may be
 * 0, since onKey() takes a falsy step for a key that isn't listed.
 */
const STEPS = new Map([
  ['[', -1],
  ['pageup', -1],
  [']', 1],
  ['pagedown', 1],
])

const pixelLabel = (px: number) => (px === 1 ? 'non' : `${px}`)
const percent = (k: number) => `${Math.round(100 * k)} %`

export class PresetPanel {
  private readonly name = element('p')
  private readonly description = element('p')
  /**
   * In the order of POSTFX_PRESETS, because draw() finds the button of a look by its index. They
   * start empty and get their text, with number and star, from draw().
   */
  private readonly looks = POSTFX_PRESETS.map(({ id }) => this.button('', () => this.R.set(id)))
  private readonly slider = Object.assign(element('input'), {
    type: 'range',
    min: '0',
    max: '1',
    step: '0.05',
  })
  private readonly intensity = element('output')
  private readonly sizes = PIXEL_SIZES.map(px => this.button(pixelLabel(px), () => this.R.pixels(px)))
  private readonly comparison = this.button('', () => this.R.enable(!this.R.on))
  private readonly message = element('p')
  /**
   * Field initialisers run from top to bottom, so this has to stay below the fields whose elements
   * it gathers.
   */
  private readonly root = element(
    'form',
    element('h2', "Retouche de l'image"),
    Object.assign(this.name, { className: 'nom' }),
    Object.assign(this.description, { className: 'description' }),
    element('nav', ...this.looks),
    element('label', 'Intensité', this.slider, this.intensity),
    element('div', 'Pixels', ...this.sizes),
    this.comparison,
    this.button('Choisir celui-ci', () => this.keep()),
    this.message,
    element('small', HELP),
  )

  constructor(private readonly R: PostEffects) {
    this.root.id = 'postfx'
    this.slider.value = `${R.k}`
    this.slider.addEventListener('input', () => {
      R.k = this.slider.valueAsNumber
      this.draw()
    })
    // Listens in the capture phase on the window, so that a key meant for the panel is handled
    // before listeners deeper in the page see it.
    window.addEventListener('keydown', event => this.onKey(event), { capture: true })
    document.body.append(this.root)
    this.draw()
  }

  cycle(d: number): void {
    // Wraps at both ends: from the first look, -1 leads to the last. A look that isn't in the list
    // has index -1, so a step of 1 from there leads to the first.
    this.R.set(POSTFX_PRESETS[mod(POSTFX_PRESETS.indexOf(this.R.fx) + d, POSTFX_PRESETS.length)].id)
    this.draw()
  }

  draw(): void {
    const { fx, k, px, on } = this.R
    // Read again at every drawing, so the star moves as soon as a look has been kept: button()
    // draws after its action.
    const kept = postfxStore.lire()?.id
    this.name.replaceChildren(
      fx.nom,
      element('small', `${POSTFX_PRESETS.indexOf(fx) + 1} / ${POSTFX_PRESETS.length}`),
    )
    this.description.textContent = fx.desc
    for (const [i, look] of POSTFX_PRESETS.entries()) {
      this.looks[i].textContent = `${i + 1}. ${look.nom}${look.id === kept ? ' ★' : ''}`
      this.looks[i].classList.toggle('on', look === fx)
    }
    this.intensity.textContent = percent(k)
    for (const [i, size] of PIXEL_SIZES.entries()) this.sizes[i].classList.toggle('on', size === px)
    this.comparison.textContent = `Avant / après (O) : ${on ? 'après' : 'AVANT'}`
    this.comparison.classList.toggle('on', !on)
  }

  private keep(): void {
    const { fx, k, px } = this.R
    // The answer of `garder` decides between the two messages. draw() doesn't touch this text, so
    // it stays until the next attempt to keep a look.
    this.message.textContent = postfxStore.garder({ id: fx.id, k, px })
      ? `Gardé : ${fx.nom}, ${percent(k)}, pixels ${pixelLabel(px)} — le jeu le prendra.`
      : 'Impossible de garder le choix.'
  }

  private onKey(event: KeyboardEvent): void {
    const key = event.key.toLowerCase()
    const step = STEPS.get(key)
    if (step) {
      event.preventDefault()
      this.cycle(step)
    } else if (key === 'o' && !event.repeat) this.comparison.click()
    else if (key === 'k' && !event.repeat) this.root.hidden = !this.root.hidden
    else return
    // Reached just for keys the panel has used. It also silences listeners added later to the
    // window itself, which plain stopPropagation() would not do.
    event.stopImmediatePropagation()
  }

  private button(label: string, action: () => void): HTMLButtonElement {
    // Inside a form a button submits by default, which would reload the page; the explicit type
    // prevents that.
    const button = Object.assign(element('button', label), { type: 'button' })
    button.addEventListener('click', () => {
      action()
      this.draw()
    })
    return button
  }
}

function element<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  ...content: (Node | string)[]
): HTMLElementTagNameMap[K] {
  const made = document.createElement(tag)
  // Strings are appended as text nodes, so markup in a label would show as plain characters.
  made.append(...content)
  return made
}
