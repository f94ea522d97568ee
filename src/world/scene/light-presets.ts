// The light outside, from a map's `lumiere`: colours and strengths of sky, fog, sun or moon. Read by the world
// loader, the map viewer, the fog, sky and wet-ground effects, and the windows of a house.
import { Color } from 'three'
import type { LightPreset, MapDocument } from '../types'

type PresetRow = Omit<LightPreset, 'key' | 'dir'>

const LIGHT_PRESETS: Readonly<Record<string, PresetRow>> = {
  jour: {
    sky: '#8fb0d0',
    fogK: 2.4,
    hemi: ['#cfdcf0', '#5a5040', 1.7],
    sun: ['#fff2dc', 3, [0.45, 1, 0.3]],
    disc: ['soleil', '#fff6dc'],
    stars: 0,
    cloud: '#d6dbe2',
    mist: '#c4ccd2',
    inside: 1.6,
  },
  matin: {
    sky: '#c6c0b2',
    fogK: 1.7,
    hemi: ['#ddd2c0', '#4a4236', 1.35],
    sun: ['#ffd8a6', 2.4, [0.85, 0.45, -0.25]],
    disc: ['soleil', '#ffe4b8'],
    stars: 0,
    cloud: '#e2d6c6',
    mist: '#cdc6ba',
    inside: 1.3,
  },
  aube: {
    sky: '#57506c',
    fogK: 1.2,
    hemi: ['#8c7c9c', '#2e2830', 0.95],
    sun: ['#ff9a68', 1.3, [0.9, 0.16, -0.12]],
    disc: ['soleil', '#ff8a52'],
    stars: 0.3,
    cloud: '#9a7886',
    mist: '#8a7a88',
    inside: 0.9,
  },
  nuit: {
    sky: '#121722',
    fogK: 1,
    hemi: ['#7f8cab', '#2c2822', 1.25],
    sun: ['#aebde4', 1.5, [-0.45, 1, -0.4]],
    disc: ['lune', '#d8dceb'],
    stars: 1,
    cloud: '#2c3344',
    mist: '#7c868d',
    inside: 1,
  },
  'nuit très noire': {
    sky: '#07090d',
    fogK: 0.7,
    hemi: ['#5c6680', '#16141a', 0.55],
    sun: ['#9aa8cc', 0.6, [-0.45, 1, -0.4]],
    disc: ['lune', '#7a7e8a'],
    stars: 0.7,
    cloud: '#141820',
    mist: '#3e444a',
    inside: 0.5,
  },
  'nuit très très noire': {
    sky: '#020203',
    fogK: 0.5,
    hemi: ['#3a4050', '#0a0a0c', 0.18],
    sun: ['#8090b0', 0, [-0.45, 1, -0.4]],
    disc: [null, '#000'],
    stars: 0.3,
    cloud: '#07080a',
    mist: '#1c1f22',
    inside: 0.2,
  },
}

/** A fresh record; a map without a known `lumiere` has the light of `nuit`. */
export function lightPreset(map?: Pick<MapDocument, 'lumiere'> | null): LightPreset {
  const wanted = map?.lumiere ?? ''
  const key = Object.hasOwn(LIGHT_PRESETS, wanted) ? wanted : 'nuit'
  const row = structuredClone(LIGHT_PRESETS[key])
  const [x, y, z] = row.sun[2]
  const length = Math.hypot(x, y, z)
  return { ...row, key, dir: [x / length, y / length, z / length] }
}

/** The sky as wet ground mirrors it: night skies nearly whole, bright ones strongly damped. */
export function skyReflectionColor(map: Pick<MapDocument, 'lumiere'> | null | undefined, k: number): Color {
  const sky = new Color(lightPreset(map).sky)
  const luminance = 0.2126 * sky.r + 0.7152 * sky.g + 0.0722 * sky.b
  return sky.multiplyScalar(k / (1 + 30 * luminance))
}
