// The bones inside a body that can be hurt: laid out once for each character, drawn as one mesh that channels
// cut, and asked where bone is and where organs may lie.
import {
  Box3,
  type BufferGeometry,
  Color,
  DoubleSide,
  MeshLambertMaterial,
  SkinnedMesh,
  type Vector3,
} from 'three'
import { BONE_INDEX } from '../../characters/rig'
import type { Character } from '../../characters/types'
import { addPatch } from '../../shared/patch'
import { bloodFilm } from '../blood/blood-film'
import { holePrism } from '../cutting/prism'
import { boundAsBody } from '../cutting/skin'
import { CHANNEL_RADIUS } from '../measures'
import type { HolePrism, InteriorPart, Steps } from '../types'
import { followSkin } from './bone-follow'
import { type BoneTube, fitTube, skeletonGeometry, tubeSolidContains } from './bone-tube'
import { type BodyCavities, layoutCavities } from './cavities'
import { Layout } from './skeleton-layout'
import { fleshJoints, layoutArms, layoutLegs } from './skeleton-limbs'
import {
  finishSkull,
  layoutHead,
  layoutPelvis,
  layoutRibs,
  layoutShoulders,
  layoutSpine,
} from './skeleton-trunk'
import { bodyShells, type SkinOwner } from './skin-depth'
import { runToEnd } from './slices'

/** The marrow side, seen where a bone is broken. */
const BONE_BACK_COLOR = '#b8705e'
/** Fitting a tube costs thousands of questions to the skin: so many before the owner may go on. */
const TUBES_A_STEP = 24
/** How often the film of blood repeats in a metre. */
const FILM_TILES = '8.0'
const TORSO_BONES = new Set(['spine', 'breast.L', 'breast.R'].map(bone => BONE_INDEX[bone]!))

export interface SkeletonLayout {
  /** In the order in which they were laid out; the skull's hollow is last. */
  tubes: BoneTube[]
  cavities: BodyCavities
}

type SkeletonOwner = SkinOwner & Pick<Character, 'spec'>

const _layouts = new WeakMap<SkeletonOwner, SkeletonLayout>()

export function* skeletonLayout(character: SkeletonOwner): Steps<SkeletonLayout> {
  const known = _layouts.get(character)
  if (known) return known
  const { rig, spec } = character
  const s = rig.H / 1.78
  const layout = new Layout(fleshJoints(character), bodyShells(character), s, s * (1 - 0.07 * spec.body.sex))
  yield
  const skull = layoutHead(layout)
  yield
  const spine = layoutSpine(layout, skull)
  yield
  const cage = layoutRibs(layout, spine)
  yield
  layoutShoulders(layout, spine, cage)
  yield
  layoutPelvis(layout, spine)
  yield
  layoutArms(layout, character)
  yield
  layoutLegs(layout, character)
  yield
  for (const [i, tube] of layout.tubes.entries()) {
    fitTube(tube)
    if (i % TUBES_A_STEP === TUBES_A_STEP - 1) yield
  }
  const hollow = finishSkull(layout, skull)
  yield
  const cavities = yield* layoutCavities(layout, hollow, spine, cage)
  const result = { tubes: layout.tubes, cavities }
  _layouts.set(character, result)
  return result
}

/** All at once when the layout isn't there yet. */
export function skeletonCavities(character: SkeletonOwner): BodyCavities {
  return runToEnd(skeletonLayout(character)).cavities
}

/** An interior builder: the damage model runs it slice by slice. */
export function* buildSkeletonInterior(character: Character): Steps<InteriorPart[]> {
  const { tubes } = yield* skeletonLayout(character)
  yield
  const built = skeletonGeometry(tubes)
  yield
  followSkin(built, character.mesh.geometry, character.rig.J)
  const mesh = boundAsBody(new SkinnedMesh<BufferGeometry, MeshLambertMaterial>(built, boneMaterial()))
  mesh.name = 'squelette'
  mesh.frustumCulled = false
  mesh.userData.triangles = built.attributes.position!.count / 3
  mesh.bind(character.skeleton, character.mesh.bindMatrix)

  const solid = tubes.filter(tube => !tube.inv)
  const box = solid.reduce((all, tube) => all.union(tube.box), new Box3())
  const inside = (p: Vector3) => box.containsPoint(p) && solid.some(tube => tubeSolidContains(tube, p, 0.004))
  const dispose = () => {
    if (mesh.geometry !== built) mesh.geometry.dispose()
    built.dispose()
  }
  return [{ name: 'squelette', mesh, inside, cutPrisms: skeletonCutPrism, dispose }]
}

/** Only the largest calibre breaks what holds the trunk, and then less than it tears the flesh. */
export function skeletonCutPrism(prism: HolePrism): HolePrism | null {
  const { hole, bones } = prism
  if (!bones.some(bone => TORSO_BONES.has(bone))) return prism
  if (hole.bridge || hole.r / CHANNEL_RADIUS < 3.5) return null
  return holePrism({ ...hole, r: 0.3 * hole.r, rOut: 0.3 * (hole.rOut ?? hole.r) })
}

let _os: MeshLambertMaterial | null = null

/** One for every skeleton. Who sees it looks through a wound, so blood runs down it. */
export function boneMaterial(): MeshLambertMaterial {
  const { r, g, b } = new Color(BONE_BACK_COLOR)
  _os ??= addPatch(new MeshLambertMaterial({ name: 'os', vertexColors: true, side: DoubleSide }), {
    name: 'os',
    uniforms: { uSang: { value: bloodFilm() } },
    vertex: {
      declare: 'varying vec3 vRepos;',
      after: { begin_vertex: 'vRepos = position;' },
    },
    fragment: {
      declare: 'uniform sampler2D uSang;\nvarying vec3 vRepos;',
      after: {
        color_fragment: `
  if (gl_FrontFacing) {
    vec3 film = texture2D(uSang, vec2(vRepos.x + vRepos.z, -vRepos.y) * ${FILM_TILES}).rgb;
    // Nowhere clean, yet thin enough for the bone to be told from the flesh around it.
    diffuseColor.rgb *= mix(vec3(1.0, 0.86, 0.74), film * vec3(1.0, 0.78, 0.66), 0.68);
  }
  else diffuseColor.rgb = vec3(${[r, g, b].map(x => x.toFixed(5)).join(', ')});`,
        emissivemap_fragment: 'if (!gl_FrontFacing) totalEmissiveRadiance += vec3(0.07, 0.025, 0.018);',
      },
    },
  })
  return _os
}
