// Every row of the options, set in the pause menu of the built game: what it governs changes at once, and is still
// so when the page has been loaded anew.
import type { Page } from 'playwright-core'
import type { GameAudio } from '../../src/jeu/son/son'
import { attendrePret } from '../pages.mjs'
import type { Noter } from './epreuves'
import { DELAI, type Poste, type Salle } from './salle'

/** Milliseconds that an effect may take to show: volumes glide on the sound's own clock. */
const PATIENCE = 120_000

interface Reglage {
  regler(page: Page): Promise<void>
  /** In the page: whether the game now is as it was set. */
  effet(): boolean | Promise<boolean>
}

const basculer = (cle: string) => (page: Page) => page.click(`[data-cle="${cle}"]`)
const glisser = (nom: string, valeur: number) => (page: Page) => page.getByLabel(nom).fill(String(valeur))

/** The language last: the others are found by their English. */
const REGLAGES: Readonly<Record<string, Reglage>> = {
  music: {
    regler: glisser('Music', 0),
    effet: () => (globalThis.__jeu!.son as GameAudio).actif!.mix.mus.gain.value < 1e-3,
  },
  ambience: {
    regler: glisser('Ambience', 0),
    effet: () => (globalThis.__jeu!.son as GameAudio).actif!.mix.amb.gain.value < 1e-3,
  },
  effects: {
    regler: glisser('Effects', 0),
    effet: () => {
      const son = globalThis.__jeu!.son as GameAudio
      // A bus through which nothing plays isn't worked out.
      son.bip()
      return son.actif!.mix.fx.gain.value < 1e-3
    },
  },
  pixels: {
    regler: basculer('pixels'),
    effet: () => globalThis.__player!.vp.renderer.domElement.width === innerWidth,
  },
  dithering: { regler: basculer('tramage'), effet: () => !globalThis.__jeu!.retouche!.on },
  brightness: {
    regler: glisser('Brightness', 100),
    effet: () => globalThis.__jeu!.retouche!.uniforms.uGamma.value < 0.6,
  },
  'full screen': { regler: basculer('pleinEcran'), effet: () => __hote.includes('vantorel:fenetre') },
  vibration: { regler: basculer('vibrations'), effet: async () => !(await __vibre()) },
  language: {
    regler: page => page.click('button[lang="fr"]'),
    effet: () =>
      document.querySelector('.opt .nom')!.textContent === 'Musique' &&
      document.querySelector('#struggle [data-t]')!.textContent.startsWith('en alternance'),
  },
}

export async function regler(salle: Salle, noter: Noter): Promise<void> {
  const poste = await salle.poste('options', {}, { width: 960, height: 600 })
  const { page } = poste
  const observer = ({ effet }: Reglage) => attendre(() => page.evaluate(effet))
  try {
    await page.addInitScript(simulerLAppareil)
    await ouvrirLesOptions(poste, 'jeu.html?chapitre=3&carte=int-essai-poste&x=5&z=5')
    for (const [nom, reglage] of Object.entries(REGLAGES)) {
      const avant = await attendre(async () => !(await page.evaluate(reglage.effet)))
      await reglage.regler(page)
      noter(`option ${nom}: at once`, avant && (await observer(reglage)), avant ? '' : 'it was so before')
    }
    await ouvrirLesOptions(poste, page.url())
    for (const [nom, reglage] of Object.entries(REGLAGES))
      noter(`option ${nom}: after a restart`, await observer(reglage))
    // As a door does.
    const chargee = page.waitForEvent('load')
    await page.evaluate(() => location.replace(`${location.href}&suite`))
    await chargee
    const messages = await page.evaluate(() => __hote.join())
    noter('the window stays on the next map as F11 has made it', !messages.includes('fenetre'), messages)
    noter('options without an error', !poste.suivi.erreurs, poste.suivi.premiere)
  } finally {
    await poste.fermer()
  }
}

async function ouvrirLesOptions({ page, suivi }: Poste, adresse: string): Promise<void> {
  await page.goto(adresse)
  await attendrePret(page, suivi, { delai: DELAI })
  // A key lets the sound start.
  await page.keyboard.press('f')
  await attendre(() =>
    page.evaluate(() => __pilote.jusqua(() => (globalThis.__jeu!.son as GameAudio).actif?.musique.theme, 1)),
  )
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Options' }).click()
}

async function attendre(vrai: () => Promise<boolean>): Promise<boolean> {
  for (const fin = Date.now() + PATIENCE; Date.now() < fin; await new Promise(suite => setTimeout(suite, 50)))
    if (await vrai()) return true
  return false
}

/** In the page: a desktop host that notes what it is told, and a pad that says whether a wound shakes it. */
function simulerLAppareil(): void {
  Object.defineProperty(navigator, 'userAgent', { value: `${navigator.userAgent} Vantorel/0` })
  globalThis.__hote = []
  console.log = ligne => __hote.push(ligne)
  let secousses = 0
  const buttons = Array.from({ length: 16 }, () => ({ pressed: false, value: 0 }))
  const vibrationActuator = { playEffect: async () => secousses++ }
  const pad = {
    id: 'pad',
    index: 0,
    connected: true,
    mapping: 'standard',
    axes: [],
    buttons,
    vibrationActuator,
  }
  navigator.getGamepads = () => [pad as unknown as Gamepad]
  globalThis.__vibre = async () => {
    const { life } = globalThis.__player!
    const avant = secousses
    // The right stick's button does nothing in a menu, but takes the pad in hand.
    for (const pressed of [true, false, true, false]) {
      buttons[11].pressed = pressed
      life.set(pressed ? 100 : 90)
      await new Promise(requestAnimationFrame)
    }
    return secousses > avant
  }
}

declare global {
  var __hote: string[]
  var __vibre: () => Promise<boolean>
}
