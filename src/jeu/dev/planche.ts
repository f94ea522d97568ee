// The game on the looking page.
import baptises from './planche-baptises'
import sons from './planche-sons'

export default { ...baptises, ...sons }
