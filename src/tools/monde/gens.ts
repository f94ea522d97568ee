// All that the viewer needs to show people. Large, so it is only loaded through `loadCharacterModules`.
export { buildCharacter } from '../../characters'
export { applyPose } from '../../characters/motion/anim'
export { randomSpec } from '../../characters/random-spec'
export { normalizeSpec } from '../../characters/spec'
export { shadowed } from '../../creatures/people/belongings'
export { People } from '../../creatures/people/people'
