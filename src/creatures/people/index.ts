// The way in for the engine, the game and the map viewer.
export { buildMachete, MACHETE_HOLD } from './belongings'
export { orderPeople, People, type ProjectSheets } from './people'
export { stillPose } from './routines'
export { floorId, stepAside, turnTowards } from './steering'
