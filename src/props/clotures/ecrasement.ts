// A section of palisade that a tree fell across, built again in its place: posts snapped or pushed askew, rails
// broken, the tops on the ground.
import { Vector3 } from 'three'
import { TAU } from '../../shared/maths'
import { type Generator, pick } from '../../shared/random'
import type { FallenTrunk, FenceSection } from '../../world/types'
import type { Part } from '../types'
import { type BreachKit, nearestOnTrunk, type SectionFrame, sectionFrame, veered } from './decombres'
import {
  at,
  halfLogRail,
  LASHING_Z,
  PAINTED_POST,
  PALISADE_POSTS,
  type PalisadeMaterials,
  type Post,
  paintMarks,
  palisadePost,
  palisadePostLayout,
  postMatrix,
  RAIL_HEIGHTS,
  RAIL_Z,
  railSeed,
  ropeLashing,
} from './pieux'

interface StruckPost extends Post {
  /** In the world; `away` points from the trunk to it. */
  foot: Vector3
  away: Vector3
  /** The height at which it snapped, in the section's units. */
  cut?: number
  pushed?: boolean
}

/**
 * Each post is struck once, and that one list then decides everything else: which posts are cut,
 * where rails remain, whether the paint is still there and which tops fall. The calls share
 * `random`, so an added or moved draw changes all that comes after it.
 */
export function rebuildCrushedSection(
  kit: BreachKit,
  section: FenceSection,
  trunk: FallenTrunk,
  random: Generator,
): void {
  const { materials } = kit
  const frame = sectionFrame(section)
  const posts = palisadePostLayout().map(post => strike(post, frame, trunk, random))
  const parts = posts.flatMap(post => {
    if (post.cut === undefined)
      return palisadePost(materials, post.k, post.r, post.h, post.tip, postMatrix(post))
    const snapped = { top: 0.05 + 0.08 * random(), seed: 900 + 7 * post.k + Math.floor(99 * random()) }
    return palisadePost(materials, post.k, post.r, post.cut, 0, postMatrix(post), snapped)
  })
  for (const y of RAIL_HEIGHTS) parts.push(...remainingRails(materials, posts, y))
  if (posts[PAINTED_POST].cut === undefined && !posts[PAINTED_POST].pushed)
    parts.push(...paintMarks(materials))
  // Up to here the pieces are in the section's own units and need its matrix. Tops and chips are
  // placed straight in the world.
  kit.put(parts, frame.matrix)

  for (const post of posts) dropTop(kit, post, frame, random)
  for (let i = 0; i < 18; i++) {
    const { foot } = pick(random, posts)
    const [angle, distance] = [random() * TAU, 0.15 + 0.8 * random()]
    kit.chip(random, foot.x + Math.cos(angle) * distance, foot.z + Math.sin(angle) * distance, random() < 0.3)
  }
}

function strike(
  whole: Post,
  { matrix, sx, sy, X, Z }: SectionFrame,
  trunk: FallenTrunk,
  random: Generator,
): StruckPost {
  const foot = new Vector3(whole.x, 0, whole.dz).applyMatrix4(matrix)
  const near = nearestOnTrunk(trunk, foot.x, foot.z)
  // With its foot right on the trunk's axis a post has no direction away from it, so the section's
  // own z is taken.
  const away = near.d > 1e-6 ? new Vector3(foot.x - near.x, 0, foot.z - near.z).normalize() : Z
  const post: StruckPost = { ...whole, foot, away }
  const underside = near.y - near.r - foot.y
  const clearance = near.d - near.r - post.r * sx
  // The trunk passes above the point, or at least 0.75 m to the side: the post stays as it was.
  if (underside >= (post.h + post.tip) * sy || clearance >= 0.75) return post

  let push = 0.05
  // A post that the trunk touches snaps 1 cm below its underside, but keeps a stump of 0.18: an
  // underside at 1 m with `sy` 1 gives 0.99.
  if (clearance < 0.03) post.cut = Math.max(0.18, (underside - 0.01) / sy)
  else {
    // The nearer the trunk, the harder the push: 0.4 m from its surface gives 0.06 to 0.144
    // radians.
    push = (0.1 + 0.14 * random()) * (1 - (near.d - near.r))
    post.pushed = true
    if (random() < 0.4) post.cut = Math.min(post.h - 0.25, (1.2 + 0.7 * random()) / sy)
  }
  // A positive turn about x carries the top towards +z, one about z towards -x, hence the minus.
  post.tilt += push * away.dot(Z)
  post.lean -= push * away.dot(X)
  return post
}

/** A rail is left on each run of posts that still stand at its height. */
function remainingRails(materials: PalisadeMaterials, posts: readonly StruckPost[], y: number): Part[] {
  const stands = (post?: StruckPost) =>
    post !== undefined && !post.pushed && (post.cut ?? Infinity) > y + 0.12
  const parts: Part[] = []
  for (let first = 0; first < PALISADE_POSTS; first++) {
    // Only the first post of a run gets past this. With posts 3 and 4 down, the runs are 0 to 2
    // and 5 to 7; the first rail goes from -1 to -0.375 + 0.1 = -0.275 and is frayed on the right.
    if (!stands(posts[first]) || stands(posts[first - 1])) continue
    let last = first
    while (stands(posts[last + 1])) last++
    const ends = [...(first > 0 ? [-1] : []), ...(last < PALISADE_POSTS - 1 ? [1] : [])]
    const from = ends.includes(-1) ? posts[first].x - 0.1 : -1
    const to = ends.includes(1) ? posts[last].x + 0.1 : 1
    parts.push(...halfLogRail(materials, to - from, railSeed(y), at((from + to) / 2, y, RAIL_Z), { ends }))
    for (const { k, x } of posts.slice(first, last + 1))
      if (k % 2 === 0) parts.push(ropeLashing(materials, k, at(x, y, LASHING_Z)))
  }
  return parts
}

/** It falls away from the trunk if there is room, else towards it. */
function dropTop(
  kit: BreachKit,
  { k, r, h, tip, cut = h, foot, away }: StruckPost,
  { sx, sy }: SectionFrame,
  random: Generator,
): void {
  const length = (h - cut) * sy
  if (length < 0.25) return
  for (let attempt = 0; attempt < 8; attempt++) {
    // Four tries lead away from the trunk, then four the opposite way, each up to 0.8 radians
    // aside. If none finds room, no top is laid.
    const heading = veered(away, (random() - 0.5) * 1.6 + (attempt < 4 ? 0 : Math.PI))
    const start = foot.clone().addScaledVector(heading, 0.3 + 0.4 * random())
    const lying = kit.lay(length, r * sx, start, heading, random() * TAU, cut * sy)
    if (!lying) continue
    const broken = { low: 0.05 + 0.06 * random(), seed: 950 + k }
    // The lift by the cut height cancels the offset given to `lay`, so the broken foot comes to
    // lie at `start`.
    kit.put(palisadePost(kit.materials, k, r * sx, length, tip * sy, at(0, cut * sy, 0), broken), lying)
    return
  }
}
