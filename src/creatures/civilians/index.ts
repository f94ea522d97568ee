// The way in for the engine and the game.
export { Civilians } from './civilians'
export { isLazy } from './lazy-shooter'
