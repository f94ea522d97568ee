// Read before every test file. Sprays, falls and debris draw on `Math.random`: under test it is seeded by the
// test's name, so that what fails once fails again. `VITE_HASARD=<any text>` tries other draws.
import { beforeEach } from 'vitest'
import { rngOf } from '../src/shared/random'

beforeEach(({ task }) => {
  Math.random = rngOf(`${task.name}${import.meta.env.VITE_HASARD ?? ''}`)
})
