// What ligaments can do, shown on the preview page: chase a red marker, and hold a thing that floats.
import {
  BoxGeometry,
  IcosahedronGeometry,
  Mesh,
  MeshBasicMaterial,
  MeshLambertMaterial,
  type Object3D,
  Vector3,
} from 'three'
import type { MonsterBody, TendrilReach } from '../../types'

const { sin, max } = Math

/** `at` brings its prop to a moment. */
export interface Demo {
  m: MonsterBody
  prop: Object3D
  at(t: number): void
  h?: TendrilReach | null
  id?: string
}

export function makeProps(): { marker: Mesh; floater: Mesh } {
  const marker = new Mesh(
    new IcosahedronGeometry(0.028),
    new MeshBasicMaterial({ color: '#d0302a', fog: false }),
  )
  const floater = new Mesh(
    new BoxGeometry(0.075, 0.03, 0.11),
    new MeshLambertMaterial({ color: '#b7c6c1', flatShading: true }),
  )
  floater.castShadow = true
  marker.visible = floater.visible = false
  return { marker, floater }
}

/** One with a stump, and another than `taken` if there is one. */
export function demoMonster<M extends MonsterBody>(list: M[], taken?: MonsterBody): M | undefined {
  // If `taken` is the only one with a stump it comes back all the same; a list without stumps
  // gives undefined.
  const maimed = list.filter(({ stumps }) => stumps.length)
  return maimed.find(m => m !== taken) ?? maimed[0]
}

export function reachDemo(m: MonsterBody, marker: Object3D): Demo {
  const [{ key, P }] = m.stumps
  const { x, y, z } = P
  // The marker swings about a point in front of the stump: for a stump at y 0.3 its height runs
  // from 0.25 to 0.55, and z goes from level with the stump to 1.2 beyond it.
  const at = (t: number) =>
    marker.position.set(
      x + 0.3 * sin(0.5 * t),
      max(0.5, y) - 0.1 + 0.15 * sin(0.9 * t),
      z + 0.6 + 0.6 * sin(0.33 * t - 1.2),
    )
  // Puts the marker at its place for the monster's own time before `reach` is given its position.
  at(m.tendrils.time)
  return { m, prop: marker, at, h: m.tendrils.reach(key, marker.position, { count: 4, maxDist: 1.2 }) }
}

export function bridgeDemo(m: MonsterBody, floater: Object3D): Demo {
  const { key, P } = m.stumps.find(stump => stump.key.startsWith('arm')) ?? m.stumps.at(-1)!
  const { x, y, z } = P
  // Away from the body's middle: a stump at a smaller x than the root gives −1, and the floater
  // hangs 0.14 to 0.30 further out on that side.
  const side = x < m.c.root.position.x ? -1 : 1
  const [back, end] = [new Vector3(), new Vector3()]
  const at = (t: number) => {
    floater.position.set(
      x + side * (0.22 + 0.08 * sin(0.7 * t)),
      max(0.35, y) + 0.1 + 0.08 * sin(1.3 * t),
      z + 0.38 + 0.1 * sin(0.45 * t),
    )
    floater.rotation.set(0.4 * sin(0.8 * t), 0.5 * t, 0.3 * sin(0.6 * t))
    back.set(0, 0, -1).applyQuaternion(floater.quaternion)
    // The box is 0.11 deep, so 0.055 along `back` is the centre of its rear face. Both vectors are
    // rewritten in place, and the bridge is handed these same two.
    end.copy(floater.position).addScaledVector(back, 0.055)
  }
  at(m.tendrils.time)
  return { m, prop: floater, at, id: m.tendrils.bridge('demo', key, end, { thickness: 0.026, dirB: back }) }
}
