// The game on the looking page.
import baptises from './planche-baptises'
import portes from './planche-portes'
import sons from './planche-sons'

export default { ...baptises, ...portes, ...sons }
