/*
 * Compares the stored body data with what the generators make now, then tests that data on its
 * own. The clay is measured once, when the module loads, and its raw template feeds the mesh, seam
 * and picture generators, whose results must equal the stored ones exactly. So a change to the
 * clay fails here until generer.ts has run again. The later tests read only the stored data: a few
 * known radii, the closed skins, and the hands' place on their picture.
 */
import { describe, expect, it } from 'vitest'
import { BODY_TEMPLATES, HAND_IMAGE, PART_MESHES, PART_SEAMS } from '../../src/characters/data'
import { gabarits } from './gabarits'
import { coutures, maillages } from './maillages'
import { imageMain } from './main'

const g = gabarits()

describe('the data of the bodies', () => {
  it('is what the clay makes', () => {
    expect(BODY_TEMPLATES).toEqual(g)
    expect(PART_MESHES).toEqual(maillages(g.raw))
    expect(PART_SEAMS).toEqual(coutures(g.raw))
    expect(HAND_IMAGE).toEqual(imageMain(g.raw))
  })

  it('holds to the rows that were measured on the reference figures', () => {
    const { male, female } = BODY_TEMPLATES
    const head = male.parts.head.rings[10]
    // Radius k lies at azimuth k * π / 8, so 0 and 8 are opposite each other. Exact equality holds
    // because gabarit() writes these radii over the measured ones, and ring 10 isn't among those
    // smoothed afterwards.
    expect([head.t, head.c[0], head.r[0], head.r[8], head.r[3]]).toEqual([
      0.52, -0.00214, 0.0517, 0.0517, 0.03719,
    ])
    const chest = male.parts.torso.rings[6]
    // Torso rings are evenly spaced: -0.047 + 1.1555 * (0.04 + 0.92 * 6 / 9) = 0.7079.
    expect(chest.t).toBeCloseTo(0.7079, 3)
    expect([chest.r[0], chest.r[8], Math.max(...Array.from(chest.r))]).toEqual([0.07243, 0.07243, 0.12063])
    const hers = female.parts.torso.rings[6]
    expect([hers.r[0], hers.r[6]]).toEqual([0.06518, 0.09685])
  })
})

describe('the low-poly skins', () => {
  it.each(Object.entries(PART_MESHES))(
    '%s: every edge is shared, but for rims that a neighbour hides',
    (name, mesh) => {
      const { v, tri } = mesh
      // Lids and creases have vertices of their own at the same corners.
      const corner = (i: number) => [0, 1, 2].map(k => v[3 * i + k]).join(' ')
      const edges = new Map<string, number>()
      for (let i = 0; i < tri.length; i += 3) {
        const [a, b, c] = [0, 1, 2].map(j => corner(tri[i + j]))
        expect(new Set([a, b, c]).size, 'a triangle without an area').toBe(3)
        for (let j = 0; j < 3; j++) {
          const [p, q] = [corner(tri[i + j]), corner(tri[i + ((j + 1) % 3)])]
          // Neighbours run along a common edge in opposite directions: all face the same side.
          expect(edges.has(`${p},${q}`), `${name}: turned over at ${p},${q}`).toBe(false)
          edges.set(`${p},${q}`, tri[i + j])
        }
      }
      // An edge p,q is closed when a triangle also runs q,p. Those left over are judged by the t
      // and azimuth of the vertex they start from.
      const open = [...edges].filter(([e]) => !edges.has(e.split(',').reverse().join(',')))
      for (const [, vertex] of open) {
        const [t, theta] = [v[vertex * 3], Math.abs(v[vertex * 3 + 1])]
        const ear = name === 'head' && theta > 1.3 && theta < 2.2 && t > 0.25 && t < 0.5
        const thumb = name.startsWith('hand') && t < 0.3
        // The hips' rim lies in the trunk, and the game closes the thighs'.
        expect(t < -0.1 || ear || thumb, `a hole at ${t}, ${theta}`).toBe(true)
      }
    },
  )

  it('hands have their place on the picture, where fingers are skin and the palm wears a glove', () => {
    const { uv, x0, y0, w, h, size } = HAND_IMAGE
    const bytes = Uint8Array.from(atob(HAND_IMAGE.data), c => c.charCodeAt(0))
    expect(bytes.length).toBe(w * h * 3)
    for (const hand of ['hand_L', 'hand_R'] as const) {
      const { v } = PART_MESHES[hand]
      expect(uv[hand].length / 2).toBe(v.length / 3)
      for (let i = 0; i < v.length / 3; i++) {
        const x = Math.min(w - 1, Math.floor(uv[hand][2 * i] * size[0]) - x0)
        const y = Math.min(h - 1, Math.floor(uv[hand][2 * i + 1] * size[1]) - y0)
        expect(x >= 0 && y >= 0, `${hand} ${i} lies outside`).toBe(true)
        const [r, g, b] = bytes.subarray((y * w + x) * 3)
        expect(r + g + b, `${hand} ${i} lies on nothing`).toBeGreaterThan(0)
        // Dividing by the sum takes out the brightness: (200, 150, 120) gives 80 / 470 = 0.17,
        // which is skin, while a grey gives 0.
        const skin = (r - b) / (r + g + b) > 0.08
        if (v[3 * i] > 0.74) expect(skin).toBe(true)
        if (v[3 * i] < 0.4 && Math.abs(v[3 * i + 1]) > 1) expect(skin).toBe(false)
      }
    }
  })
})
