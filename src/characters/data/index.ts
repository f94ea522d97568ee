// The flesh of the game's people, as data: everybody is blended and stretched from it.
//
//   BODY_TEMPLATES  male, female, raw: { height, joints, parts[kind]: { t0, t1, rings: { t, c, r }[] } }
//   PART_MESHES     15 low-poly skins by segment name: { v: (t, θ, k) triples, g: corner groups, tri }
//   PART_SEAMS      the corners that two of them have in common
//   HAND_IMAGE      the picture laid on the hands, with a texture coordinate for every hand vertex
//   RELIEF_MAPS     orlan (man), maevy (woman): grey maps by part, read through ../relief
//
// All of it comes out of outils/corps/generer.ts, where both bodies are modelled in clay.
export { BODY_TEMPLATES } from './body-templates'
export type { HandImage, ReliefFigure, ReliefMap } from './forms'
export { HAND_IMAGE } from './hand-image'
export { PART_MESHES } from './part-meshes'
export { PART_SEAMS } from './part-seams'
export { RELIEF_MAPS } from './relief-maps'
