// A bare skeleton of average build, for tests of what moves it.
import { Vector3 } from 'three'
import { bodyTemplate } from '../body/template'
import { BONES, buildSkeleton, computeRig } from '../rig'
import { createDefaultSpec } from '../spec'
import type { BuiltSkeleton, Rig } from '../types'

export function essaiSquelette(): BuiltSkeleton & { rig: Rig } {
  const rig = computeRig(createDefaultSpec('male'), bodyTemplate(0))
  for (const { joint } of BONES) if (joint) rig.J[joint] ??= rig.J.neck.clone().add(new Vector3(0, 0, 0.1))
  return { rig, ...buildSkeleton(rig) }
}
