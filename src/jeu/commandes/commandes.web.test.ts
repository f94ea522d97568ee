import { Vector2 } from 'three'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { gameAtChapter } from '../etat/partie'
import { bloc, touche } from '../interface/elements'
import { bouton } from '../interface/libelles'
import { GameUi } from '../interface/ui'
import type { Jeu } from '../types'
import { GamepadController } from './manette'
import { lireBoutons, PAD_BUTTONS, type PadButton } from './manette-lecture'
import { surveillerSouris } from './souris'
import { joystickKeys, TouchControls } from './tactile'

const STEP = 0.01
let fin: AbortController

beforeEach(() => {
  fin = new AbortController()
  // The tests step the controllers themselves.
  vi.spyOn(window, 'requestAnimationFrame').mockReturnValue(0)
  // Controllers live as long as their page: these must stop listening with their test.
  const ecouter = window.addEventListener.bind(window)
  vi.spyOn(window, 'addEventListener').mockImplementation((type, listener, options) =>
    ecouter(type, listener, {
      ...(typeof options === 'object' ? options : { capture: options }),
      signal: fin.signal,
    }),
  )
})
afterEach(() => {
  fin.abort()
  vi.restoreAllMocks()
  document.body.replaceChildren()
  document.body.className = ''
  sessionStorage.clear()
})

function partie() {
  const canvas = document.body.appendChild(document.createElement('canvas'))
  const state = {
    mode: 'ready',
    want: 'pistol',
    weapon: 'pistol',
    shots: 0,
    scope: 0,
    camYaw: 0,
    mouse: new Vector2(),
    time: 0,
    keys: new Set<string>(),
    rig: { yaw: 0 },
    explore: { yaw: 0, pitch: 0 },
    manche: null,
  }
  const life = { hp: 100, dead: false, infest: { held: false } }
  const [notes, recus] = [[] as string[], [] as string[]]
  const P = {
    state,
    life,
    moves: { crouch: false },
    vp: { renderer: { domElement: canvas } },
    note: (texte: string) => notes.push(texte),
    setMode: (mode: string) => (state.mode = mode),
  }
  const ui = new GameUi()
  const jeu = { P, ui, p: gameAtChapter(4), pret: true, pause: vi.fn(), sound: { unlock: vi.fn() } }
  const ecouter = (event: KeyboardEvent) =>
    ui.open ? ui.open.key(event) : recus.push((event.altKey ? 'alt+' : '') + event.key)
  addEventListener('keydown', ecouter)
  canvas.addEventListener('pointerdown', ({ button }) => {
    recus.push(`clic ${button}`)
    if (button === 2) state.mode = state.mode === 'aim' ? 'ready' : 'aim'
  })
  return { jeu: jeu as unknown as Jeu, ui, state, life, notes, recus }
}

function avecManette(id = 'Xbox pad') {
  const essai = partie()
  const playEffect = vi.fn(async () => {})
  const buttons = Array.from({ length: 16 }, () => ({ pressed: false, value: 0 }))
  const pad = {
    id,
    index: 0,
    connected: true,
    mapping: 'standard',
    buttons,
    axes: [0, 0, 0, 0],
    vibrationActuator: { playEffect },
  }
  vi.spyOn(navigator, 'getGamepads').mockReturnValue([pad as unknown as Gamepad])
  const manette = new GamepadController({ ui: essai.ui, jeu: essai.jeu })
  const passer = (secondes = STEP) => {
    for (let t = STEP / 2; t < secondes; t += STEP) manette.image(STEP)
  }
  const tenir = (nom: PadButton, value = 1) => {
    buttons[PAD_BUTTONS[nom]] = { pressed: value > 0, value }
    passer()
  }
  const presser = (...noms: PadButton[]) => {
    for (const nom of noms) for (const value of [1, 0]) tenir(nom, value)
  }
  const pousser = (x: number, y: number) => {
    pad.axes.splice(0, 2, x, y)
    passer()
  }
  presser('r3')
  return { ...essai, pad, playEffect, passer, tenir, presser, pousser }
}

describe('a pad', () => {
  it('has triggers that hold on until they are well released', () => {
    let avant: boolean[] = []
    const etats = [0.45, 0.55, 0.36, 0.35].map(value => {
      const buttons = Array.from({ length: 16 }, () => ({ value, pressed: true, touched: true }))
      avant = lireBoutons({ buttons, axes: [], mapping: 'standard' }, avant)
      return avant[PAD_BUTTONS.lt]
    })
    expect(etats).toEqual([false, true, true, false])
  })

  it('shows its own signs from its first press, and is announced once in a sitting', () => {
    const { notes } = avecManette('DualSense 054c')
    expect([document.body.classList.contains('manette'), bouton('a'), notes]).toEqual([
      true,
      '✕',
      ['Manette connectée'],
    ])
    expect(avecManette('DualSense 054c').notes).toEqual([])
  })

  it('is still in hand on the next page: its stick walks, and starts the sound, before any button is pressed', () => {
    const { pad } = avecManette()
    document.body.className = ''
    const { jeu, ui, state } = partie()
    pad.axes[1] = -1
    const manette = new GamepadController({ ui, jeu })
    for (let image = 0; image < 3; image++) manette.image(STEP)
    expect([document.body.className, state.manche]).toMatchObject(['manette', { f: 1 }])
    expect(jeu.sound.unlock).toHaveBeenCalledOnce()
  })

  it('walks, runs near the rim, and goes on running a little below it', () => {
    const { pousser, state } = avecManette()
    const court = [0.85, 0.95, 0.85, 0.79].map(force => {
      pousser(0, -(0.18 + 0.82 * force))
      return state.keys.has('shift')
    })
    expect(court).toEqual([false, true, true, false])
    expect(state.manche).toMatchObject({ f: expect.closeTo(0.79) })
  })

  it.each<[string, [number, number], PadButton[], string[]]>([
    ['acts, lights and opens the bag', [0, 0], ['a', 'x', 'y', 'l3'], ['e', 'f', 'Tab', 'c']],
    ['goes round the weapons', [0, 0], ['rb', 'lb'], ['3', '4']],
    ['aims while the trigger is held, and fires', [0, 0], ['lt', 'rt'], ['clic 2', 'clic 2', 'clic 0']],
    ['jumps ahead', [0, -1], ['b'], [' ']],
    ['dodges to the side', [-1, 0], ['b'], ['alt+a']],
  ])('%s', (_, stick, boutons, attendus) => {
    const { pousser, presser, recus } = avecManette()
    pousser(...stick)
    presser(...boutons)
    expect(recus).toEqual(attendus)
  })

  it('draws before it fires, and does not fire an empty gun', () => {
    const { presser, state, jeu, recus, notes } = avecManette()
    state.mode = 'holster'
    jeu.p.munitions.pistol = 0
    presser('rt', 'rt')
    expect([state.mode, recus, notes.at(-1)]).toEqual(['ready', [], 'Plus de munitions (9 mm)'])
  })

  it('struggles once for each change of side, and rumbles when Dada is seized or hurt', () => {
    const { pousser, presser, life, recus, state, playEffect, passer } = avecManette()
    life.infest.held = true
    for (const x of [-1, -1, 1, 1, -1]) pousser(x, 0)
    presser('rb')
    life.hp -= 10
    passer()
    expect([recus, state.manche]).toEqual([['a', 'd', 'a'], null])
    expect(playEffect.mock.calls.map((appel: unknown[]) => appel[1])).toMatchObject([
      { duration: 260 },
      { duration: 230, strongMagnitude: 0.8 },
    ])
  })

  it('repeats a held direction in a menu, but not one that was held when it opened', async () => {
    const { ui, tenir, passer, presser } = avecManette()
    tenir('bas')
    const choix = ui.menu<number>((panneau, close) => {
      for (let i = 0; i < 5; i++)
        panneau.append(
          bloc(
            '',
            touche(String(i), () => close(i)),
          ),
        )
    })
    const choisis: (string | null | undefined)[] = []
    const apres = (secondes: number) => {
      passer(secondes)
      choisis.push(document.querySelector('.man-choisi')?.textContent)
    }
    apres(1)
    tenir('bas', 0)
    tenir('bas')
    for (const secondes of [0.36, 0.04, 0.08, 0.04]) apres(secondes)
    expect(choisis).toEqual(['0', '1', '2', '2', '3'])
    tenir('bas', 0)
    presser('bas', 'bas', 'haut', 'a')
    expect(await choix).toBe(4)
  })

  it('turns the view no further once a text has opened', () => {
    const { pad, passer, state, ui } = avecManette()
    pad.axes.splice(2, 2, 1, 1)
    passer(0.5)
    expect(state.mouse.x).toBeGreaterThan(0.5)
    void ui.texte('…')
    passer()
    expect([state.mouse.x < 0.1, state.mouse.y >= -0.6]).toEqual([true, true])
  })

  it('pauses the game when it is pulled out, and lets go of all that it held', () => {
    const { pad, tenir, pousser, state, jeu, notes } = avecManette()
    pousser(0, -1)
    tenir('lt')
    dispatchEvent(Object.assign(new Event('gamepaddisconnected'), { gamepad: pad }))
    expect([state.manche, state.keys.size, state.mode, notes.at(-1)]).toEqual([
      null,
      0,
      'ready',
      'Manette débranchée',
    ])
    expect(jeu.pause).toHaveBeenCalledOnce()
  })
})

describe('a captured mouse', () => {
  it.each([
    [1, 'in play', {}],
    [0, 'while a pad is in hand', { manette: { active: true } }],
    [0, 'on a touch screen', { tactile: {} }],
    [0, 'in a cinematic', { cine: {} }],
    [0, 'under a menu', { ui: { open: {} } }],
    [0, 'as the page leaves', { pret: false }],
  ])('pauses %d times when it is lost %s', (fois, _, etat) => {
    const jeu = Object.assign(partie().jeu, { manette: { active: false } }, etat) as Jeu
    surveillerSouris(jeu)
    document.dispatchEvent(new Event('pointerlockchange'))
    expect(jeu.pause).toHaveBeenCalledTimes(fois)
  })

  it.each([
    [1, 'in play', {}],
    [0, 'while a text is read', { ui: { open: { kind: 'texte' } } }],
    [1, 'while a text turns the view', { ui: { open: { kind: 'texte' } }, montre: true }],
    [0, 'under a menu', { ui: { open: { kind: 'menu' } } }],
  ])('turns the view %d times %s', (fois, _, etat) => {
    const jeu = Object.assign(partie().jeu, { pret: true, manette: { active: true } }, etat) as Jeu
    const toile = jeu.P.vp.renderer.domElement
    surveillerSouris(jeu)
    const vue = vi.fn()
    toile.addEventListener('pointermove', vue)
    toile.dispatchEvent(new PointerEvent('pointermove'))
    expect(vue).toHaveBeenCalledTimes(fois)
  })

  it('lets a gesture come to its end before it pauses', () => {
    const jeu = Object.assign(partie().jeu, { manette: { active: false }, busy: true }) as Jeu
    surveillerSouris(jeu)
    document.dispatchEvent(new Event('pointerlockchange'))
    expect(jeu.pause).not.toHaveBeenCalled()
    jeu.busy = false
    vi.mocked(requestAnimationFrame).mock.calls.at(-1)![0](0)
    expect(jeu.pause).toHaveBeenCalledOnce()
  })
})

describe('a touch screen', () => {
  it.each([
    [10, 0, []],
    [0, -40, ['w']],
    [42.5, -42.5, ['w', 'd', 'shift']],
    [-200, 0, ['a', 'shift']],
    [-30, 30, ['s', 'a']],
  ])('a finger at %d, %d from the joystick’s middle holds %j', (dx, dy, keys) => {
    expect(joystickKeys(dx, dy)).toEqual(keys)
  })

  it('declines the click that would follow a tap onto the menu that the tap has opened', () => {
    const { jeu } = partie()
    const { root } = new TouchControls(jeu)
    const leve = (cible: Element) =>
      cible.dispatchEvent(new Event('touchend', { bubbles: true, cancelable: true }))
    expect([root.querySelector('.act')!, jeu.P.vp.renderer.domElement, document.body].map(leve)).toEqual([
      false,
      false,
      true,
    ])
  })

  it('walks with one finger while another turns the camera, and stops when the first is lifted', () => {
    const { jeu, state } = partie()
    const { root } = new TouchControls(jeu)
    const doigt = (cible: string, type: string, pointerId: number, dx: number, dy: number) => {
      const element = root.querySelector(cible)!
      const { left, right, top, bottom } = element.getBoundingClientRect()
      element.dispatchEvent(
        new PointerEvent(type, {
          pointerId,
          clientX: (left + right) / 2 + dx,
          clientY: (top + bottom) / 2 + dy,
        }),
      )
    }
    state.mode = 'holster'
    doigt('.manche', 'pointerdown', 1, 0, -40)
    doigt('.manche', 'pointerdown', 3, 0, 40)
    doigt('.champ', 'pointerdown', 2, 0, 0)
    doigt('.champ', 'pointermove', 2, 100, 0)
    expect([[...state.keys], state.explore.yaw]).toEqual([['w'], expect.closeTo(-0.65)])
    doigt('.manche', 'pointerup', 1, 0, -40)
    expect(state.keys.size).toBe(0)
  })
})
