// Which part of what stands between Dada and the camera is left out of the picture: the shader's text, and the same sum
// in numbers for whoever measures what is left to see of him.
import { clamp, lerp, smoothstep } from '../../shared/maths'

export const OCCLUSION_CONE = {
  /** Metres, at Dada's chest. */
  r: 0.8,
  /** In a house: a wall that he walks along hides nothing of him, and stays whole. */
  inside: 0.4,
  /**
   * At the camera: that radius' share above and below the lens, where a beam would hide him, and metres by which it is less
   * at both sides. In a house nothing goes there of a wall that merely stands beside it.
   */
  near: 0.45,
  narrower: 0.44,
  /** Above his feet. */
  chest: 1.25,
  /** Metres ahead of him that stay whole. */
  keep: 0.5,
  /** Share of the pixels that go. */
  k: 0.7,
  /**
   * Metres from the camera to the chest from which anything goes. One that a wall has pushed closer has nothing between
   * itself and him, and would only thin the door beside it, half the picture wide.
   */
  from: [1.1, 1.8],
  /** Seconds from one search of the whole world to the next. */
  every: 1,
}

/**
 * Several crowns hide him even when each is thinned, and one at the lens fills the picture. So whatever grows nearer to
 * the camera than his feet goes, as wide as the picture is.
 */
export const CROWNS = {
  /** Share of the pixels that go. What few were left would lie over the whole picture, as a grid of dots. */
  k: 1,
  /** Metres round the camera at most: with the picture zoomed out, the forest round him stays. */
  most: 5,
  /** Metres over which they come back. */
  fade: 0.4,
  /** What grows low would be missed: it goes only this near to the lens, and on the way to him. */
  low: 0.9,
  /** Half that way's width on the plan, and where it ends before him. */
  way: 0.5,
  short: 0.35,
}

/** Metres round the camera in which enemies go: it would look into a cap, a collar or a sleeve. */
export const BODIES = { near: 0.25, k: 1 }

/** Only these materials are growth: a wallpaper may well be called after leaves. */
const GROWTH = /^final:(card|leaf|needles|grass|haie):/
const LOW = /^final:(grass|haie):|:(buisson|ronces|fougères)$/

/** What kind of growth a material is, by its name. */
export function growthOf(material: string): 'crowns' | 'plants' | null {
  if (!GROWTH.test(material)) return null
  return LOW.test(material) ? 'plants' : 'crowns'
}

/** What the rooms of a house are lined with, and the walls behind it. */
const HOUSE = /^(wallpaper|final:manoir:(mur|lambris|moulure|plâtre|pierre|sol))(:|$)/

export const isOfHouse = (material: string): boolean => HOUSE.test(material)

/**
 * A vertex attribute: how far a thing has faded as a whole, above this number. Where a thing has none, the graphics card
 * takes what another program left there, which is at most 1.
 */
export const GONE = 'fondu'
export const GONE_FROM = 2
/** Added to it on somebody who leaves the picture whole: of him nothing else is left out. */
export const AS_ONE = 2

/**
 * What is left out of the wall behind him: not the floor, so many metres above his feet, and only what is so near to the
 * lens that it can lie between the two.
 */
const WALL = { floor: 0.04, near: 2.5 }

interface Point {
  x: number
  y: number
  z: number
}

/**
 * `uOccA` is the camera and the cone's radius, `uOccB` the chest and the strength, `uOccC` and `uOccD` the walls behind
 * him while the camera is in them (mirrors show them all the same), `uOccF` how far round the camera what grows is thinned,
 * how much, and half the width of the way to him on which it goes as well.
 */
export const CUT = /* glsl */ `
bool entier = vGone > ${(AS_ONE - 0.5).toFixed(1)};
if (!entier && distance(vOcc, uOccA.xyz) < ${WALL.near.toFixed(1)} && distance(cameraPosition, uOccA.xyz) < 0.01
  && vOcc.y > uOccB.y - ${(OCCLUSION_CONE.chest - WALL.floor).toFixed(3)})
  if (dot(vOcc, uOccC.xyz) < uOccC.w || dot(vOcc, uOccD.xyz) < uOccD.w) discard;
float coupe = 0.0;
if (uOccB.w > 0.001) {
  vec3 versLui = uOccB.xyz - uOccA.xyz;
  float loin = length(versLui);
  vec3 axe = versLui / max(loin, 0.001);
  float t = dot(vOcc - uOccA.xyz, axe);
  if (t > 0.05 && t < loin - ${OCCLUSION_CONE.keep.toFixed(3)}) {
    vec3 hors = vOcc - uOccA.xyz - axe * t;
    float ecart = length(hors);
    float bord = mix(max(0.01, uOccA.w - ${OCCLUSION_CONE.narrower.toFixed(3)}), ${OCCLUSION_CONE.near.toFixed(3)} * uOccA.w, abs(hors.y) / max(ecart, 0.001));
    float rayon = mix(bord, uOccA.w, t / loin);
    coupe = (1.0 - smoothstep(0.65 * rayon, rayon, ecart)) * uOccB.w;
  }
}
if (uOccF.y > 0.0) {
  vec2 ici = vOcc.xz - uOccA.xz;
  vec2 lui = uOccB.xz - uOccA.xz;
  float loin = max(length(lui), 0.001);
  float t = clamp(dot(ici, lui) / loin, 0.0, max(0.0, loin - ${CROWNS.short.toFixed(3)}));
  float ecart = distance(vOcc, uOccA.xyz) - uOccF.x;
  if (uOccF.z > 0.0) ecart = min(ecart, distance(ici, lui * t / loin) - uOccF.z);
  coupe = max(coupe, uOccF.y * (1.0 - smoothstep(0.0, ${CROWNS.fade.toFixed(3)}, ecart)));
}
if ((entier ? vGone - ${AS_ONE.toFixed(1)} : max(coupe, vGone)) > seuilTrame()) discard;`

/** Share of the pixels that go at this point of a thing; `growth` is null for what doesn't grow. */
export function cutShare(
  at: Point,
  camera: Point & { w: number },
  chest: Point & { w: number },
  growth: Point | null,
): number {
  const way = between(camera, chest)
  const to = between(camera, at)
  const far = Math.hypot(way.x, way.y, way.z)
  const t = (to.x * way.x + to.y * way.y + to.z * way.z) / Math.max(far, 0.001)
  let cut = 0
  if (t > 0.05 && t < far - OCCLUSION_CONE.keep) {
    const off = Math.sqrt(Math.max(0, to.x ** 2 + to.y ** 2 + to.z ** 2 - t ** 2))
    const above = Math.abs(to.y - (way.y * t) / far) / Math.max(off, 0.001)
    const { near, narrower } = OCCLUSION_CONE
    const radius = lerp(lerp(Math.max(0.01, camera.w - narrower), near * camera.w, above), camera.w, t / far)
    cut = chest.w * (1 - smoothstep(0.65 * radius, radius, off))
  }
  if (!growth) return cut
  const flat = Math.max(Math.hypot(way.x, way.z), 0.001)
  const along = clamp((to.x * way.x + to.z * way.z) / flat, 0, Math.max(0, flat - CROWNS.short)) / flat
  const aside = Math.hypot(to.x - way.x * along, to.z - way.z * along) - growth.z
  const near = Math.min(Math.hypot(to.x, to.y, to.z) - growth.x, aside)
  return Math.max(cut, growth.y * (1 - smoothstep(0, CROWNS.fade, near)))
}

/** Whether a point lies in the wall that the camera is in, or close behind it: of that nothing is drawn. */
export function isLeftOut(at: Point, wall: Point & { w: number }, camera: Point, chest: Point): boolean {
  const { x, y, z } = between(camera, at)
  return (
    Math.hypot(x, y, z) < WALL.near &&
    at.y > chest.y - OCCLUSION_CONE.chest + WALL.floor &&
    at.x * wall.x + at.y * wall.y + at.z * wall.z < wall.w
  )
}

function between(from: Point, to: Point): Point {
  return { x: to.x - from.x, y: to.y - from.y, z: to.z - from.z }
}
