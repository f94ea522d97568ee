/*
 * Fires a repeatable random run of shots, cuts, healing and frame updates at two generated
 * characters and requires that nothing throws or turns non-finite. Each character gets its own
 * ShootMode and up to 140 steps; a step performs one action, advances up to 11 frames, then
 * inspects bones and meshes. Problems collect in one shared list that is asserted empty at the
 * end, so a single run can report several failures.
 */
import { type Mesh, PerspectiveCamera, Scene, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { buildCharacter, prepareSpec } from '../characters/index'
import { randomSpec } from '../characters/random-spec'
import { ShootMode } from './shoot'
import type { Calibre, LimbKey } from './types'

it('survives anything', { timeout: 400000 }, async () => {
  const container = document.createElement('div')
  const canvas = document.createElement('canvas')
  document.body.append(container)
  const camera = new PerspectiveCamera(40, 2, 0.1, 10)
  let seed = 7
  // Multiplicative generator: seed 7 becomes 117649, giving about 0.000055. Products stay below
  // 2^53, so they are exact. The state carries over to the second character, and adding or
  // removing one draw changes everything after it.
  const R = () => ((seed = (seed * 16807) % 2147483647) / 2147483647)
  const notes: string[] = []
  const times: Record<string, number[]> = {}
  const up: number[] = []
  const slow: string[] = []
  for (let n = 0; n < 2; n++) {
    const character = buildCharacter(prepareSpec(randomSpec('essai ' + n)))
    character.root.position.set(R(), 0, R())
    const s = new ShootMode({ scene: new Scene(), container, camera, renderer: { domElement: canvas } }, () => character)
    s.vp.scene.add(character.root)
    for (let i = 0; i < 140; i++) {
      const a = R() * 6.28
      const from = new Vector3(Math.cos(a) * 3, 0.1 + R() * 1.8, Math.sin(a) * 3).add(character.root.position)
      const to = new Vector3((R() - 0.5) * 0.5, R() * 1.8, (R() - 0.5) * 0.3).add(character.root.position)
      // `sub` works in place, so `to` now holds the offset from `from` and is no longer a point.
      // Its length is not normalised.
      const dir = to.sub(from)
      const what = R()
      const t0 = performance.now()
      let name = ''
      try {
        s.size = (1 + Math.floor(R() * 4)) as Calibre
        // The thresholds are cumulative: 0.65 fails 0.5 and 0.62, then picks the scratch. In the
        // sever and amputate branches `k[4]` is the side letter, so 'arm.L' can give 'forearm.L'.
        if (what < 0.5) { name = 'ray'; s.fireRay(from, dir, 0.3 + R() * 2) }
        else if (what < 0.62) { name = 'volley'; s.fireRays(from, Array.from({ length: 7 }, () => dir.clone().normalize().add(new Vector3(R() - 0.5, R() - 0.5, R() - 0.5).multiplyScalar(0.06)))) }
        else if (what < 0.7) { name = 'scratch'; s.scratch(from.addScaledVector(dir, 0.6), dir) }
        else if (what < 0.76) { name = 'close'; s.closeHoles((s.damage?.holes ?? []).filter(() => R() < 0.4)) }
        else if (what < 0.82) { name = 'sever'; s.sync(); const k = (['arm.L', 'arm.R', 'leg.L', 'leg.R', 'neck'] as const)[Math.floor(R() * 5)]!; const b = k === 'neck' ? 'head' : `${k.startsWith('arm') ? ['upperarm', 'forearm', 'hand'][Math.floor(R() * 3)] : ['thigh', 'shin', 'foot'][Math.floor(R() * 3)]}.${k[4]}`; s.severAt(k, { bone: b, t: k === 'neck' ? 0.05 : 0.2 + R() * 0.6 }, null) }
        else if (what < 0.85) { name = 'amputate'; const k = (['arm.L', 'arm.R', 'leg.L', 'leg.R'] as LimbKey[])[Math.floor(R() * 4)]!; s.amputate(k, { bone: `${k.startsWith('arm') ? 'forearm' : 'shin'}.${k[4]}`, t: 0.4 }) }
        else if (what < 0.88) { name = 'heal'; s.clearMarks() }
        else if (what < 0.9) { name = 'rise'; s.reactor?.rise({}) }
        else if (what < 0.92) { name = 'bleed'; s.bleed(40) }
        else { name = 'pieces'; for (const p of s.pieces) { if (R() < 0.5) p.kick(p.root.position, dir.clone().normalize()); else p.release() } }
        if (i > 0) { const d = performance.now() - t0; (times[name] ??= []).push(Math.round(d)) }
        const frames = Math.floor(R() * 12)
        for (let f = 0; f < frames; f++) { const u0 = performance.now(); s.update(R() < 0.1 ? 0 : R() * 0.08); const d = performance.now() - u0; up.push(d); if (d > 60) slow.push(`${name} +${f} ${Math.round(d)} ${s.reactor?.state}`) }
      } catch (e) {
        notes.push(`${n}/${i} ${name}: ${(e as Error).stack?.split('\n').slice(0, 5).join(' | ')}`)
      }
      // One NaN or infinity makes the whole sum non-finite, so a single test covers three numbers.
      for (const bone of character.skeleton.bones)
        if (!Number.isFinite(bone.quaternion.x + bone.position.x + bone.quaternion.w)) { notes.push(`${n}/${i} ${name}: NaN ${bone.name} ${s.reactor?.state}`); break }
      s.group.traverse(o => {
        const p = (o as Mesh).geometry?.attributes.position
        if (p && p.count && !Number.isFinite(p.getX(0) + p.getX(p.count - 1))) notes.push(`${n}/${i} ${name}: NaN mesh ${o.name}`)
      })
      // The list is shared, so once it passes 12 the next character also stops after its first
      // step.
      if (notes.length > 12) break
    }
    s.dispose()
    // Calls made after `dispose` must not throw either.
    try { s.update(0.016); s.fireRay(new Vector3(0, 1, 3), new Vector3(0, 0, -1)); s.setEnabled(true); s.clearMarks() } catch (e) { notes.push(`after: ${(e as Error).stack}`) }
    expect(character.mesh.userData.damaged).toBeFalsy()
  }
  // Printed before the final assertion, so the eight slowest timings per action appear even when
  // notes were collected.
  console.log(JSON.stringify(Object.fromEntries(Object.entries(times).map(([k, v]) => [k, v.sort((a, b) => b - a).slice(0, 8)]))), slow.join('; '))
  expect(notes).toEqual([])
})
