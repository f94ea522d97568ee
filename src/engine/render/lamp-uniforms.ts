// The lamps of a map, as its programs learn of them. three tells every program of every lamp, each time it turns to
// that program, and makes new objects of the numbers that it compares: hundreds of kilobytes in a frame.
import type { Color, Vector2, Vector3 } from 'three'

type Place = WebGLUniformLocation | null
type Gl = Pick<WebGL2RenderingContext, 'uniform1f' | 'uniform2f' | 'uniform3f'>

/**
 * A node in three's tree of uniforms: a single uniform has its place in addr, an array of structs
 * its elements in seq, and a struct its members by name in map.
 */
export interface UniformNode {
  addr?: WebGLUniformLocation
  seq?: UniformNode[]
  map?: Record<string, UniformNode | undefined>
  setValue(gl: Gl, value: never): void
}

interface SunUniforms {
  direction: Vector3
  color: Color
}
interface SkyUniforms {
  direction: Vector3
  skyColor: Color
  groundColor: Color
}
interface PointUniforms {
  position: Vector3
  color: Color
  distance: number
  decay: number
}
interface SpotUniforms extends PointUniforms {
  direction: Vector3
  coneCos: number
  penumbraCos: number
}
interface ShadowUniforms {
  shadowIntensity: number
  shadowBias: number
  shadowNormalBias: number
  shadowRadius: number
  shadowMapSize: Vector2
}
interface PointShadowUniforms extends ShadowUniforms {
  shadowCameraNear: number
  shadowCameraFar: number
}

/** What tells a program of one lamp. What the program doesn't use has no place in it, and telling it does nothing. */
type Teller = (placeOf: (name: string) => Place) => UniformNode['setValue']

/**
 * The keys are the names of the uniform arrays in the shaders, by which tellLampsPlainly finds
 * them. A teller looks its places up once, and the function it returns then runs at each setValue.
 * Each call makes its own told, so no two lamps or programs share a memory.
 */
const TELLERS: Record<string, Teller> = {
  directionalLights: placeOf => {
    const [direction, color] = ['direction', 'color'].map(placeOf)
    // Direction in 0 to 2, colour in 3 to 5. Ranges that overlapped would overwrite each other,
    // and both values would be sent each time.
    const told = nothing(6)
    return (gl, lamp: SunUniforms) => {
      tellVector(gl, direction, lamp.direction, told, 0)
      tellColor(gl, color, lamp.color, told, 3)
    }
  },
  hemisphereLights: placeOf => {
    const [direction, sky, ground] = ['direction', 'skyColor', 'groundColor'].map(placeOf)
    const told = nothing(9)
    return (gl, lamp: SkyUniforms) => {
      tellVector(gl, direction, lamp.direction, told, 0)
      tellColor(gl, sky, lamp.skyColor, told, 3)
      tellColor(gl, ground, lamp.groundColor, told, 6)
    }
  },
  pointLights: placeOf => {
    const [position, color, distance, decay] = ['position', 'color', 'distance', 'decay'].map(placeOf)
    // Position in 0 to 2, colour in 3 to 5, then distance in 6 and decay in 7.
    const told = nothing(8)
    return (gl, lamp: PointUniforms) => {
      tellVector(gl, position, lamp.position, told, 0)
      tellColor(gl, color, lamp.color, told, 3)
      tellNumber(gl, distance, lamp.distance, told, 6)
      tellNumber(gl, decay, lamp.decay, told, 7)
    }
  },
  spotLights: placeOf => {
    // A spot has all that a point light has. That part keeps its own told, so the numbers here
    // begin at 0 again.
    const tellPoint = TELLERS.pointLights(placeOf)
    const [direction, cone, penumbra] = ['direction', 'coneCos', 'penumbraCos'].map(placeOf)
    const told = nothing(5)
    return (gl, lamp: SpotUniforms) => {
      tellPoint(gl, lamp as never)
      tellVector(gl, direction, lamp.direction, told, 0)
      tellNumber(gl, cone, lamp.coneCos, told, 3)
      tellNumber(gl, penumbra, lamp.penumbraCos, told, 4)
    }
  },
  directionalLightShadows: tellShadow,
  spotLightShadows: tellShadow,
  pointLightShadows: placeOf => {
    // The common part remembers its six numbers itself; only near and far are kept here.
    const tellRest = tellShadow(placeOf)
    const [near, far] = ['shadowCameraNear', 'shadowCameraFar'].map(placeOf)
    const told = nothing(2)
    return (gl, shadow: PointShadowUniforms) => {
      tellRest(gl, shadow as never)
      tellNumber(gl, near, shadow.shadowCameraNear, told, 0)
      tellNumber(gl, far, shadow.shadowCameraFar, told, 1)
    }
  },
}

/** Once for each program. */
export function tellLampsPlainly({ map }: Pick<UniformNode, 'map'>): void {
  // Replaces setValue on the struct of each lamp, so three no longer walks its members. Kinds that
  // the program lacks give an empty list. Doing it twice would only forget what was told, and send
  // it once more.
  for (const kind in TELLERS) {
    for (const lamp of map?.[kind]?.seq ?? [])
      lamp.setValue = TELLERS[kind](name => lamp.map?.[name]?.addr ?? null)
  }
}

/**
 * Serves all three kinds of shadow: 0 to 3 hold the single numbers, 4 and 5 the two sides of the
 * map.
 */
function tellShadow(placeOf: (name: string) => Place): UniformNode['setValue'] {
  const names = ['shadowIntensity', 'shadowBias', 'shadowNormalBias', 'shadowRadius', 'shadowMapSize']
  const [intensity, bias, normalBias, radius, size] = names.map(placeOf)
  const told = nothing(6)
  return (gl, shadow: ShadowUniforms) => {
    tellNumber(gl, intensity, shadow.shadowIntensity, told, 0)
    tellNumber(gl, bias, shadow.shadowBias, told, 1)
    tellNumber(gl, normalBias, shadow.shadowNormalBias, told, 2)
    tellNumber(gl, radius, shadow.shadowRadius, told, 3)
    const { x, y } = shadow.shadowMapSize
    if (told[4] === x && told[5] === y) return
    told[4] = x
    told[5] = y
    gl.uniform2f(size, x, y)
  }
}

/** What a program was told last, so that it isn't told again. */
const nothing = (numbers: number) => new Float64Array(numbers).fill(Number.NaN)

/**
 * Sends the vector only if one of its numbers changed. That works because a program keeps its
 * uniforms between draws, as long as nobody else writes them, and the call reaches whichever
 * program is in use. The numbers are copied, since a vector changed in place would always equal
 * itself. They are kept in 64 bits: 0.1 stored in 32 would read back slightly different and be
 * sent every time. The first call always sends, as NaN equals nothing.
 */
function tellVector(gl: Gl, place: Place, { x, y, z }: Vector3, told: Float64Array, at: number): void {
  if (told[at] === x && told[at + 1] === y && told[at + 2] === z) return
  told[at] = x
  told[at + 1] = y
  told[at + 2] = z
  gl.uniform3f(place, x, y, z)
}

function tellColor(gl: Gl, place: Place, { r, g, b }: Color, told: Float64Array, at: number): void {
  if (told[at] === r && told[at + 1] === g && told[at + 2] === b) return
  told[at] = r
  told[at + 1] = g
  told[at + 2] = b
  gl.uniform3f(place, r, g, b)
}

/**
 * A shadow bias that stays at 0.02 costs one comparison for each call after the first.
 */
function tellNumber(gl: Gl, place: Place, value: number, told: Float64Array, at: number): void {
  if (told[at] === value) return
  told[at] = value
  gl.uniform1f(place, value)
}
