// The human skulls, the antlers and the hanging carcass of the village yards.

import { BRIC_MESHES } from './data/bric'
import { embeddedDecoder } from './format'

export const decodeBricMesh = embeddedDecoder(BRIC_MESHES)
