/*
 * Exports the list of mask sculpts, which holds no entries.
 */
import type { MaskSculpt } from './forms'
export const MASK_SCULPTS: MaskSculpt[] = []
