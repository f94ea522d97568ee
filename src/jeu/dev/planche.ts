// The game on the looking page.
import baptises from './planche-baptises'
import portes from './planche-portes'
import racines from './planche-racines'
import sons from './planche-sons'

export default { ...baptises, ...portes, ...racines, ...sons }
