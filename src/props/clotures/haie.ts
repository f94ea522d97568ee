// One section of a cedar hedge: a dark, lumpy heart with sprigs all over it.
import { BoxGeometry, type BufferGeometry, DoubleSide, type Group, PlaneGeometry, type Texture } from 'three'
import { type Context2D, canvas2d } from '../../shared/canvas'
import { TAU } from '../../shared/maths'
import { type Generator, rng } from '../../shared/random'
import { canvasTexture } from '../../shared/texture'
import { fbm, makeTexture } from '../../world/textures/tex'
import {
  bakeVertexShade,
  displaceVertices,
  finalMaterial,
  mergeByMaterial,
  mixBytes,
  outdoorMatteMaterial,
} from '../final'
import { partsOf } from '../vegetation/formes'

/**
 * Half the length of a section, which runs from -0.75 to 0.75 along x.
 */
const HALF = 0.75
const HEIGHTS = { y0: 0, y1: 2.1 }
/** The side of a sprig that lies on top. */
const TOP = 0

/**
 * One generator with a fixed seed makes all the sprigs in turn, so the hedge comes out the same on
 * each call, and one more draw anywhere changes the sprigs after it.
 */
export function buildCedarHedge(): Group {
  const random = rng(6603)
  const sprigs: BufferGeometry[] = []
  for (const side of [-1, 1]) {
    for (let i = 0; i < 70; i++) {
      // The exponent moves sprigs upwards: a draw of 0.5 gives 0.574 and a height of 1.18 instead
      // of 1.05. In z they start at 0.42 or more, just outside the heart's face at 0.4.
      const [x, y, z] = [
        (random() - 0.5) * 1.5,
        0.15 + 1.8 * random() ** 0.8,
        side * (0.42 + 0.08 * random()),
      ]
      // Below half a metre about four in ten are left out, which thins the foot. The second draw
      // is made for these low ones alone.
      if (y >= 0.5 || random() >= 0.4) sprigs.push(sprig(random, x, y, z, side))
    }
  }
  for (let i = 0; i < 26; i++)
    sprigs.push(sprig(random, (random() - 0.5) * 1.5, 2.02 + 0.06 * random(), (random() - 0.5) * 0.85, TOP))

  const dark = finalMaterial('final:haie:cœur', () => outdoorMatteMaterial(cedarHeartTex(), { bumpScale: 4 }))
  const green = finalMaterial('final:haie:rameaux', () =>
    outdoorMatteMaterial(null, {
      map: cedarSprigTex(),
      flatShading: false,
      alphaTest: 0.5,
      side: DoubleSide,
    }),
  )
  return mergeByMaterial([{ geo: heart(), mat: dark }, ...partsOf(sprigs, green)], 'haie de cèdres')
}

function heart(): BufferGeometry {
  const noise = fbm(77, 3, 3)
  const box = displaceVertices(new BoxGeometry(2 * HALF, 2, 0.8, 6, 8, 4).translate(0, 1, 0), v => {
    // The sign makes both faces swell outwards together and leaves the middle plane alone. The
    // foot is drawn in, from 0.4 to about 0.35. Nothing moves in x, so the ends stay flush with
    // the next section.
    const swell = (noise(0.6 * v.x + 0.5, 0.4 * v.y + 0.3 * v.z + 0.5) - 0.5) * 0.14
    v.z = (v.z + Math.sign(v.z) * swell) * (v.y < 0.3 ? 0.88 : 1)
    if (v.y > 1.9) v.y += swell / 2
  })
  return bakeVertexShade(box, { ...HEIGHTS, dark: 0.3, seed: 81, uvScale: [1.5, 2] })
}

function sprig(random: Generator, x: number, y: number, z: number, side: number): BufferGeometry {
  const size = (side === TOP ? 0.36 : 0.3) + 0.16 * random()
  // The pivot lies a little above the lower edge, so the turns below swing a sprig about its stem:
  // at size 0.4 it reaches from -0.05 to 0.41.
  const card = new PlaneGeometry(size, 1.15 * size).translate(0, 0.45 * size, 0)
  if (side === TOP) card.rotateX(-Math.PI / 2 + (random() - 0.5) * 0.9).rotateY(random() * TAU)
  else {
    // Tips lean into the hedge by 0 to 0.7 radians, which turns the faces towards the sky. This
    // comes before the turn to the sprig's side, so it works alike for both.
    card.rotateX((random() - 0.5) * 0.7 - 0.35).rotateZ((random() - 0.5) * 1.6)
    card.rotateY((side > 0 ? 0 : Math.PI) + (random() - 0.5) * 0.9)
  }
  const bright = 0.75 + 0.35 * random()
  // On the sides the light grows from 0.8 at the ground to 1.15 at 2.1 m, where it meets that of
  // the top. Blue doesn't follow, so higher sprigs look yellower.
  const sunlit = bright * (side === TOP ? 1.15 : 0.8 + (0.35 * y) / 2.1)
  // sections are laid end to end by their bounds
  card.translate(x, y, z).computeBoundingBox()
  const { min, max } = card.boundingBox!
  // A card that reaches from 0.6 to 0.9 is moved back by 0.15, to end at 0.75.
  card.translate(Math.max(0, -HALF - min.x) - Math.max(0, max.x - HALF), 0, 0)
  return bakeVertexShade(card, {
    ...HEIGHTS,
    dark: 0.45,
    seed: Math.floor(1e6 * random()),
    tint: [sunlit, sunlit, bright],
    two: true,
  })
}

function cedarHeartTex(): Texture {
  return makeTexture('cèdre:cœur', 64, () => {
    const [mass, fine] = [fbm(6621, 10, 3), fbm(6622, 24, 2)]
    return (u, v) => {
      let tone = mixBytes([18, 34, 16], [52, 86, 36], 0.8 * mass(u, v) + 0.4 * fine(u, v))
      if (fine(1.3 * u, v) < 0.28) tone = mixBytes(tone, [8, 14, 8], 0.7)
      return fine(u, 1.4 * v) > 0.74 ? mixBytes(tone, [96, 120, 52], 0.5) : tone
    }
  })
}

/** A fan of six twigs, each with rows of scale leaves to both sides. */
function cedarSprigTex(): Texture {
  const { canvas, ctx } = canvas2d(64, 64)
  const random = rng(6611)
  for (let i = 0; i < 6; i++) {
    let [x, y] = [32 + (random() - 0.5) * 10, 62]
    // The canvas's y points down, so minus a quarter turn is up. The twigs fan out from -0.8 to
    // 0.8 radians about it.
    let heading = -Math.PI / 2 + (i - 2.5) * 0.32 + (random() - 0.5) * 0.15
    for (let step = 0; step < 9; step++) {
      ctx.strokeStyle = '#3a2a1a'
      ctx.beginPath()
      ctx.moveTo(x, y)
      // Nine steps of 6 pixels make 54, so a straight twig climbs from 62 to 8 and stays on the
      // canvas.
      x += 6 * Math.cos(heading)
      y += 6 * Math.sin(heading)
      ctx.lineTo(x, y)
      ctx.stroke()
      for (const side of [-1, 1]) leaflets(ctx, random, x, y, heading + side * (0.9 + 0.3 * random()), step)
      dab(ctx, x, y, 2.2, 1.5, heading, [46 + 4 * step, 78 + 5 * step, 34])
      heading += (random() - 0.5) * 0.25
    }
  }
  return canvasTexture(canvas, { name: 'cèdre:rameau' })
}

function leaflets(
  ctx: Context2D,
  random: Generator,
  x: number,
  y: number,
  angle: number,
  step: number,
): void {
  // Leaf rows get shorter towards the tip: up to 10 pixels at the first step, under 7 at the last.
  const length = 5 + 5 * random() * (1 - step / 12)
  for (let along = 0; along < length; along += 1.4) {
    const out = along / length
    const light = 0.55 + 0.3 * random() + 0.25 * out
    const tone = [30 + 70 * light * out, 60 + 70 * light, 26 + 20 * light]
    dab(ctx, x + along * Math.cos(angle), y + along * Math.sin(angle), 1.6 - 0.6 * out, 1.1, angle, tone)
  }
}

function dab(
  ctx: Context2D,
  x: number,
  y: number,
  long: number,
  wide: number,
  angle: number,
  tone: number[],
): void {
  ctx.fillStyle = `rgb(${tone.map(Math.round).join()})`
  ctx.beginPath()
  ctx.ellipse(x, y, long, wide, angle, 0, TAU)
  ctx.fill()
}
