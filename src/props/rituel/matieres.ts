// What the ritual place is made of. What hangs has materials of its own, which swing it in the wind.

import { DoubleSide, type Material, MeshBasicMaterial, type MeshStandardMaterial, type Texture } from 'three'
import { addPatch } from '../../shared/patch'
import { barkTex, brokenWoodTex } from '../../world/textures/textures'
import { bricLitMaterial, bricTexturedMaterial, type Overrides, vertexPatch } from '../bric/kit'
import { fieldStoneTex, finalMaterial, WIND_UNIFORMS } from '../final'
import { castIronTex, ragTex, seatPlankTex } from './textures'

/** A vertex's `aSway` is its amplitude and its phase. Hanging things are built in the world's own space. */
const charmSwayPatch = vertexPatch(
  'rit-sway',
  WIND_UNIFORMS,
  'uniform float uTime;\nuniform vec2 uWind;\nuniform float uGust;\nattribute vec2 aSway;',
  /* glsl */ `
  float w = length(uWind), ph = aSway.y;
  vec2 dir = w > 0.001 ? uWind / w : vec2(1.0, 0.0);
  float f = 0.6 * sin(uTime * (1.5 + 2.6 * w) + ph) + 0.3 * sin(uTime * (3.9 + 3.0 * w) + 2.3 * ph)
    + 0.1 * sin(9.0 * uTime + 4.1 * ph);
  float k = aSway.x * (0.3 + w * (0.7 + 0.5 * uGust));
  vec2 off = dir * k * (0.55 + 0.45 * f) + vec2(-dir.y, dir.x) * 0.5 * k * f;
  transformed += vec3(off.x, 0.22 * length(off), off.y);`,
)

/**
 * Hands out the materials by their role. Those that hang have names of their own, `os-pend` beside
 * `os`, because `addHangSway` changes the material it is given: under a shared name the bones on
 * the floor could swing too.
 */
export function ritualMaterials() {
  // Each is used twice below. `rag` is both the picture and the map of its own glow, so the dark
  // parts of the cloth glow less.
  const [pine, dead, rag] = [barkTex('pin'), barkTex('mort'), ragTex()]
  // The name after `final:` is given whole here, whereas `ritualMaterial` puts `rit:` in front of
  // its own. The tests look meshes up by the full name.
  const textured = (name: string, map: Texture, options?: Overrides) =>
    finalMaterial(`final:${name}`, () => ritualTexturedMaterial(map, options))
  const hanging = (...recipe: Parameters<typeof ritualMaterial>) => addHangSway(ritualMaterial(...recipe))
  return {
    stone: textured('pierre:rituel', fieldStoneTex(), { roughness: 0.95 }),
    mortar: ritualMaterial('joint', '#221e1b', { roughness: 1 }),
    iron: textured('rit:fonte', castIronTex(), { roughness: 0.7, metalness: 0.35 }),
    hotIron: textured('rit:fonte-chaude', castIronTex(), {
      roughness: 0.6,
      metalness: 0.3,
      emissive: '#5a1804',
      emissiveIntensity: 0.9,
    }),
    burntLog: textured('rit:buche-brulee', pine, { color: '#5a4a40' }),
    bark: textured('bark:rituel', pine),
    deadBark: textured('bark:rituel-mort', dead),
    wood: textured('wood:rituel', brokenWoodTex()),
    planks: textured('wood:rituel-planche', seatPlankTex()),
    rope: ritualMaterial('corde', '#7a6a4a', { roughness: 1 }),
    bone: ritualMaterial('os', '#d2c6a6', { roughness: 0.6 }),
    wax: ritualMaterial('cire', '#ffffff', { roughness: 0.5 }),
    cloth: ritualMaterial('nappe', '#5a0e0c', { roughness: 0.95, side: DoubleSide }),
    fur: ritualMaterial('fourrure', '#4a3424', { roughness: 1 }),
    clay: ritualMaterial('argile', '#8a5a3a', { roughness: 0.9 }),
    blade: ritualMaterial('lame', '#9a9a96', { roughness: 0.35, metalness: 0.7 }),
    blood: ritualMaterial('sang', '#2a0404', { roughness: 0.15 }),
    ash: ritualMaterial('cendre', '#5e5a56', { roughness: 1 }),
    tar: ritualMaterial('goudron', '#1a1612', { roughness: 0.6 }),
    deerSkull: ritualMaterial('os-ia', '#ffffff', { roughness: 0.7, flatShading: false }),
    mooseSkull: ritualMaterial('os-ia-autel', '#cfc4ae', { roughness: 0.75, flatShading: false }),
    embers: ritualUnlitMaterial('braises', '#ff4a10'),
    brightEmber: ritualUnlitMaterial('braise', '#ffa040'),
    rag: textured('rit:chiffon', rag, {
      emissiveMap: rag,
      emissive: '#3a2214',
      roughness: 0.95,
      side: DoubleSide,
      alphaTest: 0.5,
    }),

    thread: hanging('corde-pend', '#7a6a4a', { roughness: 1 }),
    hungBone: hanging('os-pend', '#d2c6a6', { roughness: 0.6 }),
    straw: hanging('paille', '#b89a5a', { roughness: 1 }),
    redThread: hanging('fil-rouge', '#8a1410', { roughness: 0.9 }),
    tin: hanging('fer-blanc', '#8a8a84', { roughness: 0.4, metalness: 0.6 }),
    feather: hanging('plume', '#1c1a1a', { roughness: 0.9, side: DoubleSide }),
    lantern: hanging('lanterne', '#3a3632', { roughness: 0.55, metalness: 0.5 }),
    redLantern: hanging('lanterne-rouge', '#6a1e14', { roughness: 0.55, metalness: 0.4 }),
    lanternGlass: addHangSway(ritualUnlitMaterial('verre-lanterne-pend', '#ffd27a')),
    wheel: addHangSway(textured('bark:rituel-roue', dead)),
  }
}

/**
 * What `options` brings wins over the roughness of 0.93, as it is spread last.
 */
function ritualTexturedMaterial(map: Texture, options: Overrides = {}): MeshStandardMaterial {
  return bricTexturedMaterial(map, { roughness: 0.93, ...options })
}

/**
 * Faceted and fairly rough unless `options` says otherwise, as the two skulls do with
 * `flatShading: false`. The recipe is a function, so building is left to `finalMaterial`.
 */
function ritualMaterial(name: string, color: string, options: Overrides = {}): Material {
  return finalMaterial(`final:rit:${name}`, () =>
    bricLitMaterial({ color, flatShading: true, roughness: 0.8, ...options }),
  )
}

/**
 * Lights do not touch it, so embers and lantern glass keep their colour in the dark. A hanging
 * mesh of this class casts no shadow: see `mergeParts`.
 */
function ritualUnlitMaterial(name: string, color: string): Material {
  return finalMaterial(`final:rit:${name}`, () => new MeshBasicMaterial({ color }))
}

/**
 * The wind is added to the vertex before the mesh's own matrix, so a turned mesh would swing off
 * the wind. In still air `k` is 0.3 of the amplitude; with wind and gust at 1, an amplitude of 0.1
 * gives 0.1 * (0.3 + 1.2) = 0.15. The swing stays downwind of the rest position, since 0.55 + 0.45
 * * f is at least 0.1.
 */
function addHangSway(material: Material): Material {
  material.userData.hangSway = true
  // The patch's name goes into the program's cache key, which keeps three.js from giving a hanging
  // material the program of a still one.
  return addPatch(material, charmSwayPatch)
}
