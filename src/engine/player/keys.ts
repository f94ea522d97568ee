// What the keyboard's keys are to the game, on whatever layout.
import type { HeldKey, Side } from '../types'

/** By what the key writes, so that QWERTY and AZERTY both work. */
export const MOVE_KEYS: ReadonlyMap<string, HeldKey> = new Map([
  ['w', 'w'],
  ['a', 'a'],
  ['s', 's'],
  ['d', 'd'],
  ['z', 'w'],
  ['q', 'a'],
  ['arrowup', 'w'],
  ['arrowleft', 'a'],
  ['arrowdown', 's'],
  ['arrowright', 'd'],
  ['shift', 'shift'],
])
/** To his left and to his right: they break a monster's hold, and with Alt he dodges. */
export const SIDE_KEYS: ReadonlyMap<string, Side> = new Map([
  ['a', 'L'],
  ['q', 'L'],
  ['arrowleft', 'L'],
  ['d', 'R'],
  ['arrowright', 'R'],
])
/** The digits are the keys of the guns, whatever Shift or AZERTY make them write. */
const GUN_KEY = /^Digit([1-4])$/
const LETTER_KEY = /^Key([A-Z])$/
/** Letters that do something in the game, or on the target range. */
const GAME_LETTERS = /^[acdefhimnpqrswxz]$/

/** What a key writes, in lower case. A Greek or Cyrillic one, which writes none of the game's letters, counts by its place. */
export function keyName({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>): string {
  const name = key.toLowerCase()
  const place = name.length === 1 && !GAME_LETTERS.test(name) && LETTER_KEY.exec(code)?.[1].toLowerCase()
  return GUN_KEY.exec(code)?.[1] ?? (place || name)
}
