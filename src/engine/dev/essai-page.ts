// For tests in Node: a page of nothing but its events, with a canvas of 800 × 400 pixels that takes the mouse.
import { vi } from 'vitest'

/** Unstub the globals when the test is over. */
export function essaiPage() {
  const canvas = Object.assign(new EventTarget(), {
    classList: { toggle: vi.fn() },
    getBoundingClientRect: () => ({ left: 0, top: 0, width: 800, height: 400 }),
    requestPointerLock: vi.fn(),
  })
  const doc = Object.assign(new EventTarget(), {
    pointerLockElement: null as unknown,
    exitPointerLock: vi.fn(),
    querySelector: () => null,
  })
  const win = new EventTarget()
  vi.stubGlobal('document', doc)
  vi.stubGlobal('addEventListener', win.addEventListener.bind(win))
  const send = (to: EventTarget, type: string, fields: object = {}) => {
    const event = Object.assign(new Event(type, { cancelable: true }), fields)
    to.dispatchEvent(event)
    return event
  }
  return {
    canvas,
    doc,
    lock(on: boolean) {
      doc.pointerLockElement = on ? canvas : null
      send(doc, 'pointerlockchange')
    },
    down: (key: string, more: object = {}) => send(win, 'keydown', { key, code: '', ...more }),
    up: (key: string, code = '') => send(win, 'keyup', { key, code }),
    blur: () => send(win, 'blur'),
    click: (button = 0) => send(canvas, 'pointerdown', { button }),
    move: (fields: object) => send(canvas, 'pointermove', { movementX: 0, movementY: 0, ...fields }),
    wheel: (deltaY: number, more: object = {}) => send(canvas, 'wheel', { deltaY, deltaX: 0, ...more }),
  }
}
