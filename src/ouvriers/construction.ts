// What a worker does with a request: the same build that the page would make, packed for the way there.

import type { AtlasCanvas } from '../characters/paint/brush'
import { paintMonsterSkin } from '../characters/paint/monster-skin'
import { BONES } from '../characters/rig'
import type { CharacterBuild, InteriorData } from '../characters/types'
import { finishRig } from '../characters/workshop/assemble'
import { computeCharacter } from '../characters/workshop/build'
import { type BuildReply, type BuildRequest, packBuildResult } from '../characters/workshop/emballage'
import { rngOf } from '../shared/random'

/** As much of a `Character` as there is without a scene. */
export interface LightCharacter extends Pick<CharacterBuild, 'spec' | 'rig' | 'parts'> {
  mesh: { geometry: CharacterBuild['geometry'] }
  skeleton: { bones: { name: string }[] }
}
export type InteriorStep = (character: LightCharacter) => InteriorData

let interieur: InteriorStep | null = null

/** Who knows wounds hands in here what is prepared for people that will be shot at. */
export function brancherInterieur(step: InteriorStep): void {
  interieur = step
}

/** Sets up the thread and begins to serve. */
export function workerBootstrap(): void {
  readBackCanvases()
  offerCanvases()
  globalThis.onmessage = onmessage
  globalThis.postMessage({ pret: true } satisfies BuildReply)
}

function onmessage({ data }: MessageEvent<BuildRequest>): void {
  const start = performance.now()
  try {
    const { reply, transfer } = answer(data, start)
    globalThis.postMessage(reply, { transfer })
  } catch (error) {
    const err = (error instanceof Error && error.stack) || String(error)
    globalThis.postMessage({ id: data.id, ok: false, err } satisfies BuildReply)
  }
}

function answer({ id, spec, opts, badge, monstre }: BuildRequest, start: number) {
  const build = computeCharacter(spec, opts, badge)
  const { parts, rig, geometry, map } = build
  const retouche = Boolean((map.image as AtlasCanvas).decoupeLissee)
  // What the page paints again would cover the skin: then it paints that too.
  const peau = (monstre ?? null) !== null && !retouche
  if (peau) paintMonsterSkin({ spec, parts, mesh: { material: { map } } }, rngOf(`peau:${monstre}`))
  if (opts?.interieur && interieur) {
    finishRig(build)
    const skeleton = { bones: BONES.map(({ name }) => ({ name })) }
    build.interieur = interieur({ spec, rig, parts, mesh: { geometry }, skeleton })
  }
  const { msg, transfer } = packBuildResult(build)
  const ms = performance.now() - start
  return { reply: { id, ok: true, ms, retouche, peau, ...msg } satisfies BuildReply, transfer }
}

type GetContext = OffscreenCanvas['getContext'] & { __memoire?: boolean }

/** Painters read their pixels all the time: canvases stay in main memory unless somebody says otherwise. */
function readBackCanvases(): void {
  if (typeof OffscreenCanvas === 'undefined') return
  const { prototype } = OffscreenCanvas
  const original = prototype.getContext as GetContext
  if (original.__memoire) return
  const getContext = function (this: OffscreenCanvas, kind: string, options?: object) {
    const wanted = kind === '2d' ? { willReadFrequently: true, ...options } : options
    return original.call(this, kind as '2d', wanted)
  } as GetContext
  getContext.__memoire = true
  prototype.getContext = getContext
}

/** A document that makes canvases, and nothing else. */
function offerCanvases(): void {
  if ('document' in globalThis) return
  const createElement = (tag: string) => {
    if (tag !== 'canvas') throw new Error(`ouvrier : pas de <${tag}> dans un Worker`)
    return new OffscreenCanvas(300, 150)
  }
  Object.assign(globalThis, { document: { createElement } })
}
