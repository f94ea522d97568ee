// A graphics card draws the whole forest in one go, for the picture and again for each shadow: nine million
// triangles, a minute in software. For the pilot's pictures each pass gets only the trees that it can see.
import type { Camera, Fog, InstancedMesh, Scene, TypedArray, WebGLRenderer } from 'three'
// Only its mathematics: a second whole three in the page would be complained of.
import { Frustum } from 'three/src/math/Frustum.js'
import { Matrix4 } from 'three/src/math/Matrix4.js'
import { Sphere } from 'three/src/math/Sphere.js'
import { Vector3 } from 'three/src/math/Vector3.js'

/** Metres by which the wind may carry a crown; and behind the fog's end, where crowns still stand against the sky. */
const MARGE = { vent: 1, brume: 20 }

/** Where the card keeps its copy of an array. */
const tampons = new WeakMap<object, WebGLBuffer>()
const _champ = new Frustum()
const _place = new Matrix4()
const _boule = new Sphere()
const _oeil = new Vector3()

/** Before the first picture. */
export function elaguer(renderer: WebGLRenderer, scene: Scene): void {
  const gl = renderer.getContext() as WebGL2RenderingContext
  const remplir = gl.bufferData.bind(gl)
  gl.bufferData = (cible: number, donnees: unknown, usage: number) => {
    if (cible === gl.ARRAY_BUFFER && ArrayBuffer.isView(donnees))
      tampons.set(donnees, gl.getParameter(gl.ARRAY_BUFFER_BINDING))
    remplir(cible, donnees as TypedArray, usage)
  }
  const tracer = renderer.renderBufferDirect.bind(renderer)
  renderer.renderBufferDirect = (...trace) => {
    const [camera, pourImage, , , objet] = trace
    if (!objet.name.startsWith('seau:')) return tracer(...trace)
    const seau = objet as InstancedMesh
    const { count } = seau
    // A shadow is drawn without a scene, and knows no fog.
    const vus = enVue(seau, camera, pourImage ? (scene.fog as Fog).far + MARGE.brume : Infinity)
    if (!vus.length) return
    envoyer(gl, seau, vus)
    seau.count = vus.length
    tracer(...trace)
    seau.count = count
  }
}

function enVue(seau: InstancedMesh, camera: Camera, portee: number): number[] {
  _champ.setFromProjectionMatrix(_place.multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse))
  _oeil.setFromMatrixPosition(camera.matrixWorld)
  if (!seau.geometry.boundingSphere) seau.geometry.computeBoundingSphere()
  const vus: number[] = []
  for (let i = 0; i < seau.count; i++) {
    seau.getMatrixAt(i, _place)
    _boule.copy(seau.geometry.boundingSphere!).applyMatrix4(_place.premultiply(seau.matrixWorld))
    _boule.radius += MARGE.vent
    if (_champ.intersectsSphere(_boule) && _boule.distanceToPoint(_oeil) < portee) vus.push(i)
  }
  return vus
}

/** Only the card's copy changes: the game's own arrays stay whole. */
function envoyer(gl: WebGL2RenderingContext, seau: InstancedMesh, vus: number[]): void {
  for (const attribut of [seau.instanceMatrix, seau.instanceColor]) {
    if (!attribut) continue
    const { array, itemSize } = attribut
    const choix = new Float32Array(vus.length * itemSize)
    for (const [n, i] of vus.entries())
      choix.set(array.subarray(i * itemSize, (i + 1) * itemSize), n * itemSize)
    gl.bindBuffer(gl.ARRAY_BUFFER, tampons.get(array)!)
    gl.bufferSubData(gl.ARRAY_BUFFER, 0, choix)
  }
}
