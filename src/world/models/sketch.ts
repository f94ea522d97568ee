// The blockout shapes as shared models: drawn once for each kind, then placed as often as the map asks.
import { type BufferGeometry, Group, Mesh } from 'three'
import type { BuiltModel, ModelInfo } from '../types'
import { BatchBuilder, materialForKind } from './batch'
import { cachedBuild } from './catalog'

/**
 * The sketch of that key (`prop/banc`, `furniture/table`). What `draw` returns is kept as its `info`; an empty
 * record stands for nothing.
 */
export function cachedSketch<Info extends object = ModelInfo>(
  key: string,
  draw: (batch: BatchBuilder) => Info | undefined,
): Omit<BuiltModel, 'info'> & { info: Partial<Info> } {
  const built = cachedBuild(key, () => {
    const batch = new BatchBuilder()
    batch.jitter = 0.04
    const info = draw(batch) ?? {}
    return { group: batch.flush(key), info: info as ModelInfo }
  })
  return built as unknown as Omit<BuiltModel, 'info'> & { info: Partial<Info> }
}

/** One geometry with its own vertex colours, as a model. */
export function sketchMesh(geometry: BufferGeometry, kind = 'vc'): Group {
  return new Group().add(new Mesh(geometry, materialForKind(kind)))
}
