/*
 * Simulates attackers round one prey in fixed steps and checks the order in which Blows lets them
 * strike.
 */
import { expect, test } from 'vitest'
import { Blows } from './blows'

const STEP = 1 / 30

/** Each is ready again so long after his blow; tells who struck, in order. */
function cerner(
  attackers: { name: string; pause: number; lands?: number; until?: number }[],
  seconds: number,
) {
  const blows = new Blows()
  const ready = new Map(attackers.map(one => [one, 0]))
  const struck: string[] = []
  for (let t = 0; t < seconds; t += STEP) {
    blows.update(STEP)
    for (const one of attackers) {
      if (t < ready.get(one)! || t > (one.until ?? Infinity)) continue
      if (!blows.take('dada', one, one.lands)) continue
      struck.push(one.name)
      ready.set(one, t + one.pause)
    }
  }
  return struck.join('')
}

test('of four round him each strikes in his turn, also one whose blow lands at once', () => {
  const [a, b, c, d] = [...'abcd'].map(name => ({ name, pause: 1.6, lands: 0.5 }))
  // Blows land 1.1 s apart, so ten fit in: at about 0, 1.1, 2.2 and so on to 9.9.
  expect(cerner([a, b, c, d], 11)).toBe('abcdabcdab')
  // With no lead time c has to wait 0.5 s longer than the others, but having asked longest he
  // isn't overtaken.
  expect(cerner([a, b, { ...c, lands: 0 }], 9)).toMatch(/^(abc)+a?b?$/)
})

test('one who has left holds nobody up', () => {
  const [a, b] = [...'ab'].map(name => ({ name, pause: 0.5 }))
  // b's last request, near 0.9, holds a up until about 1.2; then come 2.3 and 3.4, four blows with
  // the first at 0.
  expect(cerner([a, { ...b, until: 0.9 }], 4)).toBe('aaaa')
})
