// What a thing sounds and splinters like when it is hit, told by the name of its first material. Whoever names a
// material chooses with it: bullets leave holes and chips of that kind, footsteps and the creatures' eyes ask too.

/** The first row that has a part of the name wins; any other name is stone. */
const SURFACES = [
  ['bois', ['bark', 'wood', 'boards', 'logs', 'planks', 'bois', 'siding']],
  ['météore', ['meteor']],
  // eyes see through it, and bullets leave no hole
  ['feuillage', ['card', 'needles', 'leaf', 'leaves', 'grass', 'feuill']],
  ['terre', ['motte', 'bourrelet', 'terre', 'sous-bois', 'dirt']],
  ['métal', ['metal', 'rail', 'carross']],
] as const

export type Surface = (typeof SURFACES)[number][0] | 'pierre'

export function surfaceOf(materialName: string | undefined): Surface {
  if (!materialName) return 'pierre'
  return SURFACES.find(([, parts]) => parts.some(part => materialName.includes(part)))?.[0] ?? 'pierre'
}
