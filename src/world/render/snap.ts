// The retro vertex snap: corners jump from pixel to pixel, as on consoles without sub-pixel precision.
// Nearly every material of the world passes through here.

import { type Material, Vector2 } from 'three'
import { addPatch, isUnpatched, patchNames, type ShaderPatch, SNAP_PATCH } from '../../shared/patch'
import './bump'

/**
 * Snap cells per unit of normalised device coordinates: half the drawing buffer puts corners on whole pixels.
 * (0, 0) is off. Who draws into a target of another size sets it for that while, and puts it back.
 */
export const retroSnapUniform = { value: new Vector2(0, 0) }

const _jamais = { value: new Vector2(0, 0) }

const snapPatch = (uSnap: { value: Vector2 }): ShaderPatch => ({
  name: SNAP_PATCH,
  uniforms: { uSnap },
  vertex: {
    declare: 'uniform vec2 uSnap;',
    after: {
      project_vertex: /* glsl */ `
if (uSnap.x > 0.0) {
  gl_Position.xy = floor(gl_Position.xy / gl_Position.w * uSnap + 0.5) / uSnap * gl_Position.w;
}`,
    },
  },
})

const SNAP = snapPatch(retroSnapUniform)
const SNAP_ETEINT = snapPatch(_jamais)

/** The same material, snapping to the shared grid. Takes the place of a hook that was set by hand. */
export function applyRetroSnap<M extends Material>(material: M): M {
  return addPatch(material, SNAP)
}

/**
 * The same material, compiled to the snapped materials' very program, though it never snaps: fewer programs.
 * A material that has a patch or a program key of its own stays as it is.
 */
export function applyRetroSnapShared<M extends Material>(material: M): M {
  return isUnpatched(material) ? addPatch(material, SNAP_ETEINT) : material
}

/** True when the snap is the only change to the material's shader, so that it may be merged with its like. */
export function isOnlySnapped(material: Material): boolean {
  const names = patchNames(material)
  return names.length === 1 && names[0] === SNAP_PATCH
}
