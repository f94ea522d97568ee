// The looking page's view of bare damage: channels, stumps and what comes off, without blood or marks.
import {
  CylinderGeometry,
  Float32BufferAttribute,
  Group,
  MeshLambertMaterial,
  Quaternion,
  Raycaster,
  SkinnedMesh,
  Uint16BufferAttribute,
  Vector3,
} from 'three'
import { applyPose } from '../../characters/motion/anim'
import type { Character } from '../../characters/types'
import type { Genre } from '../../shared/planche-types'
import { channelsAlong } from '../cutting/channels'
import { cutMaterial, cutPlaneAt, freshStumpCap, oldStumpCap, oldStumpMaterial } from '../cutting/cutplane'
import { clipByPlanes } from '../cutting/cutting'
import { HoleDamage } from '../cutting/holes'
import { castAtBody, holeOf, readyForRays, toLocalDirection } from '../cutting/ray'
import { LimbAssessment } from '../damage/limbs'
import type { Hole, InteriorPart } from '../types'
import { corpsDe, lireTirs, viser } from './planche-tirs'

/** A straight bone along each limb, so that stumps and channels show what bones do to them. */
function baton(character: Character, os: string): InteriorPart {
  // Bones are named with a dot and parts with an underscore: `thigh.L` is looked up as `thigh_L`.
  const part = character.parts[os.replace('.', '_') as keyof typeof character.parts]
  // The mesh and the `inside` test both use this radius; changing it for one of them alone would
  // make channels disagree with what is drawn.
  const rayon = 0.22 * part.skinR(0.5, 0)
  const geometry = new CylinderGeometry(rayon, rayon, part.len, 8, 6).toNonIndexed()
  // The cylinder comes centred on the origin and standing along y, so it is turned first and then
  // moved to the middle of the part. Moved first, it would be swung around the origin.
  geometry.applyQuaternion(new Quaternion().setFromUnitVectors(new Vector3(0, 1, 0), part.axis))
  const { x, y, z } = part.center(0.5)
  geometry.translate(x, y, z)
  const { count } = geometry.attributes.position!
  const bone = character.skeleton.bones.findIndex(b => b.name === os)
  // All four slots name the same bone, but only the first carries weight (1, 0, 0, 0): the stick
  // follows its bone rigidly and does not bend at the joints.
  geometry.setAttribute('skinIndex', new Uint16BufferAttribute(new Uint16Array(count * 4).fill(bone), 4))
  const poids = Float32Array.from({ length: count * 4 }, (_, i) => (i % 4 ? 0 : 1))
  geometry.setAttribute('skinWeight', new Float32BufferAttribute(poids, 4))
  const mesh = new SkinnedMesh(geometry, new MeshLambertMaterial({ color: '#ddd0aa', side: 2 }))
  // The bounds used for culling are not refreshed as the bones move, so a posed limb could vanish
  // while still in view.
  mesh.frustumCulled = false
  // Sharing the body's skeleton and bind matrix keeps the stick in step with the skin in any pose.
  mesh.bind(character.skeleton, character.mesh.bindMatrix)
  // Expects a point in the space where the part is defined, not in the posed world. Both ends are
  // excluded: t = 0 and t = 1 count as outside.
  const inside = (p: Vector3) => {
    const { t, r } = part.project(p)
    return t > 0 && t < 1 && r < rayon
  }
  return { mesh, inside }
}

/** Shoots as the damage model does, and keeps only the channels. */
export function canaux(character: Character, texte: string | null): Hole[] {
  const rayon = new Raycaster()
  const holes: Hole[] = []
  for (const tir of lireTirs(texte)) {
    const { origine, vers } = viser(character, tir)
    readyForRays(character)
    rayon.set(origine, vers)
    // The ray is cast in the world, but the channels are kept in the body's own space, so the
    // direction is converted once for the whole shot.
    const dir = toLocalDirection(character, vers)
    for (const canal of channelsAlong(castAtBody(rayon, character), dir))
      holes.push(holeOf(character, canal, dir, tir.c))
  }
  return holes
}

export const trous: Genre = {
  texte:
    'bare damage: corps, tirs as above; coupe=<bone and t> severs, vieux= amputates, part=1 shows the piece, os=1 adds bones, anim=<clip>, instant=<seconds>, fois=<n> repeats the last shot to time it',
  exemple: [
    'tirs=spine+x0.05&vue=libre',
    'tirs=thigh.L,thigh.L+x0.02+y0.02&os=1&vers=0.1,0.7,0&distance=0.6',
    'coupe=forearm.L+t0.5&os=1',
    'corps=Dada&coupe=thigh.R+t0.4,head+t0&os=1',
  ],
  montrer: async question => {
    const character = await corpsDe(question)
    const objet = new Group().add(character.root)
    // Serves twice: once below, before the shots, and later as `temps`. Moving the body afterwards
    // does not repeat the damage.
    const pose = (t: number) => {
      const clip = question.get('anim')
      if (clip) applyPose(character.bones, clip, t)
      character.root.updateMatrixWorld(true)
    }
    const damage = new HoleDamage(character, objet)
    if (question.get('os')) {
      for (const famille of ['upperarm', 'forearm', 'thigh', 'shin'])
        for (const cote of ['L', 'R']) {
          const part = baton(character, `${famille}.${cote}`)
          objet.add(part.mesh!)
          damage.addInterior(part)
        }
    }
    // Comes after the interiors are added and before any channel or cut.
    damage.prepare()
    // The shots are aimed at the body as it stands at `instant`; a missing or unreadable number
    // counts as 0.
    pose(Number(question.get('instant')) || 0)
    const notes: string[] = []
    const chrono = (nom: string, travail: () => void) => {
      const debut = performance.now()
      travail()
      notes.push(`${nom} ${(performance.now() - debut).toFixed(1)} ms`)
    }
    // All holes are found before the first is added, so no ray meets a body already pierced. Each
    // then gets its own time in the note.
    for (const hole of canaux(character, question.get('tirs'))) chrono('canal', () => damage.add(hole))
    // Runs after the channels, so that a cap can be pierced by those that reach it. In the query a
    // plus sign reads as a space: `forearm.L+t0.5` is the bone and its letter.
    const bord = (genre: 'coupe' | 'vieux') => {
      for (const { os, t } of lireTirs(question.get(genre))) {
        const cut = cutPlaneAt(character, os, t)
        // Interiors without a source geometry are passed over; the others show their section in
        // the cap.
        const interiors = damage.interiors.flatMap(({ src }) => src ?? [])
        const cote = question.get('part') ? -1 : 1
        chrono(genre, () => {
          const forme =
            genre === 'coupe'
              ? freshStumpCap(cut, damage.src, interiors, cote)
              : oldStumpCap(cut, damage.src, interiors)
          const cap = new SkinnedMesh(forme, genre === 'coupe' ? cutMaterial() : oldStumpMaterial())
          cap.frustumCulled = false
          cap.bind(character.skeleton, character.mesh.bindMatrix)
          // Nothing comes back when the cap needs no change, and it then keeps the shape it was
          // made with.
          const troue = damage.cut(forme)
          if (troue) cap.geometry = troue
          objet.add(cap)
          if (cote > 0) damage.addCut(cut)
          else
            for (const mesh of [character.mesh, damage.walls, ...damage.interiors.map(e => e.part.mesh!)])
              mesh.geometry = clipByPlanes(mesh.geometry, [cut], true)
        })
      }
    }
    bord('coupe')
    bord('vieux')
    const juge = new LimbAssessment(character)
    // Read by itself first, so that whatever this costs is not counted in the verdict's time.
    chrono('juge', () => juge.geo)
    chrono('verdict', () => juge.evaluate(damage))
    notes.push(...juge.lines(), `${damage.holes.length} canaux`)
    return { objet, seul: true, temps: pose, note: notes.join(' · ') }
  },
}
