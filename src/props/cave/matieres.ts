// Everything that the cellar is made of. Each entry answers the one material of its name.

import {
  BackSide,
  DoubleSide,
  MeshBasicMaterial,
  MeshLambertMaterial,
  MeshStandardMaterial,
  MultiplyBlending,
} from 'three'
import type { Triple } from '../../world/types'
import { ashlarBumpMap, ashlarTexture, cobwebTexture } from '../manoir-tex'
import { cellarMaterial, cellarStandard, type Look, mirroring, namedCellarMaterial, ON_FLOOR } from './base'
import { type GrimeOptions, grimeMaterial } from './crasse'
import {
  boilerPlateTexture,
  gaugeDialTexture,
  litterTexture,
  type SilkKind,
  silkTexture,
  strawTexture,
} from './dessins'
import {
  blanketTexture,
  boneTexture,
  cellarBrickTexture,
  coalTexture,
  fleshGlowTexture,
  fleshTexture,
  heartFissureTexture,
  heartRockTexture,
  rackWoodTexture,
} from './textures'
import { type LivingOptions, livingMaterial, tendrilMaterial } from './vivant'

/**
 * Holds three tables of functions, for the cellar at large, the sap and the cocoon, so that
 * loading the module makes no texture or material: that waits until an entry is called. An entry
 * hands a name and its settings to a helper that answers the material, and plain, grimy and living
 * are shorthands for this. Names identify materials, so two entries must not share one. The
 * shorthands are hoisted and may stand below the tables. SMOOTH and FIRE_DOOR must stand above,
 * because the arguments of grimy are read while the table is being built.
 */
const SMOOTH = { flatShading: false }
/**
 * Without this, three culls the back of a face, and a thin sheet such as straw or a shard of glass
 * would vanish when seen from behind.
 */
const TWO_SIDED = { side: DoubleSide }
/** Where the soot is thickest, in the boiler's frame. */
const FIRE_DOOR: Triple = [-1.5, 1.2, 0]

// biome-ignore format: a table
export const CELLAR_MATERIALS = {
  stone: plain('pierre', () => ({ map: ashlarTexture(), bumpMap: ashlarBumpMap(), bumpScale: 6, roughness: 0.95 })),
  rackWood: plain('bois-casier', () => ({ map: rackWoodTexture(), roughness: 0.85 })),
  bottle: plain('verre-bouteille', () => ({ roughness: 0.12, ...mirroring(0.8) })),
  shard: plain('verre-brisé', () => ({ roughness: 0.08, ...mirroring(1), ...TWO_SIDED })),
  capsule: plain('capsule', () => ({ roughness: 0.4, metalness: 0.6, ...mirroring(0.5) })),
  wine: plain('vin', () => ({ roughness: 0.03, ...SMOOTH, ...ON_FLOOR, ...mirroring(1.6) })),
  wineDrop: living('vin-gouttes', () => ({ color: '#3a0408', roughness: 0.04, ...mirroring(1) }),
    { move: 'gouttes', amp: [0.006], shadows: false }),
  stain: () => namedCellarMaterial('tache', stainMaterial),
  // With no depth written, the clear parts of the web cannot hide what is drawn after it. A
  // transparent material with two sides would otherwise be drawn in two passes, backs and then
  // fronts; forceSinglePass keeps it to one.
  web: () => namedCellarMaterial('toile-coin', () => new MeshLambertMaterial({
    map: cobwebTexture(), transparent: true, opacity: 0.8, depthWrite: false, forceSinglePass: true, ...TWO_SIDED })),
  dirt: () => cellarMaterial('terre', '#2a1e14', { roughness: 1, ...ON_FLOOR }),
  coal: plain('charbon', () => ({ map: coalTexture(), roughness: 0.32, metalness: 0.15 })),
  coalHeap: plain('tas-de-charbon', () => ({ map: coalTexture(), roughness: 0.6 })),
  ash: () => cellarMaterial('cendre', '#5a5650', { roughness: 1 }),
  // The soot is centred where castIron has its own, but with a sootR of 1.1 against 0.6. The
  // centre is in the boiler's frame, so if the door moves there, FIRE_DOOR has to move with it.
  brick: () => grimeMaterial('briques', () => cellarStandard({ map: cellarBrickTexture(), roughness: 0.95 }),
    { rust: 0, streak: 0, soot: 1, sootC: FIRE_DOOR, sootR: 1.1, dust: 0.5 }),
  shell: grimy('virole', '#3a3430', 0.55, 0.45, { rust: 0.55, streak: 0.85, soot: 1, sootC: [-1.5, 1.3, 0], sootR: 0.85, dust: 0.6 }),
  castIron: grimy('fonte', '#26221f', 0.7, 0.35, { rust: 0.45, streak: 0.4, soot: 0.9, sootC: FIRE_DOOR, sootR: 0.6, dust: 0.3 }),
  pipe: grimy('tuyaux', '#2a2622', 0.6, 0.4, { rust: 0.5, streak: 0.6, soot: 0.6, sootC: [1.6, 3, 0], sootR: 1.4, dust: 0.5 }),
  redPipe: grimy('tuyaux-minium', '#5a2418', 0.55, 0.3, { rust: 0.45, streak: 0.5, dust: 0.4 }),
  greenPipe: grimy('tuyaux-verts', '#2c3a2a', 0.5, 0.3, { rust: 0.5, streak: 0.55, dust: 0.4 }),
  zincPipe: grimy('tuyaux-zinc', '#5a5650', 0.45, 0.55, { rust: 0.35, streak: 0.4, dust: 0.5 }),
  lagging: grimy('calorifuge', '#a8a296', 0.95, 0, { rust: 0.15, streak: 0.5, soot: 0.3, sootC: [0.4, 3.5, 0.5], sootR: 1.2, dust: 0.2 }),
  brass: plain('laiton', () => ({ color: '#8a6a2a', roughness: 0.38, metalness: 0.8, ...mirroring(0.6) })),
  wheel: grimy('volant', '#6a1a12', 0.5, 0.2, { rust: 0.6, streak: 0.2, dust: 0.3 }),
  dial: plain('cadran', () => ({ map: gaugeDialTexture(), roughness: 0.25 })),
  plate: plain('plaque', () => ({ map: boilerPlateTexture(), roughness: 0.35, metalness: 0.6 })),
  gaugeGlass: plain('verre-niveau', () => ({ color: '#c8d8d0', roughness: 0.05, transparent: true, opacity: 0.35, ...mirroring(1) })),
  water: () => cellarMaterial('eau-niveau', '#3a4a48', { roughness: 0.1 }),
  // Draws only the faces that point away from the viewer, so a closed lining shows its far walls
  // from within and its near walls never block the view.
  firebrick: () => cellarMaterial('briques-réfractaires', '#4a1a0c', { side: BackSide, roughness: 1, emissive: '#3a0c02' }),
  // A basic material takes no light, so the glow keeps its colour in the dark. CellarBuilder.add
  // also sees the type and leaves such a part raw, with no baked shade to dull it.
  ashGlow: () => namedCellarMaterial('lueur-cendrier', () => new MeshBasicMaterial({ color: '#7a2006' })),
  embers: living('braises', () => ({ color: '#2a0a02', emissive: '#ff5a10', roughness: 0.9 }), { move: 'braises', shadows: false }),
  handle: () => cellarMaterial('manche', '#4a3220', { roughness: 0.75 }),
  steel: grimy('acier', '#3a3836', 0.45, 0.6, { rust: 0.6, streak: 0.2, dust: 0.2 }),
  iron: grimy('fer', '#2a2622', 0.55, 0.55, { rust: 0.7, streak: 0.35, dust: 0.2 }),
  forged: grimy('fer-forgé', '#2a2622', 0.5, 0.55, { rust: 0.75, streak: 0.2, dust: 0.15 }, SMOOTH),
  bone: plain('os', () => ({ map: boneTexture(), roughness: 0.78, ...SMOOTH })),
  straw: plain('paille', () => ({ map: strawTexture(), alphaTest: 0.5, roughness: 0.9, ...ON_FLOOR, ...TWO_SIDED })),
  litter: plain('litière', () => ({ map: litterTexture(), roughness: 1, ...ON_FLOOR })),
  blanket: plain('couverture', () => ({ map: blanketTexture(), roughness: 1, ...ON_FLOOR, ...TWO_SIDED })),
  tin: () => cellarMaterial('fer-blanc', '#6a6a64', { roughness: 0.45, metalness: 0.55, ...TWO_SIDED }),
  root: living('racine', () => ({ color: '#3a0c0c', emissive: '#6a0a06', roughness: 0.5 }), { beat: [0.25, 0.9] }),
  floorRoots: () => tendrilMaterial('racines-sol', 'sol', 0.28),
  heart: living('cœur', () => ({ map: heartRockTexture(), emissive: '#ffffff', emissiveMap: heartFissureTexture(), roughness: 0.4 }),
    { beat: [0.35, 2.6] }),
}

// biome-ignore format: a table
export const SAP_MATERIALS = {
  surface: living('sève',
    () => ({ color: '#2e0503', emissive: '#5a0904', roughness: 0.05, transparent: true, opacity: 0.74, ...SMOOTH, ...mirroring(1.3) }),
    { beat: [0.3, 0.9], move: 'nappe', sap: 0.65, shadows: false }),
  run: living('sève-coulée', () => ({ emissive: '#3a0603', roughness: 0.06, ...ON_FLOOR, ...SMOOTH, ...mirroring(1.3) }),
    { beat: [0.3, 0.8], move: 'coulee', sap: 0.6, shadows: false }),
  drop: living('sève-gouttes', () => ({ color: '#2a0503', emissive: '#3a0603', roughness: 0.05, ...mirroring(1.3) }),
    { beat: [0.3, 0.8], move: 'gouttes', amp: [0.011], shadows: false }),
  deep: living('sève-profonde', () => ({ color: '#1a0202', emissive: '#b01c0c', roughness: 0.6 }), { beat: [0.5, 1.5] }),
}

// biome-ignore format: a table
export const COCOON_MATERIALS = {
  flesh: living('chair-du-cocon',
    () => ({ map: fleshTexture(), emissive: '#ffffff', emissiveMap: fleshGlowTexture(), roughness: 0.3, ...SMOOTH, ...mirroring(0.5) }),
    { beat: [0.15, 0.55], move: 'cocon' }),
  // The kind is part of the name, so each kind of silk gets a material with its own texture; under
  // a shared name they could not differ. It shares the move 'cocon' with the flesh, the threads
  // and the ichor, and a layer with another move would slide against them.
  silk: (kind: SilkKind) => livingMaterial(`soie-${kind}`, () => new MeshStandardMaterial({
    color: '#d8d0c4', vertexColors: true, map: silkTexture(kind), transparent: true, depthWrite: false, forceSinglePass: true,
    roughness: 0.55, emissive: '#1a1410', ...TWO_SIDED }), { move: 'cocon', shadows: false }),
  thread: living('fils-de-soie', () => ({ color: '#b8b0a4', roughness: 0.5 }), { move: 'cocon' }),
  ichor: living('humeur', () => ({ emissive: '#3a0804', roughness: 0.08, ...ON_FLOOR, ...SMOOTH, ...mirroring(1) }),
    { beat: [0.2, 0.6], move: 'cocon', shadows: false }),
  drop: living('humeur-gouttes', () => ({ color: '#3a1006', roughness: 0.06, ...mirroring(1) }),
    { move: 'gouttes', amp: [0.008], shadows: false }),
  tentacle: () => tendrilMaterial('tentacules-du-cocon', 'tentacule'),
}

/** The materials of sap and ichor are white: these vertex colours are the liquid's, at the shade `k`. */
export const sapColor = (k: number): Triple => [0.075 * k, 0.007 * k, 0.005 * k]
/**
 * Only brightness changes with `k`, as all three channels scale together: a `k` of 0.5 gives
 * [0.06, 0.0125, 0.006]. The result multiplies the material's own colour, so a tint set on the
 * ichor material would be applied on top of this one.
 */
export const ichorColor = (k: number): Triple => [0.12 * k, 0.025 * k, 0.012 * k]

/** Multiplies what lies under it. Its white must stay white, or its rim would show: no fog, no tone curve. */
function stainMaterial(): MeshBasicMaterial {
  // A basic material, because lighting would turn white into grey and darken the floor right up to
  // the edge of the stain. Where a vertex colour is 1 the floor stays as it was, and where it is
  // 0.5 the floor is halved. The negative polygon offset pulls the stain towards the viewer in the
  // depth test, so it does not flicker against the surface it lies on. Writing no depth lets
  // overlapping stains both darken.
  return new MeshBasicMaterial({
    vertexColors: true,
    transparent: true,
    depthWrite: false,
    blending: MultiplyBlending,
    premultipliedAlpha: true,
    polygonOffset: true,
    polygonOffsetFactor: -2,
    polygonOffsetUnits: -2,
    fog: false,
    toneMapped: false,
  })
}

/**
 * Two delays are at work. The returned function is the table's entry, and `look` is called only
 * from inside the factory, so its textures are not asked for before a material is really being
 * built.
 */
function plain(name: string, look: () => Look) {
  return () => namedCellarMaterial(name, () => cellarStandard(look()))
}

/**
 * As plain does, but the options go along with the factory. They are one object made with the
 * table, so every call of an entry passes the same beat and move.
 */
function living(name: string, look: () => Look, options: LivingOptions) {
  return () => livingMaterial(name, () => cellarStandard(look()), options)
}

/**
 * For metal and the like that need no texture of their own: colour, roughness and metalness are
 * given in order, and the grime is laid over them by grimeMaterial.
 */
function grimy(
  name: string,
  color: string,
  roughness: number,
  metalness: number,
  grime: GrimeOptions,
  look?: Look,
) {
  // `look` is spread last, so it can override the three values before it. The forged iron uses it
  // to ask for smooth shading; when it is left out, spreading undefined adds nothing.
  return () => grimeMaterial(name, () => cellarStandard({ color, roughness, metalness, ...look }), grime)
}
