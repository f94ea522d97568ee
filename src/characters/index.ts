// The way in for everybody who needs people. Large: pages that build them only now and then load it lazily.
export { assembleCharacter } from './workshop/assemble'
export { brancherReserve, buildCharacter, computeCharacter } from './workshop/build'
export { prepareSpec } from './workshop/wear'
