// Every map that is made in code.
import type { MapDocument } from '../../src/world/types'
import { clairiere } from './clairiere'
import { ferme } from './ferme'
import { maison } from './maison'

export const CARTES: readonly (() => MapDocument)[] = [clairiere, ferme, maison]
