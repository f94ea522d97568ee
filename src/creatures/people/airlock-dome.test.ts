/*
 * Runs one suited walker through the dome's airlock with the real `People` update, on sloping
 * ground. The two waits follow the order of the passage: jets on near the middle, then arrival
 * inside with the jets off.
 */
import { expect, test } from 'vitest'
import { pitched, prop } from '../../props/dev/essai-camp'
import { meadow } from '../../props/dev/essai-dehors'
import { pendant } from '../dev/essai-gens'
import { groundDistance } from '../monsters/senses'
import { People } from './people'

test('somebody in a suit climbs into the built dome by himself, and is sprayed on its deck', async () => {
  const suit = {
    type: 'npc',
    x: 8,
    y: 31,
    tenue: 'combinaison',
    pose: 'marche',
    description: 'Passe par le SAS',
  }
  const map = meadow([60, 60], [prop('enceinte de verre', 30, 30, { rot: 270 }), suit], {}, x => 0.08 * x)
  const world = pitched(map)
  const people = new People(world, { build: { detail: 'ps1', textureSize: 128 } })
  await people.load()
  const [sas, [person]] = [world.sas!, people.list]
  // A result under 40 means that the condition came true before the time ran out.
  const until = (done: () => boolean) =>
    pendant(40, step => {
      people.update(step)
      return done()
    })
  expect(until(() => sas.spraying > 0)).toBeLessThan(40)
  expect(groundDistance(person, sas.mid)).toBeLessThan(0.6)
  expect(world.walkAt(person.x, person.z)).toBeGreaterThan(world.heightAt(person.x, person.z) + 0.2)
  expect(until(() => groundDistance(person, sas.in) < 0.8)).toBeLessThan(40)
  // The count returns to zero only if the spraying that was started has also been ended.
  expect(sas.spraying).toBe(0)
})
