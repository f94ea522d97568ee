// The kit of the village's props. Whoever builds with it imports this, never the table of models above it.

export { boxAt } from '../../../shared/shapes'
export {
  around,
  facingQuad,
  hoop,
  type PartOptions,
  pin,
  QUARTER,
  revolveProfile,
  ribbed,
  SIDES,
} from '../../accessoires/formes'
export { lerpRgb } from '../../manoir-tex/couleurs'
export { mapUv } from '../../vegetation/formes'
export * from './animations'
export * from './atlas-cernes'
export * from './atlas-planches'
export * from './bois'
export * from './branches'
export * from './cierges'
export * from './collecteur'
export * from './cranes'
export * from './enseignes'
export * from './fabriques'
export * from './flaques'
export * from './formes'
export * from './matieres'
export * from './paille'
export * from './peinture'
export * from './pochoirs'
export * from './recipients'
export * from './textures-etoffes'
export * from './textures-foin'
export * from './textures-metal'
export * from './textures-vivant'
