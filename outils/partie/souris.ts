// What people press together, in the built game and with the browser's own mouse, keys and fingers: he aims with one
// button and shoots with the other, turns as he runs, dodges, and walks with one thumb while the other shoots.
import type { Page } from 'playwright-core'
import { attendrePret } from '../pages.mjs'
import type { Noter } from './epreuves'
import { DELAI, type Salle } from './salle'
import type { SorteDeMains } from './types'

const LIEU = 'jeu.html?chapitre=6&carte=int-essai-poste&x=5&z=7.7'
const FENETRE = { width: 960, height: 540 }
const DROIT = { button: 'right' } as const
/** Milliseconds in which a page would have left. */
const DEPART = 500
/** Seconds: to raise a gun, and between two shots. */
const TEMPS = { epauler: 1, coup: 0.6 }
const DEUX_POUCES = 'true,true,aim+s,2,true,aim'

class Joueur {
  constructor(readonly page: Page) {}

  /** Lets the game run until `vrai` holds in the page, for so many seconds at most. */
  jusqua(vrai: () => unknown, secondes = 3): Promise<boolean> {
    return this.page.evaluate(`__pilote.jusqua(${vrai}, ${secondes})`)
  }

  passer(secondes: number): Promise<boolean> {
    return this.jusqua(() => false, secondes)
  }

  /** Presses these keys in this order, and lets go of them in the same. */
  async tenant<T>(touches: string[], action: () => Promise<T>): Promise<T> {
    for (const touche of touches) await this.page.keyboard.down(touche)
    const vu = await action()
    for (const touche of touches) await this.page.keyboard.up(touche)
    return vu
  }

  async enVisant<T>(action: () => Promise<T>): Promise<T> {
    await this.page.mouse.down(DROIT)
    await this.passer(TEMPS.epauler)
    const vu = await action()
    await this.page.mouse.up(DROIT)
    return vu
  }

  /** Answers how many shots these clicks let go. */
  async tirer(clics: number, cliquer = () => this.page.mouse.click(480, 270)): Promise<number> {
    const tires = () => this.page.evaluate(() => globalThis.__player!.state.shots)
    const avant = await tires()
    for (let i = 0; i < clics; i++) {
      await cliquer()
      await this.passer(TEMPS.coup)
    }
    return (await tires()) - avant
  }

  /** The gun's mode, and the keys that count as held. */
  etat(): Promise<string> {
    return this.page.evaluate(() => {
      const { mode, keys } = globalThis.__player!.state
      return [mode, ...keys].join('+')
    })
  }
}

/** What he does, what he sees of it, and what he should see. */
const GESTES: readonly [quoi: string, faire: (lui: Joueur) => Promise<unknown[]>, attendu: string][] = [
  [
    'the right button held aims, each left click shoots, letting go lowers',
    async lui => [
      ...(await lui.enVisant(async () => [await lui.etat(), await lui.tirer(3)])),
      await lui.etat(),
      await lui.tirer(1),
    ],
    'aim,3,ready,1',
  ],
  [
    'a short right click raises the gun, and the next one lowers it',
    async lui => {
      const vu: string[] = []
      for (const _ of [0, 1]) {
        await lui.page.mouse.click(480, 270, DROIT)
        await lui.passer(TEMPS.epauler)
        vu.push(await lui.etat())
      }
      return vu
    },
    'aim,ready',
  ],
  [
    'he walks while he aims, and the wheel changes nothing of it',
    lui =>
      lui.enVisant(() =>
        lui.tenant(['KeyS'], async () => {
          await lui.page.mouse.wheel(0, 100)
          return [await lui.jusqua(() => globalThis.__player!.state.gait === 'walk'), await lui.etat()]
        }),
      ),
    'true,aim+s',
  ],
  [
    'Shift runs in each direction, whichever goes down and comes up first',
    async lui => {
      const vu: string[] = []
      for (const touche of ['KeyW', 'KeyA', 'KeyS', 'KeyD', 'ArrowUp'])
        for (const touches of [
          ['ShiftLeft', touche],
          [touche, 'ShiftLeft'],
        ])
          vu.push(await lui.tenant(touches, async () => (await lui.etat()).replace(/\+|ready|shift/g, '')))
      return [vu.join(''), await lui.etat()]
    },
    'wwaassddww,ready',
  ],
  [
    'as he runs, he turns, takes another gun and zooms',
    lui =>
      lui.tenant(['ShiftLeft', 'KeyW'], async () => {
        const regard = () =>
          lui.page.evaluate(() => {
            const { rig, want, camZoom = 1 } = globalThis.__player!.state
            return { cap: rig!.yaw, want, camZoom }
          })
        const avant = await regard()
        await lui.page.mouse.move(900, 270)
        await lui.passer(0.5)
        await lui.page.mouse.move(480, 270)
        await lui.page.keyboard.press('Digit4')
        // With Shift held, the wheel scrolls sideways.
        await lui.page.mouse.wheel(-100, 0)
        await lui.jusqua(() => false, 0.1)
        const apres = await regard()
        return [Math.sin(apres.cap - avant.cap) < -0.5, apres.want, apres.camZoom < avant.camZoom]
      }),
    'true,shotgun,true',
  ],
  [
    'Alt dodges to both sides, and neither that nor a thumb on the mouse turns back to the last page',
    async lui => {
      const vu: unknown[] = []
      for (const touche of ['KeyA', 'KeyD', 'ArrowLeft']) {
        await lui.jusqua(() => !globalThis.__player!.moves.act)
        await lui.tenant(['AltLeft', touche], async () =>
          vu.push(await lui.page.evaluate(() => globalThis.__player!.moves.act?.name)),
        )
      }
      const ecran = await lui.page.context().newCDPSession(lui.page)
      for (const type of ['mousePressed', 'mouseReleased'] as const)
        await ecran.send('Input.dispatchMouseEvent', { type, x: 480, y: 270, button: 'back', clickCount: 1 })
      await lui.page.waitForTimeout(DEPART)
      return [...vu, new URL(lui.page.url()).pathname]
    },
    'mx.dodge_L,mx.dodge_R,mx.dodge_L,/jeu.html',
  ],
]

function juger(noter: Noter, quoi: string, vu: unknown[], attendu: string): void {
  const reussi = vu.join() === attendu
  noter(`hands: ${quoi}`, reussi, reussi ? '' : vu.join())
}

/** `noter(name, passed, detail)` hears of each. */
export async function appuyerEnsemble(salle: Salle, noter: Noter): Promise<void> {
  await jouer(salle, 'clavier', async lui => {
    // The first click takes the mouse.
    await lui.page.mouse.click(480, 270)
    await lui.page.keyboard.press('Digit1')
    await lui.jusqua(() => globalThis.__player!.state.draw === 1)
    for (const [quoi, faire, attendu] of GESTES) {
      juger(noter, quoi, await faire(lui), attendu)
    }
  })
  await jouer(salle, 'tactile', lui => deuxPouces(lui, noter))
}

interface Doigt {
  x: number
  y: number
  id: number
}

/** Two thumbs at once: one walks, and the other looks round, raises the gun and fires. */
async function deuxPouces(lui: Joueur, noter: Noter): Promise<void> {
  const ecran = await lui.page.context().newCDPSession(lui.page)
  const poses: Doigt[] = []
  const toucher = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints = poses) =>
    ecran.send('Input.dispatchTouchEvent', { type, touchPoints })
  const poser = async (selecteur: string, id: number, dx = 0, dy = 0) => {
    const { x, y, width, height } = (await lui.page.locator(selecteur).boundingBox())!
    poses.push({ id, x: x + width / 2 + dx, y: y + height / 2 + dy })
    await toucher('touchStart')
    return poses.at(-1)!
  }
  const lever = () => toucher('touchEnd', poses.splice(-1))
  const taper = async (selecteur: string) => {
    await poser(selecteur, 2)
    await lever()
    await lui.passer(TEMPS.epauler)
  }
  const marche = () => lui.page.evaluate(() => globalThis.__player!.state.keys.has('s'))
  const cap = () => lui.page.evaluate(() => globalThis.__player!.state.explore.yaw)

  const pouce = await poser('.tac .manche', 1)
  pouce.y += 40
  await toucher('touchMove')
  const avant = await cap()
  const autre = await poser('.tac .champ', 2, 0, -100)
  autre.x += 80
  await toucher('touchMove')
  await lui.passer(0.1)
  const vu: unknown[] = [(await cap()) < avant, await marche()]
  await lever()
  await taper('.tac .vis')
  vu.push(await lui.etat(), await lui.tirer(2, () => taper('.tac .tir')), await marche())
  await lever()
  vu.push(await lui.etat())
  juger(noter, 'two thumbs walk, look, aim and fire together', vu, DEUX_POUCES)
}

async function jouer(salle: Salle, mains: SorteDeMains, partie: (lui: Joueur) => Promise<void>) {
  const { page, suivi, fermer } = await salle.poste(mains, { mains }, FENETRE)
  try {
    await page.goto(LIEU + (mains === 'tactile' ? '&tactile' : ''))
    await attendrePret(page, suivi, { delai: DELAI })
    const lui = new Joueur(page)
    await lui.jusqua(() => globalThis.__jeu!.pret)
    await partie(lui)
  } finally {
    await fermer()
  }
}
