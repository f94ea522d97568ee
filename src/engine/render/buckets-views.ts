// What the passes of a frame can see of a map: the eye's picture, the sun's shadow, the shadows of lamps.
import { type Camera, Frustum, type FrustumArray, type Light, Matrix4, type SpotLight, Vector3 } from 'three'

/** Metres behind the fog's end, where crowns still stand against the sky. */
const BEHIND_FOG = 20
/** So little of the sky, in slope, may what is lost in the fog cover: there it has the fog's colour itself. */
const HORIZON = 0.08
/** Metres: no shadow is longer. */
const LONGEST_SHADOW = 260

/** So far the camera may stray before it looks anew; until then it sees a little more than it shows. */
export interface Leeway {
  metres: number
  radians: number
  zoom: number
}

export const OUTSIDE = -1
export const ACROSS = 0
const INSIDE = 1

export interface View {
  /** Of a sphere: outside, across the edge, or inside. */
  side(x: number, y: number, z: number, r: number): number
}
export interface ShadowView extends View {
  /** The views of the lights that it is drawn for. */
  readonly served: (Frustum | FrustumArray)[]
}

const _frustum = new Frustum()
const _matrix = new Matrix4()
const _place = new Vector3()
const _back = new Matrix4()
const _step = new Matrix4()

/** Where the far plane lies among a frustum's. */
const FAR = 4 * 4

/** Six planes that look inwards. */
class Volume implements View {
  readonly planes = new Float64Array(24)

  /** False when it was the same before. */
  set({ planes }: Frustum): boolean {
    let changed = false
    for (let i = 0; i < 6; i++) {
      const { normal, constant } = planes[i]
      changed = this.put(4 * i, normal.x) || changed
      changed = this.put(4 * i + 1, normal.y) || changed
      changed = this.put(4 * i + 2, normal.z) || changed
      changed = this.put(4 * i + 3, constant) || changed
    }
    return changed
  }

  side(x: number, y: number, z: number, r: number): number {
    const { planes: p } = this
    let side = INSIDE
    for (let i = 0; i < 24; i += 4) {
      const d = p[i] * x + p[i + 1] * y + p[i + 2] * z + p[i + 3]
      if (d < -r) return OUTSIDE
      if (d < r) side = ACROSS
    }
    return side
  }

  private put(i: number, value: number): boolean {
    if (this.planes[i] === value) return false
    this.planes[i] = value
    return true
  }
}

export class EyeView extends Volume {
  private readonly seen = { place: new Matrix4(), lens: new Matrix4(), far: 0 }

  /** False while shadows are drawn, which are kept for when he comes nearer. */
  looking = true

  constructor(private readonly leeway: Leeway) {
    super()
  }

  isBeyond(metres: number, x: number, y: number, z: number): boolean {
    const { elements: e } = this.seen.place
    return (x - e[12]) ** 2 + (y - e[13]) ** 2 + (z - e[14]) ** 2 > metres ** 2
  }

  override side(x: number, y: number, z: number, r: number): number {
    const side = super.side(x, y, z, r)
    if (side === OUTSIDE) return OUTSIDE
    const within = this.beforeFar(x, y, z) - BEHIND_FOG
    if (within < -r && this.isLow(y + r)) return OUTSIDE
    return within < r ? ACROSS : side
  }

  /** Behind the fog and low. */
  loses({ x, y, z }: Vector3, radius: number, top: number): boolean {
    return this.looking && this.beforeFar(x, y, z) - BEHIND_FOG < -radius && this.isLow(top)
  }

  /** Metres to the far plane. */
  private beforeFar(x: number, y: number, z: number): number {
    const { planes: p } = this
    return p[FAR] * x + p[FAR + 1] * y + p[FAR + 2] * z + p[FAR + 3]
  }

  /** Something there would cover no more of the sky than its edge. */
  private isLow(top: number): boolean {
    const { place, far } = this.seen
    return top - place.elements[13] < HORIZON * (far - BEHIND_FOG)
  }

  /** `fog`: where it ends. True when the camera has left its leeway, and everything has to be chosen anew. */
  look({ matrixWorld, projectionMatrix }: Camera, fog: number): boolean {
    const far = fog + BEHIND_FOG
    const { seen, leeway } = this
    const { metres, radians, zoom } = leeway
    if (
      // two that are infinite differ by NaN
      !(Math.abs(far - seen.far) > 1) &&
      isNear(seen.place, matrixWorld, leeway) &&
      isAlike(seen.lens, projectionMatrix, zoom)
    ) {
      return false
    }
    seen.far = far
    seen.place.copy(matrixWorld)
    seen.lens.copy(projectionMatrix)

    // each side opens by the leeway in angles, and the whole stands back by that in metres
    const e = projectionMatrix.elements
    const more = 1.5 * radians + zoom
    const right = opened((1 + e[8]) / e[0], more)
    const left = opened((1 - e[8]) / e[0], more)
    const top = opened((1 + e[9]) / e[5], more)
    const bottom = opened((1 - e[9]) / e[5], more)
    const back = metres * (1 + 1 / Math.min(right, left, top, bottom))
    const near = 0.01
    _frustum.setFromProjectionMatrix(
      _matrix
        .makePerspective(
          -left * near,
          right * near,
          top * near,
          -bottom * near,
          near,
          Math.min(far, 1e4) + back,
        )
        .multiply(
          _back
            .copy(matrixWorld)
            .multiply(_step.makeTranslation(0, 0, back))
            .invert(),
        ),
    )
    this.set(_frustum)
    return true
  }
}

function isNear({ elements: a }: Matrix4, { elements: b }: Matrix4, { metres, radians }: Leeway): boolean {
  // the chord between two directions is as long as their angle
  return apart(a, b, 12) < metres && apart(a, b, 0) < radians && apart(a, b, 8) < radians
}

/** Between the same column of two matrices. */
function apart(a: readonly number[], b: readonly number[], k: number): number {
  return Math.sqrt((a[k] - b[k]) ** 2 + (a[k + 1] - b[k + 1]) ** 2 + (a[k + 2] - b[k + 2]) ** 2)
}

/** The slope of a side that turns outwards. */
function opened(slope: number, radians: number): number {
  return Math.tan(Math.min(1.5, Math.atan(slope) + radians))
}

function isAlike({ elements: a }: Matrix4, { elements: b }: Matrix4, zoom: number): boolean {
  const zoomed = Math.abs(a[0] / b[0] - 1) + Math.abs(a[5] / b[5] - 1)
  return zoomed < zoom && a[8] === b[8] && a[9] === b[9]
}

/** What throws a shadow that the camera sees: between its place and the lowest ground, in the light's direction. */
export class SunView implements ShadowView {
  readonly served: (Frustum | FrustumArray)[] = []
  stale = true
  private readonly box = new Volume()
  private readonly towards = new Vector3()

  constructor(
    private readonly eye: EyeView,
    /** Height of the deepest ground. */
    private readonly lowest: number,
  ) {}

  take(light: Light): void {
    const frustum = frustumOf(light)
    if (!frustum) return
    this.served.push(frustum)
    if (!this.box.set(frustum)) return
    this.stale = true
    this.towards.setFromMatrixPosition(light.matrixWorld)
    this.towards.sub(_place.setFromMatrixPosition((light as SpotLight).target.matrixWorld)).normalize()
  }

  side(x: number, y: number, z: number, r: number): number {
    const { towards, eye } = this
    let side = this.box.side(x, y, z, r)
    if (side === OUTSIDE) return OUTSIDE
    const length = Math.min(LONGEST_SHADOW, (y + r - this.lowest) / Math.max(0.01, towards.y))
    const p = eye.planes
    for (let i = 0; i < 24; i += 4) {
      const d = p[i] * x + p[i + 1] * y + p[i + 2] * z + p[i + 3]
      const end = d - length * (p[i] * towards.x + p[i + 1] * towards.y + p[i + 2] * towards.z)
      if (d < -r && end < -r) return OUTSIDE
      if (d < r || end < r) side = ACROSS
    }
    return side
  }
}

/** Lamps share one choice: they reach no further than the next few trees. */
export class LampView implements ShadowView {
  readonly served: (Frustum | FrustumArray)[] = []
  private readonly volumes: Volume[] = []

  take(light: Light): void {
    const frustum = frustumOf(light)
    if (!frustum) return
    const i = this.served.push(frustum) - 1
    this.volumes[i] ??= new Volume()
    this.volumes[i].set(frustum)
  }

  side(x: number, y: number, z: number, r: number): number {
    let side = OUTSIDE
    for (let i = 0; i < this.served.length; i++) side = Math.max(side, this.volumes[i].side(x, y, z, r))
    return side
  }
}

/** Of a light that draws its shadow in this frame. */
function frustumOf(light: Light): Frustum | null {
  const { shadow } = light as SpotLight
  if (!shadow || (!shadow.autoUpdate && !shadow.needsUpdate)) return null
  shadow.updateMatrices(light)
  return shadow.getFrustum()
}
