// Every monster was somebody. One seed fixes who, how the ground has dulled him, which limbs he lacks and where
// fibres break through his skin. Plain data: the game's encounters may edit it before it is built.
import { randomSpec } from '../../characters/random-spec'
import type { CharacterSpec, Colour, SegmentName, Side } from '../../characters/types'
import { hexToRgb, mixColor, rgbToHex } from '../../shared/colours'
import { clamp } from '../../shared/maths'
import { chance, type Generator, hashStr, pick, rngOf, uniform, weightedPick } from '../../shared/random'
import type { FibreSprout, MissingLimb, MonsterSpec, Recipe } from '../types'
import { chainOf } from './chains'

export const MONSTER_SKINS = [
  '#c3cfc6',
  '#b7c6c1',
  '#aebfbd',
  '#bdcabb',
  '#c8d2c9',
  '#a9bab4',
  '#b3c3bb',
  '#c0ccc2',
]
const MONSTER_LIPS = ['#7d7f86', '#86848c', '#6f7378', '#77706f', '#8a8f8c']
const MONSTER_EYES = ['#c9d0cc', '#b8c2c0', '#d4d8d0', '#aab6b8', '#c2c6b4']
const ASH = '#8a8a84'
const GRIME = '#4f4638'

type Range = readonly [from: number, to: number]
/** Rows with their weights. */
type Table<Row> = readonly (readonly [Row, number])[]

/**
 * `t` is the stretch of the bone within which the cut falls. The weights add up to 1, so a lost
 * arm goes at the hand one time in five.
 */
const ARM_CUTS: Table<{ bone: string; t: Range }> = [
  [{ bone: 'upperarm', t: [0.3, 0.75] }, 0.4],
  [{ bone: 'forearm', t: [0.25, 0.8] }, 0.4],
  [{ bone: 'hand', t: [0.08, 0.3] }, 0.2],
]
const LEG_CUTS: typeof ARM_CUTS = [
  [{ bone: 'thigh', t: [0.35, 0.75] }, 0.45],
  [{ bone: 'shin', t: [0.25, 0.7] }, 0.55],
]

/** The head's three are neck, cheeks and brow; `th` is taken to either side. */
const SPROUT_SITES: Table<{ part: string; t: Range; th?: Range }> = [
  [{ part: 'torso', t: [0.15, 0.85] }, 3],
  [{ part: 'pelvis', t: [0.2, 0.7] }, 0.6],
  [{ part: 'head', t: [0.02, 0.1] }, 1.4],
  [{ part: 'head', t: [0.17, 0.28], th: [0.55, 1.3] }, 0.8],
  [{ part: 'head', t: [0.62, 0.7], th: [0, 0.45] }, 0.5],
  [{ part: 'upperarm', t: [0.2, 0.8] }, 1.3],
  [{ part: 'forearm', t: [0.2, 0.8] }, 1.2],
  [{ part: 'hand', t: [0.2, 0.5] }, 0.3],
  [{ part: 'thigh', t: [0.2, 0.8] }, 1.2],
  [{ part: 'shin', t: [0.2, 0.8] }, 1],
]
/** Share of a bone above a cut that stays bare. */
const STUMP_MARGIN = 0.12

/**
 * Stays below 2^32, so `monsterSpec` keeps the number as it is.
 */
export const randomSeed = (): number => Math.floor(Math.random() * 1e9)
export const rounded = (x: number, decimals: number): number => Number(x.toFixed(decimals))
const sideOf = (g: Generator): Side => (chance(g, 0.5) ? 'L' : 'R')

/**
 * An object comes back as the same object, edits included, and nothing is drawn again. A number or
 * a text is made into a recipe, and without either the seed is random.
 */
export function recipeOf(recipe?: Recipe): MonsterSpec {
  return typeof recipe === 'object' ? recipe : monsterSpec(recipe)
}

/** `person` is who it was; otherwise anybody. */
export function monsterSpec(from: number | string = randomSeed(), person?: CharacterSpec): MonsterSpec {
  // The hash of a text is itself the seed, so the text and its hash give one monster.
  const seed = typeof from === 'string' ? hashStr(from) : from >>> 0
  // The steps below write into the spec, so a given person is copied first.
  const spec = person ? structuredClone(person) : randomSpec(seed)
  // Looks, limbs and fibres each have their own stream: one more draw for the limbs leaves the
  // looks of a seed unchanged. `blanch` and `soil` share this one, so their order counts.
  const g = rngOf(`monstre:${seed}`)
  blanch(spec, g)
  soil(spec, g)
  const missing = missingLimbs(rngOf(`moignons:${seed}`))
  return { spec, missing, sprouts: monsterSprouts(seed, missing), seed }
}

function blanch(spec: CharacterSpec, g: Generator): void {
  const { body, face, hair } = spec
  spec.name = `Monstre ${spec.name}`
  body.skin = pick(g, MONSTER_SKINS)
  // Thinner by 0.1 to 0.4, but not below -0.9: a weight of -0.8 less 0.3 would be -1.1 and is held
  // there.
  body.weight = clamp(body.weight - uniform(g, 0.1, 0.4), -0.9, 1)
  body.belly *= 0.6
  face.lipColor = pick(g, MONSTER_LIPS)
  face.eyeColor = pick(g, MONSTER_EYES)
  face.makeup = 0
  face.age = clamp(face.age + uniform(g, 0.2, 0.45), 0.45, 1)
  spec.shading = { skin: 0.95, clothes: 0.85 }
  hair.color = mixColor(hair.color, ASH, uniform(g, 0.25, 0.5))
  // A fixed share and no draw, so having a beard does not change the clothes that are drawn next.
  if (face.beardColor) face.beardColor = mixColor(face.beardColor, ASH, 0.35)
}

function soil({ outfit }: CharacterSpec, g: Generator): void {
  const { top, jacket, coat, bottom, shoes, gloves, hat, belt, glasses } = outfit
  // A second colour takes draws of its own, so it shifts those of the garments that follow.
  const dull = (garment: { color: Colour; color2?: Colour }, grime: number) => {
    garment.color = dullGarment(g, garment.color, grime)
    if (garment.color2) garment.color2 = dullGarment(g, garment.color2, grime)
  }
  for (const garment of [top, jacket, coat, bottom]) dull(garment, 0.45)
  dull(shoes, 0.5)
  dull(gloves, 0.45)
  dull(hat, 0.45)
  dull(belt, 0.3)
  if (glasses.type === 'sunglasses') glasses.type = 'none'
  if (chance(g, 0.12)) shoes.type = 'barefoot'
}

function dullGarment(g: Generator, colour: Colour, grime: number): Colour {
  const [red, green, blue] = hexToRgb(colour)
  // The three weights add up to 1, so fading towards this grey keeps the brightness. With 200,
  // 100, 50 the grey is 124.5, and a fade of 0.5 gives 162.25, 112.25, 87.25 before the colour is
  // written back.
  const grey = 0.3 * red + 0.59 * green + 0.11 * blue
  const fade = uniform(g, 0.35, 0.6)
  const faded = rgbToHex([red, green, blue].map(v => v + (grey - v) * fade))
  // At 0.45 the share of grime runs from 0.34 to 0.54; even the shoes' 0.5 stays at 0.6 or less,
  // so some of the cloth's colour is left.
  const dirty = mixColor(faded, GRIME, grime * uniform(g, 0.75, 1.2))
  return mixColor(dirty, '#000000', uniform(g, 0.05, 0.2))
}

/**
 * No arm is lost in 30% of cases, one in 52.5%, both in 17.5%. The leg has a single roll, so both
 * can't go.
 */
function missingLimbs(g: Generator): MissingLimb[] {
  const missing: MissingLimb[] = []
  const lose = (limb: 'arm' | 'leg', side: Side) => {
    const { bone, t } = weightedPick(g, limb === 'arm' ? ARM_CUTS : LEG_CUTS)
    missing.push({ key: `${limb}.${side}`, bone: `${bone}.${side}`, t: rounded(uniform(g, ...t), 3) })
  }
  if (chance(g, 0.7)) {
    const side = sideOf(g)
    lose('arm', side)
    // The other side, so no key comes twice; the bone and the place are drawn anew, and the two
    // stumps may differ.
    if (chance(g, 0.25)) lose('arm', side === 'L' ? 'R' : 'L')
  }
  if (chance(g, 0.15)) lose('leg', sideOf(g))
  return missing
}

type Cut = { bone: string; t: number }

/** None grows on what the cuts took. */
export function monsterSprouts(seed: number, cuts: readonly Cut[] = []): FibreSprout[] {
  const g = rngOf(`fibres:${seed}`)
  // From 6 to 16.
  const wanted = 6 + Math.floor(11 * g())
  const sprouts: FibreSprout[] = []
  // Refused sites count as tries too, so the loop ends even when cuts refuse many; there may then
  // be fewer than wanted.
  for (let tries = 0; sprouts.length < wanted && tries < 6 * wanted; tries++) {
    const site = weightedPick(g, SPROUT_SITES)
    // Drawn for the torso and the head as well, though only limbs use it; skipping it there would
    // change what a seed gives.
    const side = sideOf(g)
    const t = uniform(g, ...site.t)
    const onLimb = site.part !== 'head' && chainOf(site.part) !== null
    // Leaves before the remaining draws, so a cut also changes the sprouts that come after the
    // refused one.
    if (onLimb && cuts.some(cut => takes(cut, `${site.part}.${side}`, t))) continue
    const th = site.th ? (chance(g, 0.5) ? 1 : -1) * uniform(g, ...site.th) : uniform(g, -Math.PI, Math.PI)
    // Nothing falls between 0.35 and 0.7, so the test against 0.5 below tells the two groups apart
    // and gives the high one the longer fibres.
    const lie = chance(g, 0.45) ? uniform(g, 0.7, 1) : uniform(g, 0, 0.35)
    sprouts.push({
      part: (onLimb ? `${site.part}_${side}` : site.part) as SegmentName,
      t: rounded(t, 3),
      th: rounded(th, 3),
      lie: rounded(lie, 2),
      len: rounded(lie > 0.5 ? uniform(g, 0.05, 0.16) : uniform(g, 0.03, 0.1), 3),
      thick: rounded(uniform(g, 0.0024, 0.0045), 4),
      n: 1 + Math.floor(3 * g()),
      seed: Math.floor(1e9 * g()),
    })
  }
  return sprouts
}

/**
 * With a cut at 0.4 of `forearm.L`, `hand.L` is taken whole and `forearm.L` beyond 0.28, while
 * `upperarm.L` and the right arm keep theirs.
 */
function takes(cut: Cut, bone: string, t: number): boolean {
  const at = chainOf(cut.bone)
  // The caller has already found the part on a chain. The cut's bone may be on none, and then it
  // takes nothing.
  const { chain, side, rank } = chainOf(bone)!
  if (at?.chain !== chain || at.side !== side) return false
  return rank > at.rank || (rank === at.rank && t > cut.t - STUMP_MARGIN)
}
