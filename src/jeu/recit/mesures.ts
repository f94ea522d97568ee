// How far Dada reaches, when he listens to the action key, and how doors move. Metres, seconds, radians.

/** `bord`: the margin round radios and round triggers that need an item. `ami`: before whom E draws no gun. */
export const INTERACTION_RADII = {
  item: 1.5,
  contenant: 2,
  door: 2,
  npc: 1.8,
  ami: 2.5,
  bord: 0.8,
  voice: 30,
  greet: 9,
}

/** After a text or a menu, in which the action key does nothing, and after a thing taken, in which it draws no gun. */
export const REPIT = 0.5

export const LOCK_SWING = { clip: { from: 0.25, at: 1.35, to: 3.1 }, swing: 0.9, open: Math.PI / 2 }
