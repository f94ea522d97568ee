// What a ray does to the body that it meets: channels, marks, blood, what it knocks off, how the body takes it.
// The damage model's shots, volleys and scratches end here.

import { type Mesh, Vector2, type Vector3 } from 'three'
import type { Character } from '../../characters/types'
import { UP } from '../../shared/space'
import { addWound } from '../blood/marks'
import { DripEmitter } from '../blood/pools'
import { holeBleedSource } from '../blood/vitals'
import { channelsAlong } from '../cutting/channels'
import { inRects } from '../cutting/cutting'
import { skinnedRayProxy } from '../cutting/posed'
import {
  boneOfHit,
  type Channel,
  castAtBody,
  holeOf,
  isWayIn,
  readyForRays,
  type SkinCrossing,
  toLocalDirection,
} from '../cutting/ray'
import { boneSkinMatrix, boneUnskinMatrix, directionOn, pointOn } from '../cutting/skin'
import { BLIND_DEPTH, CHANNEL_RADIUS, EXIT_FACTOR } from '../measures'
import type * as T from '../types'
import { knockOffChance, launchAccessory } from './accessories'
import { leftWith } from './commands'
import { accessories, headMotion, knockOff, onHead } from './knockoff'

/** What an accessory covers lies at least this far below it. */
const UNDER = 0.004
/** Area of both ends of the channel that bleeding is measured by. */
const AREA_UNIT = CHANNEL_RADIUS ** 2 * (1 + EXIT_FACTOR ** 2)
/** mL/s below which a wound doesn't drip. */
const DRIPS_FROM = 0.05

/**
 * Where rectangles of several kinds overlap, the first kind in this order wins.
 */
const KINDS: readonly T.AccessoryKind[] = ['mask', 'hat', 'glasses']

/** On the posed body, in the frame of its mesh. */
interface Place {
  point: Vector3
  normal: Vector3
}
interface Mark extends Place {
  bone: number
  /**
   * 1 where the ray goes in, EXIT_FACTOR where it comes out.
   */
  scale: number
  /**
   * The accessory that bears the mark, or null for bare skin.
   */
  on: T.AccessoryKind | null
}

// ------------------------------------------------------------------------------------------- one ray

export function fireRay(
  mode: T.ShootMode,
  origin: Vector3,
  direction: Vector3,
  strength = 1,
): T.HitReport | null {
  mode.sync()
  const { char: character, batch, raycaster, size } = mode
  if (!character) return null
  // In a volley, fireRays has done this once for all pellets and supplies the posed proxy as well.
  if (!batch) readyForRays(character)
  const dir = direction.clone().normalize()
  raycaster.set(origin, dir)
  const hits = castAtBody(raycaster, character, batch?.proxy)
  // In the frame of the mesh, where the face normals are that tell a way in from a way out.
  const local = toLocalDirection(character, dir)
  const entry = hits.find(hit => isWayIn(hit, local))
  // Whatever lies nearer than the skin takes the whole shot, and the body is left untouched. If
  // the ray misses the body, anything along it counts.
  const lying = strikeLying(mode, entry?.distance ?? Infinity, dir, strength)
  if (lying || !entry) return lying

  const { mesh, skeleton } = character
  const point = mesh.worldToLocal(entry.point.clone())
  const bone = skeleton.bones[boneOfHit(entry)]!.name
  mode.reactor?.hit({
    bone,
    point,
    dir: local,
    strength: strength * (1 + 0.15 * (size - 1)),
    bullet: batch ? 'plomb' : true,
  })

  // Relies on the way in found above to yield at least one channel.
  const channels = channelsAlong(hits, local)
  const last = channels.at(-1)!
  // The ray ends at its last way out, or BLIND_DEPTH beyond its last way in when it stays inside.
  // Crossings farther on don't count as met.
  const reach = last.out?.distance ?? last.in.distance + BLIND_DEPTH
  const kit = accessories(mode)!
  // Accessories are told from skin by where the hit falls on the texture; a hit without uv counts
  // as skin.
  const accessoryAt = ({ uv }: SkinCrossing) =>
    (uv && KINDS.find(kind => inRects(kit.rects[kind], uv.x, uv.y))) || null
  const met = hits.filter(hit => hit.distance <= reach)
  const struck = new Set(met.flatMap(hit => accessoryAt(hit) ?? []))
  // Striking any accessory counts as a hit to the head.
  const head = struck.size > 0 || met.some(hit => onHead(hit, hit.object.geometry, kit))

  // Holes and marks are all worked out on the body as the ray met it, before addHoles is called.
  const holes = channels.map(channel => holeOf(character, channel, local, size))
  const marks = channels.flatMap(channel => marksOf(channel, accessoryAt))
  const under = channels.flatMap(channel => underAccessory(channel, hits, local, reach, accessoryAt))
  if (batch) batch.holes.push(...holes)
  else mode.addHoles(holes)

  // A mark on skin counts as soon as it is queued, one on an accessory only if it was really
  // painted. In that case add has to stand before the "or", or it would be skipped once something
  // is marked.
  let marked = false
  for (const mark of marks) {
    const add = markLater(mode, character, mark)
    if (!mark.on) {
      mode.deferNow(add)
      marked = true
      // What lies on an accessory must leave with it, so it can't wait. A pellet may find it gone.
    } else if (!batch?.off.has(mark.on)) marked = add() || marked
  }

  // Read before the limbs are judged, so hitting a dead body again isn't taken for the lethal
  // shot.
  const wasDead = mode.reactor?.dead ?? false
  // A struck accessory comes off for certain; the others only by chance, and only when the head
  // was hit.
  const off = KINDS.filter(
    kind => struck.has(kind) || (head && Math.random() < knockOffChance(character, kind, size)),
  )
  const flying = knockOff(mode, off)
  // Skin under an accessory is marked only if that accessory comes off with this ray or did so
  // with an earlier pellet.
  for (const { accessory, ...mark } of under) {
    if (!batch?.off.has(accessory) && !flying.some(({ kind }) => kind === accessory)) continue
    mode.defer(markLater(mode, character, mark))
    marked = true
  }

  const exit = channels.findLast(({ out }) => out)?.out?.point ?? null
  mode.spatter?.emit({ entry: entry.point, exit, dir, k: size })

  let report: T.InjuryReport | null = null
  let lethal = false
  // A pellet only leaves its results in the batch; fireRays judges them together. The direction of
  // the first pellet to hit is the one that stays.
  if (batch) {
    batch.shots.push({ point, dir: local, strength })
    batch.head ||= head
    batch.dir ??= dir
    for (const kind of off) batch.off.add(kind)
  } else {
    report = mode.applyLimbs({ point, dir: local, strength }, true)
    lethal = head && !wasDead && Boolean(report?.dead)
    // A shot to the head that kills throws off what was still on it, and these join the others
    // before launch.
    if (lethal) flying.push(...knockOff(mode, KINDS))
  }
  launch(mode, flying, { dir, k: size, strength, lethal }, struck)

  const sources = batch ? [] : bleedHoles(mode, holes)
  if (!batch) mode.showLimbs()
  // For a pellet, dead, down and limp are provisional here; fireRays fills them in after judging
  // the volley.
  return {
    bone,
    point: entry.point.clone(),
    pointLocal: point,
    normal: entry.face.normal.clone(),
    mark: marked,
    through: channels.filter(({ out }) => out).length,
    segments: channels.length,
    size,
    knocked: flying.map(({ kind }) => kind),
    dead: report?.dead ?? false,
    down: report?.down ?? false,
    limp: report && limpOf(report),
    bleed: sources.map(bleedReport),
  }
}

/** Kicks a severed piece or an accessory that lies in the way, nearer than `far`. */
function strikeLying(
  { group, pieces, loose, raycaster, size }: T.ShootMode,
  far: number,
  dir: Vector3,
  strength: number,
): T.LooseReport | T.PieceReport | null {
  if (!pieces.length && !loose.length) return null
  // The ray is tested against world matrices, which may be older than the last movement of these
  // things.
  group.updateWorldMatrix(true, true)
  let nearest = far
  // Only remembered, not run, so that of all the things in the way just the nearest is kicked.
  let found: (() => T.LooseReport | T.PieceReport) | null = null
  for (const piece of pieces) {
    const [hit] = piece.body ? castAtBody(raycaster, { mesh: piece.body }) : []
    if (!hit || hit.distance >= nearest) continue
    nearest = hit.distance
    found = () => {
      piece.kick(hit.point, dir, strength)
      return { piece: piece.cut.bone, point: hit.point }
    }
  }
  for (const accessory of loose) {
    const [hit] = raycaster.intersectObject<Mesh>(accessory.mesh, false)
    if (!hit || hit.distance >= nearest) continue
    nearest = hit.distance
    found = () => {
      accessory.kick(hit.point, dir, strength * (1 + 0.25 * (size - 1)))
      return { loose: accessory.kind, point: hit.point }
    }
  }
  return found?.() ?? null
}

type AccessoryAt = (hit: SkinCrossing) => T.AccessoryKind | null

/**
 * The normal is still the one of the hit itself, so whoever changes it must clone it first, as
 * markLater does.
 */
function markAt(hit: SkinCrossing, scale: number, on: T.AccessoryKind | null): Mark {
  const point = hit.object.worldToLocal(hit.point.clone())
  return { point, normal: hit.face.normal, bone: boneOfHit(hit), scale, on }
}

function marksOf({ in: entry, out }: Channel, accessoryAt: AccessoryAt): Mark[] {
  const marks = [markAt(entry, 1, accessoryAt(entry))]
  if (out) marks.push(markAt(out, EXIT_FACTOR, accessoryAt(out)))
  return marks
}

/** The skin that accessories cover where a channel goes in through both, and where it comes out. */
function underAccessory(
  { in: entry, out }: Channel,
  hits: SkinCrossing[],
  dir: Vector3,
  reach: number,
  accessoryAt: AccessoryAt,
): (Mark & { accessory: T.AccessoryKind })[] {
  const end = out?.distance ?? reach
  // Skin must lie more than UNDER behind the way in, and for a way out also that far before the
  // end. With an entry at 1.000 and an exit at 1.200, a way in at 1.012 counts, but a way out at
  // 1.198 doesn't.
  const covered = (hit: SkinCrossing, wayIn: boolean) =>
    hit.distance > entry.distance + UNDER &&
    hit.distance < end - (wayIn ? 0 : UNDER) &&
    isWayIn(hit, dir) === wayIn &&
    !accessoryAt(hit)
  const marks: (Mark & { accessory: T.AccessoryKind })[] = []
  const add = (accessory: T.AccessoryKind | null, hit: SkinCrossing | undefined, scale: number) => {
    if (accessory && hit) marks.push({ ...markAt(hit, scale, null), accessory })
  }
  const onEntry = accessoryAt(entry)
  if (onEntry)
    add(
      onEntry,
      hits.find(hit => covered(hit, true)),
      1,
    )
  // Searched from the far end, to find the skin closest beneath the accessory where the ray
  // leaves.
  const onExit = out && accessoryAt(out)
  if (onExit)
    add(
      onExit,
      hits.findLast(hit => covered(hit, false)),
      EXIT_FACTOR,
    )
  return marks
}

/** Marks the skin where it has moved to by then. */
function markLater(
  mode: T.ShootMode,
  character: Character,
  { point, normal, bone, scale, on = null }: Place & Pick<Mark, 'bone' | 'scale'> & Partial<Mark>,
  size = mode.size,
): () => boolean {
  // Point and normal are taken back to the unposed skin now and posed again when the mark is
  // painted, so it stays on its spot though the body moves in between.
  const back = boneUnskinMatrix(character, bone)
  const p = point.clone().applyMatrix4(back)
  const n = normal.clone().transformDirection(back)
  // Good for one call: it changes p and n in place, and a second call would pose them twice. It
  // gives up when the mode has another character by then.
  return () => {
    if (mode.char !== character) return false
    const now = boneSkinMatrix(character, bone)
    return addWound(mode, character, p.applyMatrix4(now), n.transformDirection(now), scale, size, bone, on)
  }
}

function launch(
  mode: T.ShootMode,
  flying: T.LooseAccessory[],
  shot: { dir: Vector3; k: number; strength: number; lethal: boolean },
  struck: ReadonlySet<T.AccessoryKind>,
): void {
  if (!flying.length) return
  // Taken once, so all accessories of one shot start from the same movement of the head.
  const motion = headMotion(mode)
  for (const accessory of flying)
    launchAccessory(accessory, { ...shot, ...motion, struck: struck.has(accessory.kind) })
}

function limpOf({ limbs }: T.InjuryReport): Record<T.LimbKey, T.LimbStatus> {
  const entries = Object.entries(limbs).map(([key, { state }]) => [key, state])
  return Object.fromEntries(entries)
}

function bleedReport({ kind, label, rate0, out0, area, art, heart }: T.BleedSource): T.BleedReport {
  // Two decimals are kept: 1.2345 becomes 1.23.
  const hundredths = (x: number) => Math.round(x * 100) / 100
  return { kind, label, rate: hundredths(rate0), out: hundredths(out0), area, art, heart }
}

// ------------------------------------------------------------------------------------------- volleys

/** Pellets of one shot: the body is posed once, cut once and judged once. */
export function fireRays(
  mode: T.ShootMode,
  origin: Vector3,
  directions: Vector3[],
  strength = 1,
): (T.HitReport | null)[] {
  mode.sync()
  const { char: character } = mode
  // One entry for each direction, so callers can match them by index.
  if (!character) return directions.map(() => null)
  readyForRays(character)
  const volley: T.Volley = {
    proxy: skinnedRayProxy(character.mesh),
    holes: [],
    shots: [],
    off: new Set(),
    head: false,
    dir: null,
    wasDead: mode.reactor?.dead ?? false,
  }
  // While this is set, fireRay collects instead of cutting and judging.
  mode.batch = volley
  let reports: (T.HitReport | null)[]
  // Even if a pellet throws, the batch must be cleared, or later single shots would be collected
  // and never judged. The proxy's geometry belongs to this volley and goes with it.
  try {
    reports = directions.map(dir => mode.fireRay(origin.clone(), dir, strength))
  } finally {
    mode.batch = null
    volley.proxy.geometry.dispose()
  }
  // Without a pellet in the body there is nothing to judge, though some may have kicked things
  // lying about.
  const [first] = volley.shots
  if (!first) return reports

  mode.addHoles(volley.holes)
  // The volley is judged as one shot at the first pellet's place, with strength growing by the
  // square root: nine pellets count three times as much as one, not nine times.
  const report = mode.applyLimbs({ ...first, strength: strength * Math.sqrt(volley.shots.length) }, true)
  if (volley.head && report?.dead && !volley.wasDead) {
    const left = KINDS.filter(kind => !volley.off.has(kind))
    const shot = { dir: volley.dir!, k: mode.size, strength, lethal: true }
    // None of these was struck itself, hence the empty set.
    launch(mode, knockOff(mode, left), shot, new Set())
  }
  bleedHoles(mode, volley.holes)
  mode.showLimbs()
  if (report) {
    // Only reports of body hits have a bone; those of kicked pieces and accessories are left as
    // they are.
    const { dead, down } = report
    for (const pellet of reports)
      if (pellet && 'bone' in pellet) Object.assign(pellet, { dead, down, limp: limpOf(report) })
  }
  return reports
}

// ------------------------------------------------------------------------------------- mouse, scratch

export function fireNDC(mode: T.ShootMode, { x, y }: { x: number; y: number }, strength = 1) {
  mode.raycaster.setFromCamera(new Vector2(x, y), mode.vp.camera)
  const { origin, direction } = mode.raycaster.ray
  // Cloned because they belong to the raycaster, which fireRay sets again.
  return mode.fireRay(origin.clone(), direction.clone(), strength)
}

/** Claws: marks side by side across the skin, and a little blood. */
export function scratch(
  mode: T.ShootMode,
  origin: Vector3,
  direction: Vector3,
  { strength = 0.35, n = 3, gap = 0.024, scale = 0.4, rate = 1.2, far = 1.5 }: T.ScratchOptions = {},
): { bone: string; point: Vector3 } | null {
  mode.sync()
  const { char: character, reactor, raycaster, blood } = mode
  if (!character || !reactor) return null
  readyForRays(character)
  const dir = direction.clone().normalize()
  const local = toLocalDirection(character, dir)
  raycaster.set(origin, dir)
  // The raycaster is shared, so its range has to be opened again after the cast, or later shots
  // would reach no farther than claws.
  raycaster.far = far
  const hit = castAtBody(raycaster, character).find(crossing => isWayIn(crossing, local))
  raycaster.far = Infinity
  if (!hit) return null

  const bone = boneOfHit(hit)
  const { name } = character.skeleton.bones[bone]!
  const point = character.mesh.worldToLocal(hit.point.clone())
  const { normal } = hit.face
  reactor.hit({ bone: name, point, dir: local, strength, bullet: false })

  // Level and along the skin. On skin that faces straight up or down the product vanishes, and the
  // x axis is taken instead.
  const across = UP.clone().cross(normal)
  if (across.length() < 0.01) across.set(1, 0, 0)
  across.normalize()
  for (let i = 0; i < n; i++) {
    // Centred on the hit: three marks with a gap of 0.024 lie at -0.024, 0 and 0.024.
    const at = point.clone().addScaledVector(across, (i - (n - 1) / 2) * gap)
    mode.deferNow(markLater(mode, character, { point: at, normal, bone, scale }, 1))
  }
  mode.spatter?.emit({ entry: hit.point, exit: null, dir, k: 1 })

  // The marks are made in any case, but only a living body bleeds from them.
  if (rate > 0 && blood && !blood.dead && !reactor.dead) {
    const back = boneUnskinMatrix(character, bone)
    const P = point.clone().applyMatrix4(back)
    const isThere = () => mode.char === character
    const source = blood.addSource({
      kind: 'plaie',
      label: 'griffure',
      rate,
      tau: 40,
      bone,
      boneName: name,
      P,
      at: pointOn(character, bone, P, isThere),
    })
    const out = directionOn(character, bone, normal.clone().transformDirection(back), isThere)
    drip(mode, source, out, 0, 80)
  }
  return { bone: name, point: hit.point.clone() }
}

// ------------------------------------------------------------------------------------------ bleeding

/** Opens the wounds that new channels make. */
export function bleedHoles(mode: T.ShootMode, holes: T.Hole[]): T.BleedSource[] {
  const { char: character, blood, reactor, limbs, damage } = mode
  if (!character || !blood || !limbs || blood.dead || reactor?.dead) return []
  const isThere = () => mode.char === character
  const opened: T.BleedSource[] = []
  for (const hole of holes) {
    const { A, B, b1, b2, blind } = hole
    const P = A.clone().add(B).multiplyScalar(0.5)
    // Holes in a part that has already been cut off don't bleed on the body.
    if (damage?.cuts.some(cut => leftWith(cut, [b1, b2], P))) continue
    const wound = holeBleedSource(character, hole, { limbs, unit: AREA_UNIT })
    if (!wound.parts?.length) continue
    // A vessel that is already open has little left to give.
    if (wound.vessel && blood.sources.some(({ vessel }) => vessel === wound.vessel))
      for (const part of wound.parts) if (part.artery) part.rate *= 0.3

    // A blind channel bleeds from its way in, against the direction of the shot; one that goes
    // through bleeds from its way out, along it.
    const [end, bone] = blind ? [A, b1] : [B, b2]
    const dir = B.clone().sub(A).normalize()
    if (blind) dir.negate()
    const source = blood.addSource({
      ...wound,
      bone: b1,
      P,
      at: pointOn(character, bone, end, isThere),
      boneName: character.skeleton.bones[bone]!.name,
    })
    if (!source) continue
    opened.push(source)
    // Only arteries and the heart spurt.
    const pulse = source.kind === 'artère' || source.kind === 'cœur' ? 0.7 : 0
    drip(mode, source, directionOn(character, bone, dir, isThere), pulse, 160)
  }
  return opened
}

function drip(
  { group, pools, drips }: T.ShootMode,
  source: T.BleedSource | null,
  dir: () => Vector3 | null,
  pulse: number,
  max: number,
): void {
  // Too weak a source still bleeds, but gets no drops.
  if (!source || !pools || source.out0 < DRIPS_FROM) return
  source.drips = new DripEmitter(group, pools, source.at, {
    dir,
    // Read anew each time, so the drops follow the source as its flow changes, measured against
    // what it began with. A start of 5 mL/s gives a rate of 6 + 2 * 5 = 16.
    flow: () => source.out,
    ref: source.out0,
    rate: 6 + 2 * source.out0,
    pulse,
    max,
  })
  drips.push(source.drips)
}
