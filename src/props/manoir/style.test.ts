import { expect, test } from 'vitest'
import { roomStyle } from './style'

test.each([
  [{ name: 'Kitchen' }, -3, { floor: 'cuisine', wall: 'pierre', ceil: 'poutres' }],
  [{ name: 'Library', kind: 'couloir' }, 0, { ceil: 'caissons', wall: 'damas vert' }],
  [{ name: 'Breach Attic', kind: 'grenier' }, 6, { ceil: 'charpente', breach: true }],
  [{ name: 'North ATTIC', kind: 'chambre' }, 6, { ceil: 'charpente', breach: false }],
  [{ kind: 'hall', floorMat: 'tapis' }, 0, { floor: 'moquette', wall: 'pierre', wains: 0 }],
  [{ kind: 'cave', floorMat: 'béton' }, -0.5, { floor: 'dalles', wall: 'rayures', ceil: 'caissons' }],
  [{ kind: 'couloir' }, 0, { floor: 'planches', ceil: 'plâtre' }],
  [{ floorMat: 'tapis' }, -3, { floor: 'dalles', ceil: 'cave' }],
  [{ floorMat: 'terre battue' }, -3, { floor: 'terre', ceil: 'cave' }],
  [
    { name: 'constructor', kind: 'toString', floorMat: '__proto__' },
    0,
    { floor: 'parquet', wall: 'rayures', wains: 1.1 },
  ],
])('%o at %s m', (room, elevation, style) => {
  expect(roomStyle(room, { elevation })).toMatchObject(style)
})
