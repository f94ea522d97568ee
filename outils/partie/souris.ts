// What people press together, in the built game and with the browser's own mouse, keys and fingers: he aims with one
// button and shoots with the other, turns as he runs, dodges, and walks with one thumb while the other shoots. Then they
// let go, and nothing may go on by itself.
import type { Page } from 'playwright-core'
import { EXPLORE } from '../../src/engine/player/pointer'
import { angleDelta } from '../../src/shared/maths'
import { attendrePret } from '../pages.mjs'
import type { Noter } from './epreuves'
import { DELAI, type Salle } from './salle'
import type { SorteDeMains } from './types'

const LIEU = 'jeu.html?chapitre=6&carte=int-essai-poste&x=5&z=7.7'
/** Open ground, with nobody near. */
const DEHORS = 'jeu.html?chapitre=6&carte=ext-essai&x=30&z=30'
const FENETRE = { width: 960, height: 540 }
const MILIEU = { x: FENETRE.width / 2, y: FENETRE.height / 2 }
const DROIT = { button: 'right' } as const
/** Milliseconds in which a page would have left. */
const DEPART = 500
/** Seconds: to raise a gun, and between two shots. */
const TEMPS = { epauler: 1, coup: 0.6 }
const DEUX_POUCES = 'true,true,true,aim+s,2,true,aim,true,true'

export class Joueur {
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

  /** While one of the map's people talks with him. */
  async ecoutant<T>(action: () => Promise<T>): Promise<T> {
    await this.page.evaluate(() => {
      const [avec] = globalThis.__player!.state.people!.list
      void globalThis.__jeu!.dire('…', { avec })
    })
    const vu = await action()
    while (await this.page.isVisible('.jeu-texte')) await this.page.keyboard.press('KeyE')
    return vu
  }

  /**
   * Pushes the mouse by so many pixels. First it is lifted and put down where the way is free: of that the game hears
   * nothing.
   */
  async pousser(droite: number, bas = 0): Promise<void> {
    const { mouse } = this.page
    const tapis = await this.page.evaluateHandle(() => {
      const element = document.body.appendChild(document.createElement('div'))
      element.style.cssText = 'position: fixed; inset: 0; z-index: 99'
      return element
    })
    await mouse.move(MILIEU.x - droite / 2, MILIEU.y - bas / 2)
    await tapis.evaluate(element => element.remove())
    await mouse.move(MILIEU.x + droite / 2, MILIEU.y + bas / 2, { steps: 5 })
    await this.passer(0.05)
  }

  /** Pushes the mouse aside. Answers for how many pixels the view turns: at once, and when all has come to rest. */
  async virer(droite: number): Promise<string> {
    const cap = () => this.page.evaluate(() => globalThis.__player!.state.camYaw)
    const avant = await cap()
    const pixels = async () => 5 * Math.round(angleDelta(await cap(), avant) / EXPLORE.sens / 5)
    await this.pousser(droite)
    const aussitot = await pixels()
    await this.passer(1.5)
    return `${aussitot}/${await pixels()}`
  }

  /** Swings the gun from side to side of the picture. Answers by how many metres that moves the camera, at most. */
  async balayer(): Promise<number> {
    const chemins: number[] = []
    for (const droite of [220, -440, 440, -440, 220]) {
      await this.pousser(droite)
      chemins.push(
        await this.page.evaluate(async () => {
          const { position } = globalThis.__player!.vp.camera
          const avant = position.clone()
          let loin = 0
          const mesurer = () => {
            loin = Math.max(loin, position.distanceTo(avant))
          }
          await __pilote.jusqua(mesurer, 1)
          return loin
        }),
      )
    }
    return Math.max(...chemins)
  }

  /** Answers by how many radians the view turns meanwhile, to and fro. */
  tourne(secondes: number): Promise<number> {
    return this.page.evaluate(async secondes => {
      const { state } = globalThis.__player!
      let [avant, chemin] = [state.camYaw, 0]
      const mesurer = () => {
        chemin += Math.abs(state.camYaw - avant)
        avant = state.camYaw
      }
      await __pilote.jusqua(mesurer, secondes)
      mesurer()
      return chemin
    }, secondes)
  }

  /** Radians from where his body, and his gun, point to what he aims at. */
  ecarts(): Promise<{ corps: number; arme: number }> {
    return this.page.evaluate(() => {
      const { state, dada } = globalThis.__player!
      const { aim, bore, rig } = state
      const { x, z } = dada!.root.position
      const corps = Math.atan2(aim.x - x, aim.z - z) - rig!.yaw
      return {
        corps: Math.abs(Math.atan2(Math.sin(corps), Math.cos(corps))),
        arme: aim.clone().sub(bore.origin).angleTo(bore.dir),
      }
    })
  }

  /** Somebody stands so many metres from him, to that side, and keeps still. */
  poster(loin: number, cote: number): Promise<void> {
    return this.page.evaluate(
      ([loin, cote]) => {
        const { state, dada, clearMonsters, spawnMonster } = globalThis.__player!
        clearMonsters()
        const { c } = Object.assign(spawnMonster(7)!, { fige: true })
        const cap = state.rig!.yaw + cote
        const { x, y, z } = dada!.root.position
        c.root.position.set(x + Math.sin(cap) * loin, y, z + Math.cos(cap) * loin)
        c.root.rotation.y = cap + Math.PI
        c.root.updateMatrixWorld(true)
      },
      [loin, cote],
    )
  }

  /** Moves the mouse until it lies on the one who stands there, and stays on him. */
  async viser(): Promise<void> {
    for (let essai = 0, dessus = 0; essai < 40 && dessus < 2; essai++) {
      const [droite, bas] = await this.page.evaluate(() => {
        const { state, vp, horde } = globalThis.__player!
        const { mouse } = state
        const { x, y, z } = state.aim
          .clone()
          .setFromMatrixPosition(horde.list[0].c.bones.spine.matrixWorld)
          .project(vp.camera)
        return z < 1 ? [x - mouse!.x, mouse!.y - y] : [1, 0]
      })
      dessus = Math.hypot(droite, bas) < 0.02 ? dessus + 1 : 0
      const pas = (ecart: number, demi: number) => Math.max(-1, Math.min(1, ecart)) * demi
      if (dessus) await this.passer(0.5)
      else await this.pousser(pas(droite, MILIEU.x), pas(bas, MILIEU.y))
    }
  }

  cliquer(): Promise<void> {
    return this.page.mouse.click(MILIEU.x, MILIEU.y)
  }

  /** Answers how many shots go off meanwhile. */
  async tires(action: () => Promise<unknown>): Promise<number> {
    const compter = () => this.page.evaluate(() => globalThis.__player!.state.shots)
    const avant = await compter()
    await action()
    return (await compter()) - avant
  }

  /** The same for so many clicks. */
  tirer(clics: number, cliquer = () => this.cliquer()): Promise<number> {
    return this.tires(async () => {
      for (let i = 0; i < clics; i++) {
        await cliquer()
        await this.passer(TEMPS.coup)
      }
    })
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
        await lui.pousser(400)
        await lui.passer(0.5)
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

/** What comes of it, out of doors. */
const SUITES: typeof GESTES = [
  [
    'the same push turns the view by as much, and at once: with the gun stowed, drawn, and past the edge of the aim',
    async lui => {
      const vu: unknown[] = []
      for (const fenetre of [{ width: 1720, height: 720 }, FENETRE]) {
        await lui.page.setViewportSize(fenetre)
        await lui.page.keyboard.press('KeyE')
        vu.push(await lui.virer(800), await lui.virer(-300))
        await lui.page.keyboard.press('Digit1')
        await lui.passer(TEMPS.epauler)
        vu.push(await lui.virer(800), await lui.virer(-300))
        await lui.enVisant(async () => {
          await lui.pousser(fenetre.width / 2)
          vu.push(await lui.virer(800))
        })
      }
      return vu
    },
    Array(2).fill('800/800,-300/-300,800/800,-300/-300,800/800').join(),
  ],
  [
    'he turns after the view, with his gun, and then both lie still',
    async lui => {
      await lui.pousser(300)
      await lui.passer(1)
      const { corps, arme } = await lui.ecarts()
      return [corps < 0.2, arme < 0.1, (await lui.tourne(2)) < 0.01]
    },
    'true,true,true',
  ],
  [
    'while he aims, the picture keeps its place, and the rifle its scope, until a push against the side',
    async lui => {
      const vu: unknown[] = []
      for (const arme of ['Digit1', 'Digit3']) {
        await lui.page.keyboard.press(arme)
        await lui.passer(3)
        await lui.enVisant(async () => {
          vu.push((await lui.balayer()) < 0.3, (await lui.tourne(1)) < 0.01)
          vu.push(await lui.page.evaluate(() => Math.round(globalThis.__player!.state.scope)))
          vu.push((await lui.ecarts()).arme < 0.1)
        })
      }
      return vu
    },
    'true,true,0,true,true,true,1,true',
  ],
  [
    'he walks straight back, with his gun drawn and stowed',
    async lui => {
      const vu: unknown[] = []
      await lui.tourne(2)
      for (const arme of ['Digit1', 'KeyE']) {
        await lui.page.keyboard.press(arme)
        vu.push((await lui.tenant(['KeyS'], () => lui.tourne(6))) < 0.01, (await lui.tourne(4)) < 0.01)
      }
      return vu
    },
    'true,true,true,true',
  ],
  [
    'he hits who stands at arm’s length, before him and beside him',
    async lui => {
      await lui.page.keyboard.press('Digit1')
      await lui.passer(TEMPS.epauler)
      const vu: unknown[] = []
      for (const [loin, cote] of [
        [0.5, 0],
        [0.7, 1.5],
        [0.7, -1.5],
      ]) {
        await lui.poster(loin, cote)
        await lui.viser()
        const toucher = async () => {
          await lui.tirer(1)
          return lui.page.evaluate(
            () => globalThis.__player!.state.focus === globalThis.__player!.horde.list[0].shooter,
          )
        }
        vu.push(await toucher())
        await lui.poster(loin, cote)
        vu.push(
          await lui.enVisant(async () => {
            await lui.viser()
            return toucher()
          }),
        )
      }
      await lui.page.evaluate(() => globalThis.__player!.clearMonsters())
      return vu
    },
    'true,true,true,true,true,true',
  ],
  [
    'a click just before the gun is there goes off once, and none that came long before',
    async lui => {
      const vu: unknown[] = []
      for (const [arme, presque] of [
        ['Digit4', 0],
        ['Digit1', 0.8],
      ] as const) {
        await lui.page.keyboard.press(arme)
        await lui.jusqua(() => globalThis.__player!.state.weapon === globalThis.__player!.state.want)
        vu.push(
          await lui.tires(async () => {
            while ((await lui.page.evaluate(() => globalThis.__player!.state.draw)) < presque)
              await lui.passer(0.05)
            for (const _ of [0, 1]) await lui.cliquer()
            await lui.passer(3)
          }),
        )
      }
      return vu
    },
    '0,1',
  ],
  [
    'the click that closes a text is no shot, and what the mouse did before it turns nothing',
    async lui => {
      await lui.page.evaluate(() => void globalThis.__jeu!.ui.texte('…'))
      await lui.passer(0.1)
      const vue = await lui.virer(400)
      const tires = await lui.tires(async () => {
        while (await lui.page.isVisible('.jeu-texte')) await lui.cliquer()
        await lui.passer(1)
      })
      return [tires, await lui.tirer(1), vue, await lui.tourne(1)]
    },
    '0,1,0/0,0',
  ],
  [
    'for a text he comes to a stand and breathes, and then he runs on',
    lui =>
      lui.tenant(['ShiftLeft', 'KeyW'], async () => {
        await lui.passer(1)
        await lui.page.evaluate(() => void globalThis.__jeu!.ui.texte('…'))
        await lui.passer(1.5)
        const vu: unknown[] = await lui.page.evaluate(async () => {
          const { state, dada } = globalThis.__player!
          const ou = (nom: string) => state.aim.clone().setFromMatrixPosition(dada!.bones[nom].matrixWorld)
          const pieds = Math.abs(ou('foot.L').y - ou('foot.R').y)
          const avant = ou('head')
          let souffle = 0
          await __pilote.jusqua(() => {
            souffle = Math.max(souffle, ou('head').distanceTo(avant))
          }, 2)
          return [state.gait, pieds < 0.05, souffle > 0.002 && souffle < 0.05]
        })
        while (await lui.page.isVisible('.jeu-texte')) await lui.page.keyboard.press('KeyE')
        return [...vu, await lui.jusqua(() => globalThis.__player!.state.gait === 'run', 0.5)]
      }),
    'idle,true,true,true',
  ],
  [
    'while somebody talks the view rests, and no scope hides him; whoever still aims has it back',
    async lui => {
      const lunette = () => lui.page.evaluate(() => Math.round(globalThis.__player!.state.scope))
      await lui.page.keyboard.press('Digit3')
      await lui.passer(3)
      await lui.enVisant(() => lui.pousser(200))
      const vu: unknown[] = [await lui.ecoutant(async () => (await lui.tourne(3)) < 0.6)]
      vu.push((await lui.tourne(1)) < 0.01)
      await lui.enVisant(async () => {
        await lui.passer(1)
        vu.push(await lunette())
        await lui.ecoutant(async () => {
          await lui.passer(1)
          vu.push(await lunette())
        })
        await lui.passer(1)
        vu.push(await lunette())
      })
      return vu
    },
    'true,true,1,0,1',
  ],
  [
    'Escape pauses at once, and whoever resumes has the mouse again',
    async lui => {
      const { page } = lui
      const capture = () => page.evaluate(() => !!document.pointerLockElement)
      const vu = [await capture()]
      await page.keyboard.press('Escape')
      await lui.passer(0.05)
      vu.push(await page.isVisible('.jeu-menu'), await capture())
      await page.click('.jeu-menu button')
      await lui.passer(0.05)
      return [...vu, await capture()]
    },
    'true,true,false,true',
  ],
]

function juger(noter: Noter, quoi: string, vu: unknown[], attendu: string): void {
  const reussi = vu.join() === attendu
  noter(`hands: ${quoi}`, reussi, reussi ? '' : vu.join())
}

/** `noter(name, passed, detail)` hears of each. */
export async function appuyerEnsemble(salle: Salle, noter: Noter): Promise<void> {
  for (const [lieu, gestes] of [
    [LIEU, GESTES],
    [DEHORS, SUITES],
  ] as const)
    await jouer(salle, 'clavier', lieu, async lui => {
      // The first click takes the mouse.
      await lui.cliquer()
      await lui.page.keyboard.press('Digit1')
      await lui.jusqua(() => globalThis.__player!.state.draw === 1)
      for (const [quoi, faire, attendu] of gestes) juger(noter, quoi, await faire(lui), attendu)
    })
  await jouer(salle, 'tactile', `${LIEU}&tactile`, lui => deuxPouces(lui, noter))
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
  const vue = () => lui.page.evaluate(() => globalThis.__player!.state.camYaw)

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
  const regarde = await vue()
  await taper('.tac .tir')
  vu.push(Math.abs((await vue()) - regarde) < 0.05)
  await taper('.tac .vis')
  vu.push(await lui.etat(), await lui.tirer(2, () => taper('.tac .tir')), await marche())
  await lever()
  vu.push(await lui.etat())
  await taper('.tac .vis')
  const regard = await poser('.tac .champ', 2, -100, -100)
  regard.x += 200
  await toucher('touchMove')
  vu.push((await lui.tourne(1)) > 0.5)
  await lever()
  await lui.passer(1)
  vu.push((await lui.tourne(1)) < 0.01)
  juger(
    noter,
    'two thumbs walk, look, draw, aim and fire together, and turn him no longer than they lie there',
    vu,
    DEUX_POUCES,
  )
}

export async function jouer(
  salle: Salle,
  mains: SorteDeMains,
  lieu: string,
  partie: (lui: Joueur) => Promise<void>,
): Promise<void> {
  const { page, suivi, fermer } = await salle.poste(mains, { mains }, FENETRE)
  try {
    await page.goto(lieu)
    await attendrePret(page, suivi, { delai: DELAI })
    const lui = new Joueur(page)
    await lui.jusqua(() => globalThis.__jeu?.pret ?? true)
    await partie(lui)
    if (suivi.erreurs) throw new Error(`the page had errors. The first: ${suivi.premiere}`)
  } finally {
    await fermer()
  }
}
