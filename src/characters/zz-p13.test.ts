/*
 * Finds triangles wound against their neighbours in the hair of each style in HAIR_STYLES, on a
 * male and a female body. The body comes first, the hair is appended to the same builder, and only
 * the appended triangles are walked edge by edge. The counts go to the console.
 */
import { Vector3 } from 'three'
import { it } from 'vitest'
import { essaiCorps } from './essai-corps'
import { createDefaultSpec } from './spec'
import { buildClearance } from './clearance'
import { buildHair } from './hair'
import { MeshBuilder } from './mesh-builder'
import { HAIR_STYLES } from './hair-styles'
it('x', () => {
  for (const sex of ['male','female'] as const) for (const style of HAIR_STYLES.keys()) {
  const spec = createDefaultSpec(sex); spec.hair.style = style as never
  const { parts, rig, gb, detail, atlas } = essaiCorps(spec)
  const clearance = buildClearance(parts, gb)
  // Taken right before the hair, so that the body's own triangles stay out of the count.
  const first = gb.idx.length
  const v0 = gb.count
  buildHair(gb, { spec, rig, detail, atlas, parts, glass: new MeshBuilder(512), clearance }, [])
  const dir = new Map<string, number>()
  let bad = 0
  const at = (i: number) => i
  const P = (i: number) => new Vector3().fromArray(gb.pos, 3 * i)
  const places: string[] = []
  for (let i = first; i < gb.idx.length; i += 3) if (P(gb.idx[i+1]).sub(P(gb.idx[i])).cross(P(gb.idx[i+2]).sub(P(gb.idx[i]))).length() > 1e-7) for (let k = 0; k < 3; k++) {
    const [a, b] = [at(gb.idx[i + k]), at(gb.idx[i + (k + 1) % 3])]
    const key = a < b ? `${a} ${b}` : `${b} ${a}`
    // Neighbours wound alike cross a shared edge in opposite directions: 5 to 9 gives 1, 9 to 5
    // gives -1, both under "5 9". The same sign twice running is a wrong edge.
    const s = a < b ? 1 : -1
    const degenerate = [0,1,2].every(c => gb.pos[3*a+c] === gb.pos[3*b+c])
    if (degenerate) continue
    // With d = 17, offset 240 reads i1/2: it is past 221, and the remaining 19 is 1 × 17 + 2.
    if (dir.get(key) === s) { bad++; const d = 17, v = (a - v0); places.push(`${v >= d * 13 ? 'i' : 'o'}${Math.floor(v % (d * 13) / d)}/${v % (d*13) % d}`) }
    dir.set(key, s)
  }
  console.log(sex, style, 'vertices', gb.count - v0, 'triangles', (gb.idx.length - first) / 3, 'wrong edges', bad, style === 'long' || style === 'bob' || style==='curly' ? places.join(' ') : '')
  }
})
