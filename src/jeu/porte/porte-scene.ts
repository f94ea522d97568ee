// The picture of a door that opens and is walked through, at any moment of its 3.5 seconds. It needs no page:
// the door's worker draws it, and the page only where there is none.
import {
  DirectionalLight,
  FramebufferTexture,
  HemisphereLight,
  type Light,
  type Material,
  Mesh,
  type MeshLambertMaterial,
  PerspectiveCamera,
  PointLight,
  Scene,
  ShaderMaterial,
  Vector2,
  WebGLRenderer,
} from 'three'
import { FullScreenQuad } from 'three/addons/postprocessing/Pass.js'
import type { AnyCanvas } from '../../shared/canvas'
import { clamp, DEGREES, lerp, ramp, saturate } from '../../shared/maths'
import type { DoorDescription } from '../types'
import { type Baie, baieDe, monterDecor } from './decor'
import { doorMaterials } from './matieres'
import { DOOR_TIMELINE } from './temps'

const FOV = 46
/** Metres behind the wall's face at which the walk ends. */
const ARRIVEE = -1.1
/** The latch's jolt: radians, seconds. */
const SECOUSSE = { angle: 0.012, duree: 0.12 }

/** The frame that it copies is encoded already. */
const PASSE = {
  vertexShader: /* glsl */ `
    varying vec2 vUv;
    void main() { vUv = uv; gl_Position = vec4(position.xy, 0.0, 1.0); }`,
  fragmentShader: /* glsl */ `
    uniform sampler2D tImage;
    uniform float uFondu, uEffet;
    varying vec2 vUv;
    float bayer2(vec2 p) { return fract(0.5 * p.x + 0.75 * p.y * p.y); }
    void main() {
      vec3 c = texture2D(tImage, vUv).rgb * uFondu;
      if (uEffet > 0.5) {
        vec2 p = mod(floor(gl_FragCoord.xy), 4.0);
        float seuil = 0.25 * bayer2(floor(p / 2.0)) + bayer2(p);
        c = floor(clamp((c - 0.5) * 1.05 + 0.5, 0.0, 1.0) * 31.0 + seuil) / 31.0;
      }
      gl_FragColor = vec4(c, 1.0);
    }`,
}

export interface DoorSceneOptions {
  w: number
  h: number
  /** The dither. */
  effet?: boolean
  /** Frames can be read back. */
  garder?: boolean
  /** Called once the graphics context exists. */
  contexte?: (() => void) | null
}

/**
 * What scenePorte hands back: rendre takes seconds from the door's start, taille pixels, and after
 * liberer the context is lost and nothing more can be drawn.
 */
export interface DoorScene {
  /** When each stage of its making was done. */
  profil: [label: string, ms: number][]
  rendre(t: number): void
  taille(w: number, h: number): void
  liberer(): void
}

/**
 * Builds the whole scene once, then leaves rendre to move the leaves, the camera and the lights by
 * closure. The shared state is the uniforms, uSnap and the first light intensities; a frame
 * depends on `t` and the size, not on the frame before it.
 */
export function scenePorte(
  canvas: AnyCanvas,
  description: DoorDescription,
  { w, h, effet = true, garder = false, contexte = null }: DoorSceneOptions,
): DoorScene {
  const profil: DoorScene['profil'] = []
  const marquer = (label: string) => profil.push([label, performance.now()])
  marquer('debut')
  const renderer = new WebGLRenderer({ canvas, powerPreference: 'low-power', preserveDrawingBuffer: garder })
  // rendre clears by itself, once a frame. The copying pass then draws over the finished picture
  // without a second clear.
  renderer.autoClear = false
  marquer('renderer')
  contexte?.()

  // taille changes this vector in place, so whoever holds the object sees half the new size
  // without new materials.
  const uSnap = { value: new Vector2() }
  const materials = doorMaterials(description, uSnap)
  marquer('textures')
  const baie = baieDe(description)
  const { groupe, vantaux } = monterDecor(baie, materials)
  // The first intensity is kept beside its light because rendre scales from it. Scaling the
  // current value would dim the light further with each frame.
  const lumieres = eclairer(baie).map(light => ({ light, force: light.intensity }))
  const scene = new Scene().add(groupe, ...lumieres.map(({ light }) => light))
  marquer('modeles')

  const camera = new PerspectiveCamera(FOV, 1, 0.04, 40)
  // Far enough back for the opening's height and 0.55 m more to fill the vertical view. With G =
  // 2.1 that is 1.325 / tan 23°, about 3.12 m; 2.2 m is the least.
  const depart = Math.max(2.2, (baie.G + 0.55) / 2 / Math.tan((FOV / 2) * DEGREES))
  const oeil = clamp((baie.G + 0.3) / 2, 1.1, 2)
  // The texture starts at 0 by 0, so the first call of taille finds a difference and makes a real
  // one.
  const uniforms = {
    tImage: { value: new FramebufferTexture(0, 0) },
    uFondu: { value: 0 },
    uEffet: { value: effet ? 1 : 0 },
  }
  const passe = new FullScreenQuad(
    new ShaderMaterial({ ...PASSE, uniforms, depthTest: false, depthWrite: false }),
  )

  function taille(w: number, h: number): void {
    const { image } = uniforms.tImage.value
    // Setting a canvas's size wipes it, so an unchanged size is left alone.
    if (w === image.width && h === image.height) return
    renderer.setSize(w, h, false)
    camera.aspect = w / h
    camera.updateProjectionMatrix()
    uSnap.value.set(w / 2, h / 2)
    // The copy in rendre fills a texture as large as the canvas, so a new size needs a new
    // texture, and the old one gives back its memory first.
    uniforms.tImage.value.dispose()
    uniforms.tImage.value = new FramebufferTexture(w, h)
  }

  function rendre(t: number): void {
    const decouvert = phase(t, DOOR_TIMELINE.decouvre)
    // Opaque black until the uncovering starts, then ever more transparent: at 3.75 s the phase is
    // 0.5 and so is the alpha. From there on the cleared canvas is the whole picture.
    renderer.setClearColor(0x000000, 1 - decouvert)
    if (decouvert > 0) {
      renderer.clear()
      return
    }
    // Subtracting `cote` times the angle turns the two leaves of a pair in opposite directions
    // from their rest.
    for (const { pivot, cote, repos } of vantaux)
      pivot.rotation.y = repos - cote * angleDuVantail(t, baie.swing)
    const pas = phase(t, DOOR_TIMELINE.avance)
    // The walk starts slowly and gathers speed: halfway through its time the factor is 0.6 × 0.25
    // + 0.4 × 0.5 = 0.35 of the way.
    const z = lerp(depart, ARRIVEE, 0.6 * pas * pas + 0.4 * pas)
    camera.position.set(0, oeil + 0.006 * Math.sin(2.1 * t), z)
    camera.lookAt(0, oeil + 0.05, z - 10)
    // The fade in times the fade out: full between 0.3 and 2.95 s, and zero again from 3.4 s, so
    // the picture is black before it uncovers.
    const fondu = ramp(phase(t, DOOR_TIMELINE.entree)) * (1 - ramp(phase(t, DOOR_TIMELINE.noir)))
    for (const { light, force } of lumieres) light.intensity = force * (0.35 + 0.65 * fondu)
    uniforms.uFondu.value = fondu

    renderer.clear()
    renderer.render(scene, camera)
    // The copy must come after the scene and before the pass, which reads this texture while it
    // overwrites the same canvas.
    renderer.copyFramebufferToTexture(uniforms.tImage.value)
    passe.render(renderer)
    // The last label is still 'modeles' only until one frame has been drawn in full, so this mark
    // is made once.
    if (profil.at(-1)![0] === 'modeles') marquer('premiere image')
  }

  // Materials shared by several meshes come up more than once here; disposing of them again does
  // nothing. The renderer goes last, since the others free their graphics memory through it.
  function liberer(): void {
    groupe.traverse(piece => {
      if (!(piece instanceof Mesh)) return
      const material: Material & Partial<Pick<MeshLambertMaterial, 'map'>> = piece.material
      for (const chose of [piece.geometry, material.map, material]) chose?.dispose()
    })
    for (const chose of [passe.material, passe, uniforms.tImage.value, renderer]) chose.dispose()
    renderer.forceContextLoss()
  }

  // Size, aspect and texture must be set before the first rendre.
  taille(w, h)
  return { profil, rendre, taille, liberer }
}

/** Radians that a leaf stands open at second `t`. */
export function angleDuVantail(t: number, swing: number): number {
  const { pene, ouvre } = DOOR_TIMELINE
  // The jolt lasts from 0.42 to 0.54 s and so overlaps the start of the swing at 0.5 s, where the
  // two angles add up.
  const secousse = t > pene && t < pene + SECOUSSE.duree ? SECOUSSE.angle : 0
  return swing * ramp(phase(t, ouvre)) ** 1.15 + secousse
}

function eclairer({ sorte, w, G, dehors }: Baie): Light[] {
  const point = (color: string, force: number, x: number, y: number, z: number) => {
    const light = new PointLight(color, force)
    light.position.set(x, y, z)
    return light
  }
  if (!dehors) {
    const lampe =
      sorte === 'cave' ? point('#ff9a50', 4, 0.9, G + 0.7, 1.6) : point('#ffcf90', 6.5, 0.2, G + 0.7, 1.6)
    return [new HemisphereLight('#4a3a2c', '#080604', 0.6), point('#e0b890', 4, -0.8, 1.9, 3), lampe]
  }
  const lune = new DirectionalLight('#8a9ac0', 0.9)
  lune.position.set(-3, 6, 5)
  const lanterne =
    sorte === 'grille' ? point('#ffb868', 6, 0, 2.8, 1.4) : point('#ffb868', 4.5, w / 2 + 0.5, 2.1, 0.6)
  return [new HemisphereLight('#3a4660', '#080604', 0.7), point('#9aa6c8', 4, -0.8, 1.9, 3), lune, lanterne]
}

/**
 * Progress through a span, held between 0 and 1. The span's end must lie after its start, or the
 * division fails.
 */
function phase(t: number, [de, a]: readonly [number, number]): number {
  return saturate((t - de) / (a - de))
}
