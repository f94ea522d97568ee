// The soft organs inside a body that can be hurt: brain, lungs and guts, made to measure once for each character.
// What a shot tears out of them rides on their parts.
import type { Material, Vector3 } from 'three'
import { BONE_INDEX } from '../../characters/rig'
import type { Character } from '../../characters/types'
import { type Generator, rngOf } from '../../shared/random'
import type { InteriorPart, Steps } from '../types'
import { BrainGore } from './brain-gore'
import type { BodyCavities } from './cavities'
import { type CavityMap, cavityMap, vertexBones } from './cavity-map'
import { GutSpill } from './gut-spill'
import { buildBrain } from './organ-brain'
import { buildIntestines } from './organ-guts'
import { buildLungs } from './organ-lungs'
import { brainMaterial, organMesh, organsMaterial } from './organ-material'
import type { Organ } from './organ-shapes'
import { skeletonCavities } from './skeleton'
import { runToEnd } from './slices'

type Joints = Record<'neck' | 'headTop' | 'crotch' | 'waist', Vector3>

export interface OrganPart extends InteriorPart {
  gore?: BrainGore
  spill?: GutSpill
}

/** An interior builder: the damage model runs it slice by slice. */
export function* organSteps(character: Character): Steps<OrganPart[]> {
  const { mesh, rig, spec } = character
  const bones = vertexBones(mesh.geometry)
  // The same generator goes to brain, lungs and guts in that order, so what one builder draws
  // shifts what the next ones get. Reordering the calls changes the organs of a given id.
  const rand = rngOf(`${spec.id ?? ''}:organes`)
  // Stays null when the skeleton can't be measured; brain and lungs are then built from their
  // cavity map without the skull's or the thorax's hollow.
  let cavities: BodyCavities | null = null
  try {
    cavities = skeletonCavities(character)
  } catch (error) {
    console.warn('organes : cavités du squelette', error)
  }

  const { neck, headTop, crotch, waist } = rig.J as Joints
  const indices = (...names: string[]) => names.map(name => BONE_INDEX[name]!)
  // Reaches from the neck to 2 cm above the rig's top of the head. An empty result here or for the
  // torso skips the organs of that region, along with their yields.
  const head = cavityMap(character, bones, indices('head'), neck.y, headTop.y + 0.02, headTop.z)
  yield
  const middle = (waist.z + neck.z) / 2
  const torso = cavityMap(character, bones, indices('hips', 'spine'), crotch.y, neck.y + 0.03, middle)

  const parts: OrganPart[] = []
  // A builder that throws costs its own organ: the error is logged and the rest still run. The
  // list may therefore be shorter than three, so find parts by name, not by index.
  const attempt = (name: string, build: () => OrganPart) => {
    try {
      parts.push(build())
    } catch (error) {
      console.error(`organes : ${name}`, error)
    }
  }
  if (head) {
    yield
    attempt('cerveau', () => brainPart(character, head, rand, cavities))
  }
  if (torso) {
    yield
    attempt('poumons', () => organPart(character, buildLungs(character, torso, rand, cavities?.thorax)))
    yield
    attempt('intestins', () => gutsPart(character, torso, bones, rand))
    // Whoever takes the parts has work of his own to do with them.
    yield
  }
  return parts
}

/** All at once. */
export function buildOrgans(character: Character): OrganPart[] {
  return runToEnd(organSteps(character))
}

export function organPart(
  character: Character,
  { name, geo, inside }: Organ,
  material: Material = organsMaterial(),
): OrganPart {
  const mesh = organMesh(character, geo, name, material)
  // The material is left alone, since it may be shared: whoever passes one of his own disposes of
  // it, as brainPart does.
  const dispose = () => {
    // Channels give the mesh a geometry of its own.
    if (mesh.geometry !== geo) mesh.geometry.dispose()
    geo.dispose()
  }
  return { name, mesh, inside, dispose }
}

function brainPart(
  character: Character,
  map: CavityMap,
  rand: Generator,
  cavities: BodyCavities | null,
): OrganPart {
  // One material for the mesh and the gore, hence made here instead of taken from the default, and
  // disposed of after both.
  const material = brainMaterial()
  const brain = buildBrain(character, map, rand, cavities?.skull)
  const part = organPart(character, brain, material)
  const gore = new BrainGore(character, brain, material, rand)
  const mesh = part.mesh!
  return {
    ...part,
    gore,
    // The parent is read at the time of the call, because the mesh is built before anyone attaches
    // it; until then it is null.
    onDamage: damage => gore.onDamage(damage, mesh.parent),
    update: step => gore.update(step, mesh.parent),
    rise: () => gore.letGo(),
    reset: () => gore.reset(),
    // Replaces the dispose spread in from part, so it has to call that one itself or the mesh's
    // geometry would stay allocated.
    dispose: () => {
      part.dispose!()
      gore.dispose()
      material.dispose()
    },
  }
}

function gutsPart(character: Character, map: CavityMap, bones: Uint16Array, rand: Generator): OrganPart {
  const guts = buildIntestines(character, map, rand)
  const part = organPart(character, guts)
  const spill = new GutSpill(character, map, bones, guts, rand)
  const mesh = part.mesh!
  return {
    ...part,
    spill,
    onDamage: damage => spill.onDamage(damage),
    update: step => spill.update(step, mesh.parent),
    reset: () => spill.reset(),
    dispose: () => {
      part.dispose!()
      spill.dispose()
    },
  }
}
