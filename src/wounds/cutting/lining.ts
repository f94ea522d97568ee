// What one sees of a body's skin from within: raw and dark. It is drawn with the skin's own geometry wherever
// the body is open.
import { BackSide, type Material, MeshLambertMaterial } from 'three'
import { PART_COLORS } from '../../characters/atlas'
import { addPatch } from '../../shared/patch'

const glsl = (rgb: readonly number[]) => `vec3(${rgb.map(x => x.toFixed(4)).join(', ')})`

/**
 * For what lies under the skin. In a smoothed picture, a triangle that is seen edge-on may get the depth that its plane
 * has a pixel further on, and show through as a speck: it is set back by as much.
 */
export function keepUnderSkin<M extends Material>(material: M): M {
  return Object.assign(material, { polygonOffset: true, polygonOffsetFactor: 1, polygonOffsetUnits: 0 })
}

let _dedans: MeshLambertMaterial | null = null

/** One for every body. Hair, hats and hems have no inside. */
export function liningMaterial(): MeshLambertMaterial {
  _dedans ??= addPatch(
    new MeshLambertMaterial({
      name: 'dedans',
      vertexColors: true,
      side: BackSide,
      // If it casts a shadow, then the skin's own.
      shadowSide: BackSide,
    }),
    {
      name: 'dedans',
      vertex: {
        after: {
          // A hand's breadth deeper than it is: in the fold of a cuff or a hem, what lies there is seen instead.
          project_vertex: `
  vec4 deeper = projectionMatrix * (mvPosition + vec4(0.03 * normalize(mvPosition.xyz), 0.0));
  gl_Position.z = deeper.z / deeper.w * gl_Position.w;
  if (distance(color.rgb, ${glsl(PART_COLORS.hair)}) < 0.02 || distance(color.rgb, ${glsl(PART_COLORS.extra)}) < 0.02)
    gl_Position = vec4(2.0, 2.0, 2.0, 1.0);`,
        },
      },
      fragment: { after: { color_fragment: 'diffuseColor.rgb = vec3(0.045, 0.009, 0.008);' } },
    },
  )
  return keepUnderSkin(_dedans)
}
