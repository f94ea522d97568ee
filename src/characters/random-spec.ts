// A person drawn from a seed: passers-by, civilians, crowds, and the bodies that monsters start from.
// The order of the draws is the person: adding or moving one changes everybody in the game.
import { clamp } from '../shared/maths'
import { chance, type Generator, gaussian, hashStr, pick, rng, uniform, weightedPick } from '../shared/random'
import {
  BARK_COLORS,
  createDefaultSpec,
  dressHazmat,
  EYE_COLORS,
  FABRIC_COLORS,
  HAIR_COLORS,
  mergeSheet,
  newId,
  normalizeSpec,
  SKIN_TONES,
} from './spec'
import type { CharacterSpec } from './types'

/**
 * The name is drawn from this list, so its length and order belong to what a seed gives, as with
 * the colour lists below.
 */
const MEN = [
  'Marc',
  'Luc',
  'Hugo',
  'Félix',
  'Samuel',
  'Olivier',
  'Mathieu',
  'Gabriel',
  'Nathan',
  'Rémi',
  'Jacob',
  'Émile',
  'Antoine',
  'Victor',
  'Louis',
  'Thomas',
]
const WOMEN = [
  'Julie',
  'Léa',
  'Chloé',
  'Rosalie',
  'Camille',
  'Alice',
  'Florence',
  'Maude',
  'Sarah',
  'Béatrice',
  'Emma',
  'Justine',
  'Noémie',
  'Clara',
  'Mélodie',
  'Jade',
]
const COAT_COLORS = ['#1b1b1d', '#3a3a3e', '#5a3a26', '#8a6a4a', '#c7a978', '#2d3b55', '#4a5d3a', '#7a1f22']
const JEANS_COLORS = ['#3d5a80', '#2d3b55', '#6c8ebf', '#1b1b1d', '#3a3a3e', '#10202e']
const SHOE_COLORS = ['#1b1b1d', '#e9e7e1', '#5a3a26', '#3a3a3e', '#8a6a4a', '#7a1f22', '#2d3b55']

/** A part of a sheet, at any depth. */
export type PartialSpec<T = CharacterSpec> = {
  [K in keyof T]?: T[K] extends object ? PartialSpec<T[K]> : T[K]
}

/** The same seed always gives the same person; `overrides` are laid over the drawn sheet. */
export function randomSpec(
  seed: number | string | Generator = Date.now(),
  overrides: PartialSpec = {},
): CharacterSpec {
  // A generator passed in is used from where it stands, so a caller can draw several people from
  // one sequence. Strings are hashed to a number first.
  const g: Generator =
    typeof seed === 'function' ? seed : rng(typeof seed === 'string' ? hashStr(seed) : seed)

  const G = (mean: number, deviation: number) => gaussian(g, mean, deviation)
  const U = (a: number, b: number) => uniform(g, a, b)
  const C = (p: number) => chance(g, p)
  const P = <T>(...list: readonly T[]) => pick(g, list)
  /** Around 1, three deviations at most. */
  const V = (s: number) => clamp(G(1, s), 1 - 3 * s, 1 + 3 * s)
  /** One of the first colours of the fabrics. */
  const F = (n: number) => pick(g, FABRIC_COLORS.slice(0, n))
  // The weights are relative and need no fixed sum. The entries go in as written, so the order of
  // the keys counts too.
  const W = <K extends string>(weights: Partial<Record<K, number>>) =>
    weightedPick(g, Object.entries(weights) as [K, number][])

  // The sex is read from the overrides before anything is drawn, because names, measures and
  // clothes depend on it; merged only at the end, it would sit on a body drawn for the other sex.
  // A value of 0.5 or more counts as a woman.
  const wanted = overrides.body?.sex
  const woman = wanted === undefined || wanted === null ? C(0.5) : wanted >= 0.5
  const spec = createDefaultSpec(woman ? 'female' : 'male')
  spec.id = newId(g)
  spec.name = pick(g, woman ? WOMEN : MEN)

  const { body, face, hair, outfit } = spec
  body.height = Math.round(woman ? clamp(G(164, 6.5), 145, 205) : clamp(G(177, 7), 145, 205))
  body.headSize = V(0.03)
  body.neckLength = V(0.08)
  body.torsoLength = V(0.03)
  body.armLength = V(0.025)
  body.legLength = V(0.03)
  // The factor is applied after the clamp: `V(0.04)` lies between 0.88 and 1.12, so a man's
  // shoulders lie between about 0.90 and 1.14.
  body.shoulderWidth = V(0.04) * (woman ? 0.97 : 1.02)
  body.hipWidth = V(0.04) * (woman ? 1.06 : 1)
  body.weight = clamp(G(0.05, 0.38), -0.9, 1)
  // Above a weight of 0.1 the belly can grow with it: at 0.5 it is drawn from 0 to 0.55. The outer
  // clamp matters near weight 1, where the draw can reach 1.1.
  body.belly = clamp(body.weight > 0.1 ? U(0, 1.1 * body.weight) : U(0, 0.12), 0, 1)
  body.waist = clamp((woman ? 0.94 : 1) + 0.08 * body.weight + G(0, 0.03), 0.8, 1.25)
  body.muscle = clamp(U(0, woman ? 0.35 : 0.7), 0, 1)
  // Men draw a value as well, though their chest is set to 0. Without that draw, everything after
  // it would change for them.
  const chest = woman ? clamp(G(0.45, 0.18), 0.1, 0.95) : U(0, 0.2)
  body.chest = woman ? chest : 0
  body.butt = woman ? clamp(G(0.45, 0.15), 0.1, 0.9) : U(0.1, 0.4)
  body.armThickness = V(0.05)
  body.legThickness = V(0.05)
  // The index is kept because eye and hair colours depend on it: tones past index 4 take one of
  // the first three eye colours, and those past 5 one of the first three hair colours.
  const tone = Math.floor(g() * SKIN_TONES.length)
  body.skin = SKIN_TONES[tone]

  face.eyeColor = pick(g, tone > 4 ? EYE_COLORS.slice(0, 3) : EYE_COLORS)
  if (!woman) {
    face.beard = W({ none: 5, stubble: 2, short: 1.2, full: 1, goatee: 0.8, chinstrap: 0.4 })
    const bearded = face.beard === 'short' || face.beard === 'full'
    // A short or full beard brings a thick moustache in 80% of cases; the rest draw from the
    // weights like everybody else. Other faces skip the 0.8 draw altogether.
    face.moustache =
      bearded && C(0.8) ? 'thick' : W({ none: 6, thin: 0.6, thick: 1, handlebar: 0.3, horseshoe: 0.3 })
  }
  face.nose = clamp(G(0.5, 0.18), 0, 1)
  face.makeup = woman ? U(0, 0.7) : 0

  hair.style = woman
    ? W({ long: 4, bob: 3, ponytail: 3, bun: 2, curly: 1.5, messy: 0.8, short: 1, afro: 0.6, buzz: 0.2 })
    : W({
        short: 5,
        styled: 3,
        messy: 2,
        buzz: 2.5,
        bald: 1.2,
        curly: 0.8,
        bob: 0.4,
        long: 0.5,
        ponytail: 0.4,
        mohawk: 0.2,
        afro: 0.6,
      })
  const locks = ['long', 'curly', 'bob', 'ponytail', 'bun'].includes(hair.style) && C(woman ? 0.35 : 0.1)
  // `1` is listed twice, so it comes up twice as often as `2`.
  hair.locksLeft = locks && C(0.8) ? P('1', '1', '2') : '0'
  // If the left side got none, the right side surely gets some, so `locks` never ends with both
  // sides at `0`.
  hair.locksRight = locks && (hair.locksLeft === '0' || C(0.7)) ? P('1', '1', '2') : '0'
  hair.lockPosition = Math.round(U(0.2, 0.8) * 100) / 100
  hair.lockLength = Math.round(
    hair.style === 'long' ? U(25, 45) : hair.style === 'bob' ? U(10, 20) : U(12, 30),
  )
  // Age is drawn before the hair colour, which needs it: above 0.7 the hair is grey or white in
  // 60% of cases, otherwise in 5%.
  face.age = clamp(G(0.4, 0.22), 0, 1)
  hair.color = C(face.age > 0.7 ? 0.6 : 0.05)
    ? P('#8f8f8f', '#dcdcd6')
    : pick(g, HAIR_COLORS.slice(0, tone > 5 ? 3 : 12))

  const { top, coat, jacket, bottom, shoes, gloves, hat, glasses, belt, mask } = outfit
  top.style = woman
    ? W({ tshirt: 5, sweater: 2, shirt: 2, turtleneck: 1.5 })
    : W({ tshirt: 5, sweater: 2, shirt: 3, turtleneck: 1, none: 0.3 })
  top.sleeves = W({ short: 4, long: 4, threeQuarter: 1.2, none: woman ? 1.2 : 0.5 })
  // Replaces the sleeves drawn just above, so these two styles never come with short sleeves or
  // none.
  if (top.style === 'turtleneck' || top.style === 'sweater') top.sleeves = C(0.8) ? 'long' : 'threeQuarter'
  top.fit = W({ normal: 5, tight: 2, loose: 2 })
  top.tucked = top.style === 'shirt' && C(0.5)
  top.color = F(24)
  top.pattern =
    top.style === 'shirt'
      ? W({ solid: 5, plaid: 3, vstripes: 2, checker: 0.5 })
      : W({
          solid: 12,
          hstripes: 2,
          vstripes: 1,
          plaid: 2,
          checker: 0.5,
          dots: 1,
          camo: 0.7,
          leopard: 0.3,
        })
  top.color2 = F(24)

  // One number decides both layers, so nobody gets a coat and a jacket together: below 0.14 a
  // coat, from there to 0.45 a jacket, above that neither. A draw of 0.3 gives a jacket.
  const layers = g()
  coat.type = layers < 0.14 ? P('short', 'mid', 'long') : 'none'
  jacket.type =
    coat.type === 'none' && layers < 0.45 ? W({ bomber: 3, blazer: 2, vest: 1, hoodie: 3 }) : 'none'
  // Cut and colours are drawn even when there is no jacket, so an override that only sets the type
  // still finds them filled in.
  jacket.open = C(0.6)
  jacket.fit = W({ normal: 4, loose: 2, tight: 1 })
  jacket.color = F(16)
  jacket.pattern = W({ solid: 10, camo: 1, plaid: 1 })
  jacket.color2 = F(24)
  coat.open = C(0.5)
  coat.color = pick(g, COAT_COLORS)

  bottom.type = woman ? W({ jeans: 4, pants: 3, skirt: 2.5 }) : W({ jeans: 5, pants: 4 })
  bottom.length =
    bottom.type === 'skirt'
      ? W({ short: 2, bermuda: 3, threeQuarter: 2, long: 1 })
      : W({ long: 10, short: 1.5, bermuda: 1.5, threeQuarter: woman ? 1.5 : 0.3 })
  bottom.fit = W({ normal: 5, tight: 2, loose: 2 })
  // Jeans have a fixed pattern and second colour and draw only their main colour, so they take
  // fewer draws than other bottoms.
  if (bottom.type === 'jeans') {
    bottom.pattern = 'denim'
    bottom.color = pick(g, JEANS_COLORS)
    bottom.color2 = '#9fb3c8'
  } else {
    bottom.pattern = W({ solid: 12, plaid: 1, camo: 0.6, vstripes: 0.4 })
    bottom.color = F(16)
    bottom.color2 = F(24)
  }

  shoes.type = W({ sneakers: 4, shoes: 3, boots: 2, tallBoots: woman ? 1 : 0.2 })
  shoes.color = pick(g, SHOE_COLORS)
  shoes.color2 = P('#e9e7e1', '#1b1b1d', '#c9c3b5')
  gloves.type = W({ none: 12, full: 1, fingerless: 0.5 })
  hat.type = W({ none: 10, cap: 1.2, tuque: 1, fedora: 0.4, beret: woman ? 0.5 : 0.1 })
  hat.color = F(24)
  glasses.type = W({ none: 8, glasses: 1.5, sunglasses: 0.8 })
  belt.enabled = C(0.6)
  belt.color = P('#1b1b1d', '#3a2618', '#5a3a26')
  // The visor is drawn here, apart from the rest of the hat; moving it up would shift the draws
  // for glasses and belt.
  hat.visor = C(0.2) ? 'back' : 'front'
  mask.type = C(0.015) ? 'cult' : 'none'
  mask.color = pick(g, BARK_COLORS)
  mask.color2 = F(16)

  top.finish = C(0.04) ? 'satin' : 'matte'
  // `&&` stops early, so only a bomber uses up this draw; the trousers' finish below works the
  // same way.
  jacket.finish = jacket.type === 'bomber' && C(0.35) ? 'leather' : 'matte'
  coat.finish = W({ matte: 10, leather: 1.5, vinyl: 0.3 })
  bottom.finish = bottom.type === 'pants' && C(0.03) ? 'leather' : 'matte'
  shoes.finish =
    shoes.type === 'sneakers'
      ? 'matte'
      : W({ leather: 3, matte: 1.5, rubber: shoes.type === 'shoes' ? 0 : 0.3 })
  gloves.finish = C(0.45) ? 'leather' : 'matte'
  belt.finish = C(0.6) ? 'leather' : 'matte'

  // About one person in eighty is put into a hazmat suit, over clothes already drawn. Being the
  // last draw, it disturbs no other.
  if (C(0.012)) dressHazmat(spec)
  // The overrides are merged after the suit, so they win over it as well, and the merged sheet is
  // what gets normalised.
  return normalizeSpec(mergeSheet(spec, overrides))
}
