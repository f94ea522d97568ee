// What changes a body for good: limbs that break or come off, old amputations, channels that open and close, and
// healing, which undoes it all. Shots call these, and so do monsters that tear, lose and regrow limbs.
import { Quaternion, SkinnedMesh, type Vector3 } from 'three'
import { BONE_INDEX } from '../../characters/rig'
import type { Character, SegmentName } from '../../characters/types'
import { TAU } from '../../shared/maths'
import { stockSheets, WoundDecal } from '../blood/bleeding'
import { decalBones, dropMark, recutAttached, showAttached } from '../blood/decals'
import { addBleed, dropBleed } from '../blood/marks'
import { DripEmitter } from '../blood/pools'
import { stumpBleedSource } from '../blood/vitals'
import { stockRoom } from '../cutting/buffers'
import { cutMaterial, cutPlaneAt, freshStumpCap, oldStumpCap, oldStumpMaterial } from '../cutting/cutplane'
import { clipByPlanes, planeTouches } from '../cutting/cutting'
import { HOLE_LIMIT } from '../cutting/holes'
import { boneSkinMatrix, boundAsBody, directionOn, pointOn } from '../cutting/skin'
import { jointLimits } from '../ragdoll/joints'
import type * as T from '../types'
import { LIMBS } from './limbs'
import { SeveredPiece } from './pieces'

/** Pieces that nobody holds. */
const PIECE_LIMIT = 8
/** A head flies further than an arm. */
const NECK_THROW = 2.4
/** Flesh this close to a cut belongs to the stump. */
const STUMP_FLESH = 0.04
/** Blood that runs down around a stump. */
const STUMP_DECAL = { count: 3, scale: 0.3, calibre: 3, above: 0.05, neckLean: 0.8 }
const SKIN = { clothed: false }

/** Whether what lies at `p` on one of these bones went with a severed part. */
export function leftWith({ sub, n, d }: T.CutPlane, bones: number[], p: Vector3): boolean {
  // Bone and side must both agree, because a plane has no end and may pass through other limbs
  // too. The severed side is the one `n` points to: flesh 3 cm short of the plane gives -0.03 and
  // goes along, at 5 cm it stays.
  return bones.some(bone => sub.has(bone)) && n.dot(p) - d > -STUMP_FLESH
}

// ------------------------------------------------------------------------------------------ verdict

/** Judges the body, and does what the verdict asks. */
export function applyLimbs(mode: T.ShootMode, hit: T.HitRecord, shot = false): T.InjuryReport | null {
  const { limbs, damage, reactor } = mode
  if (!limbs || !damage || !reactor) return null
  const report = limbs.evaluate(damage)
  const states = Object.entries(report.limbs) as [T.LimbKey, T.LimbState][]
  const off = (key: T.CutKey, at: T.SeverPoint) =>
    shot ? mode.severSoon(key, at, hit) : mode.severAt(key, at, hit)
  // Only a fresh state cuts; a report that still lists an earlier cut must not ask for it again.
  for (const [key, { fresh, sever }] of states) if (fresh && sever) off(key, sever)
  const { neck } = report
  if (neck.fresh && neck.sever) off('neck', neck.sever)
  // Unlike the cuts, this is repeated at each verdict for every limb that has a `from`.
  for (const [, { from }] of states) if (from) reactor.setLimp(from)
  // Death goes before falling. The hit is copied, so the changed `head` doesn't get into the
  // caller's record.
  if (report.dead) reactor.kill({ ...hit, head: report.death?.cause === 'décapité' ? 0.3 : 1 })
  else if (report.down) reactor.fall(hit)
  mode.showLimbs()
  return report
}

// ------------------------------------------------------------------------------------------ severing

export function severAt(
  mode: T.ShootMode,
  key: T.CutKey,
  { bone, t }: T.SeverPoint,
  hit: T.HitRecord | null,
): void {
  const start = performance.now()
  const { char: character, damage, reactor, group, pools, pieces, blood } = mode
  if (!character || !damage || !reactor) return
  // After a shot the interiors are recut in a later task, which may not have run yet; the piece
  // and the cap need them up to date.
  damage.flushInteriors()
  const cut = cutPlaneAt(character, bone, t)
  character.root.updateMatrixWorld(true)

  const { glass } = character
  const attached = attachedMeshes(mode)
  if (glass && !glass.userData.off) attached.push(glass)
  const turn = character.mesh.getWorldQuaternion(new Quaternion())
  // Built before `addCut` and `clipAttached` change the body and what lies on it. Pose and
  // direction are handed over in the world's frame, since the piece no longer hangs on the mesh.
  const piece = new SeveredPiece(character, {
    cut,
    damage,
    attached,
    pose: poseInWorld(character, turn, reactor.shownPose()),
    dir: hit?.dir?.clone().applyQuaternion(turn) ?? null,
    limits: jointLimits,
    pools,
    speed: key === 'neck' ? NECK_THROW : 1,
  })
  group.add(piece.root)
  pieces.push(piece)
  while (pieces.length > PIECE_LIMIT) {
    // Neither a held piece nor the new one is thrown away. If all the others are held, the loop
    // gives up and the list stays longer than the limit.
    const oldest = pieces.findIndex(other => !other.hold && other !== piece)
    if (oldest < 0) break
    pieces.splice(oldest, 1)[0]!.dispose()
  }

  damage.addCut(cut)
  clipAttached(attached, cut)
  const interiors = damage.interiors.flatMap(({ src }) => src ?? [])
  // `attached` was listed before this cap existed, so the cap isn't clipped by the plane it
  // closes. Later cuts find it in `caps` and do clip it.
  addCap(mode, character, freshStumpCap(cut, damage.src, interiors, 1), cutMaterial(), 'moignon')
  reactor.sever(cut)
  stumpDecals(character, cut, damage).forEach(paint => {
    // Each decal is painted in a task of its own, to spread the work. If the body was healed or
    // changed meanwhile, its damage is another object and the paint is left out.
    mode.deferNow(() => {
      if (mode.damage === damage) addBleed(mode, paint())
    })
  })

  // Must come before the stump gets its own source: that one lies right at the cut, where the same
  // test could drop it again.
  closeWounds(mode, cut)
  const isThere = () => mode.char === character
  const at = pointOn(character, cut.bi, cut.C, isThere)
  const dir = directionOn(character, cut.bi, cut.n, isThere)
  const wound = key !== 'neck' && blood && !blood.dead ? stumpBleedSource(bone) : null
  const source = wound
    ? blood!.addSource({ ...wound, bone: cut.bi, P: cut.C, at, vessel: bone, boneName: bone })
    : null
  // Three ways to drip: with a source, the flow follows what the source gives out; a neck has no
  // source and a rate of 80; other stumps, as on a dead body, drip for 7 s without a pulse.
  if (pools) {
    const flow = source
      ? { rate: 60, flow: () => source.out, ref: source.out0 }
      : key === 'neck'
        ? { rate: 80 }
        : { duration: 7, rate: 14, pulse: 0 }
    const drips = new DripEmitter(group, pools, at, { dir, max: 500, ...flow })
    // Lets `closeWounds` stop these drips when a later cut higher up takes the source away.
    if (source) source.drips = drips
    mode.drips.push(drips)
  }
  restockLater(mode)
  // Milliseconds to one decimal, for the work done at once; the postponed decals aren't in it.
  mode.lastSever = { key, bone, t, ms: Math.round((performance.now() - start) * 10) / 10 }
}

/**
 * Works on clones, so the reactor keeps its own pose. The earlier pose goes through the same
 * present matrix as the current one, so the difference between them holds only motion within the
 * body's frame, not that of the mesh itself.
 */
function poseInWorld({ mesh }: Character, turn: Quaternion, { P, Q, Pp, Qp, dt }: T.ShownPose): T.ShownPose {
  const points = (list: Vector3[]) => list.map(p => p.clone().applyMatrix4(mesh.matrixWorld))
  const turns = (list: Quaternion[]) => list.map(q => q.clone().premultiply(turn))
  return { P: points(P), Q: turns(Q), Pp: points(Pp), Qp: turns(Qp), dt }
}

/** Runs down all around the stump, from a little above the cut; each is painted when it is asked for. */
function stumpDecals(character: Character, cut: T.CutPlane, damage: T.HoleDamage): (() => WoundDecal)[] {
  const { bone, bi, t, n } = cut
  const part = character.parts[bone.replace('.', '_') as SegmentName]
  const { count, scale, calibre, above } = STUMP_DECAL
  const centre = part.center(t - above)
  const bones = decalBones(character, bi)
  // Laid on from above, the blood of a neck runs over the shoulders and down the arms.
  const lean = bone === 'head' ? STUMP_DECAL.neckLean : 0
  if (lean) for (const side of 'LR') bones.add(BONE_INDEX[`upperarm.${side}`]!)
  const start = Math.random() * TAU
  // The matrix is read when the decal is painted, not when the limb is cut, because the body may
  // have moved by then. The three start a third of a turn apart, from a random angle.
  return Array.from({ length: count }, (_, i) => () => {
    const now = boneSkinMatrix(character, bi)
    const point = part.point(t - above, start + (i / count) * TAU, SKIN).clone()
    const normal = point.clone().sub(centre)
    // Taken from the point while it is still in bind space. The part along `n` is removed, so that
    // it looks straight out from the limb; for a neck 0.8 of `n` is added, a tilt of about 39
    // degrees.
    normal.addScaledVector(n, -normal.dot(n)).normalize().addScaledVector(n, lean).transformDirection(now)
    point.applyMatrix4(now)
    const decal = new WoundDecal(character, point, normal, scale, damage.src, calibre, bones)
    // No bullet went in here.
    decal.holeR = 0
    return decal
  })
}

/** A limb that was lost long ago: healed, and remembered when the body heals. */
export function amputate(
  mode: T.ShootMode,
  key: T.LimbKey,
  { bone, t }: { bone: string; t: number },
): T.CutPlane | null {
  if (!mode.char) mode.sync()
  const { char: character, damage, reactor, limbs } = mode
  // Own keys only, so that an inherited name such as `toString` doesn't pass for a limb. A refusal
  // comes before anything is cut.
  if (!character || !damage || !reactor || !Object.hasOwn(LIMBS, key)) return null
  if (!Object.hasOwn(character.parts, bone.replace('.', '_'))) return null
  damage.flushInteriors()
  const cut = cutPlaneAt(character, bone, t)
  // Marked before the damage and the reactor receive the cut, so both see it as an old one.
  cut.old = true
  closeWounds(mode, cut)
  damage.addCut(cut)
  clipAttached(attachedMeshes(mode), cut)
  const interiors = damage.interiors.flatMap(({ src }) => src ?? [])
  addCap(mode, character, oldStumpCap(cut, damage.src, interiors), oldStumpMaterial(), 'vieux moignon')
  reactor.sever(cut)
  reactor.setLimp(bone)
  limbs?.amputate(key, bone, t)
  // Kept so that `clearMarks` can make the same cut again on the healed body.
  mode.amputations.push({ key, bone, t })
  return cut
}

function closeWounds({ blood }: T.ShootMode, cut: T.CutPlane): void {
  for (const { drips } of blood?.drop(({ bone, P }) => leftWith(cut, [bone], P)) ?? []) drips?.stop()
}

// ----------------------------------------------------------------------------------- what lies on it

/** Everything that lies on the body and is cut with it. */
function attachedMeshes({ marks, bleeds, caps }: T.ShootMode): SkinnedMesh[] {
  return [...marks, ...bleeds.flatMap(({ mesh }) => mesh ?? []), ...caps]
}

function clipAttached(meshes: SkinnedMesh[], cut: T.CutPlane): void {
  for (const mesh of meshes) {
    const data: T.AttachedData = mesh.userData
    // Keeps the first, whole geometry; later cuts leave it alone. The plane is tested against it,
    // but the clipping works on the present geometry, so earlier cuts stay.
    data.src ??= mesh.geometry
    if (planeTouches(data.src, cut)) showAttached(mesh, clipByPlanes(mesh.geometry, [cut]))
  }
}

function addCap(
  { damage, group, caps }: T.ShootMode,
  { skeleton, mesh }: Character,
  geometry: SkinnedMesh['geometry'],
  material: SkinnedMesh['material'],
  name: string,
): void {
  const cap = boundAsBody(new SkinnedMesh(geometry, material))
  cap.name = name
  cap.frustumCulled = false
  cap.receiveShadow = true
  // The body's bind matrix has to be given: without one, three would recalculate the inverses of
  // the shared skeleton from its present pose.
  cap.bind(skeleton, mesh.bindMatrix)
  recutAttached(damage, cap)
  group.add(cap)
  caps.push(cap)
}

// ------------------------------------------------------------------------------------------ channels

export function addHoles(mode: T.ShootMode, holes: T.Hole[]): void {
  const { damage, interior } = mode
  if (!holes.length || !damage) return
  damage.addMany(holes, HOLE_LIMIT)
  for (const part of interior) part.onDamage?.(damage)
  wallLater(mode, damage)
  recutLater(mode, damage)
}

export function closeHoles(mode: T.ShootMode, holes: T.Hole[]): void {
  const { damage } = mode
  // Holes are matched as objects, so an equal copy closes nothing.
  const closing = new Set(holes)
  const closed = damage?.prisms.filter(({ hole }) => closing.has(hole)) ?? []
  if (!damage || !closed.length) return
  damage.holes = damage.holes.filter(hole => !closing.has(hole))
  damage.prisms = damage.prisms.filter(({ hole }) => !closing.has(hole))
  // Set before `recutLater`, which reads both fields to tell the marks what changed.
  damage.changed = closed
  damage.dropped = false
  damage.rebuild()
  wallLater(mode, damage)
  recutLater(mode, damage)
}

/** Channels get their walls in the frames after the shot, one by one. */
function wallLater(mode: T.ShootMode, damage: T.HoleDamage): void {
  const step = () => {
    // Does one step and, while walls remain, puts itself back at the front of the queue. It ends
    // by itself once the damage is replaced.
    if (mode.damage === damage && damage.wallStep()) mode.urgent.unshift(step)
  }
  mode.deferNow(step)
}

/** Bones, organs and marks follow the skin over the next frames. */
function recutLater(mode: T.ShootMode, damage: T.HoleDamage): void {
  // Read now, because another shot may overwrite them on `damage` before the tasks run.
  const { changed, dropped } = damage
  mode.defer(() => {
    if (mode.damage === damage) damage.flushInteriors()
  })
  for (const mesh of attachedMeshes(mode))
    mode.defer(() => {
      // A mark without a parent was removed while the task waited.
      if (mode.damage === damage && mesh.parent) recutAttached(damage, mesh, changed, dropped)
    })
  restockLater(mode)
}

/** Memory and canvases for the next shot, a little at a time. */
function restockLater(mode: T.ShootMode): void {
  mode.defer(() => {
    if (stockRoom() || stockSheets()) restockLater(mode)
  })
}

// ------------------------------------------------------------------------------------------- healing

/** Heals everything but old amputations. */
export function clearMarks(mode: T.ShootMode): void {
  const { char: character, group, marks, bleeds, pieces, loose, caps, drips, interior } = mode
  // First of all, so that no waiting task works on what is disposed of below.
  mode.tasks.length = mode.urgent.length = 0
  for (const ring of marks) dropMark(group, ring)
  for (const decal of bleeds) dropBleed(group, decal)
  for (const cap of caps) dropMark(group, cap)
  for (const thing of [...pieces, ...loose, ...drips]) thing.dispose()
  // Emptied in place, since the mode holds these same arrays.
  for (const list of [marks, bleeds, caps, pieces, loose, drips]) list.length = 0
  mode.pools?.dispose()
  mode.spatter?.clear()

  const glass = character?.glass
  if (glass) {
    const { src }: T.AttachedData = glass.userData
    if (src) showAttached(glass, src)
    glass.visible = true
    glass.userData.off = false
  }
  if (character && mode.damage) {
    // The old damage gives the body its whole skin back before the new one starts from it.
    mode.damage.dispose()
    mode.damage = mode.newDamage(character)
    for (const part of interior) {
      part.reset?.()
      mode.damage.addInterior(part)
    }
  }
  mode.limbs?.reset()
  mode.reactor?.revive()
  mode.blood?.reset()
  mode.pallor.value = 0
  mode.cadence = 1
  // Last, because the resets above would undo it. `splice` empties the list first: `amputate` adds
  // each entry again, and a loop over the live list would keep finding new ones.
  for (const { key, ...at } of mode.amputations.splice(0)) mode.amputate(key, at)
  mode.showLimbs()
}
