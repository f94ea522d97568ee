// The stage that every map is shown on: renderer, camera, the sky's light with its shadow, fog, and the torch.
import {
  CircleGeometry,
  Color,
  DirectionalLight,
  Fog,
  HemisphereLight,
  Mesh,
  MeshBasicMaterial,
  PCFShadowMap,
  PerspectiveCamera,
  Scene,
  SpotLight,
  SRGBColorSpace,
  Vector3,
  WebGLRenderer,
} from 'three'
import { renderBloom } from '../../effects/image/bloom'
import { clamp } from '../../shared/maths'
import { retroSnapUniform } from '../../world/render/snap'
import { patchVulkanBuffers, replacePointLightLoop } from '../../world/render/viewport'
import { lightPreset } from '../../world/scene/light-presets'
import { installGpuPainter } from '../../world/textures/painter'
import { estInterieur, marcheurActif } from './etat'
import type { ViewerState } from './types'

/** Near and far, in metres. */
const FOG_RANGES = {
  léger: { exterieur: [70, 340], interieur: [16, 70] },
  dense: { exterieur: [12, 85], interieur: [5, 24] },
} as const
/**
 * Draws the fog in for a walker outdoors: the light range of 70 to 340 m becomes 38.5 to 187 m.
 */
const BROUILLARD_A_PIED = 0.55
const VIEW_BACKGROUNDS = { exterieur: '#121722', interieur: '#08080b' }
const CIEL_DEDANS = '#8a8ea4'
/**
 * The camera's far plane. It must stay beyond DISTANCE_ASTRE, or the disc in the sky would be
 * clipped away.
 */
export const LOINTAIN = 1200
/**
 * Height of the retro picture in drawn lines, before it is stretched to the window.
 */
const LIGNES_RETRO = 380
/** The sun's shadow: texels, metres along an edge of its box, how far ahead of the free camera it lies. */
const OMBRE = { carte: 4096, cote: 100, devant: 25, recul: 150 }
const TORCHE = { force: 40, visee: 10 }
const DISTANCE_ASTRE = 600

/**
 * Scratch vector, overwritten by each update; nothing may rely on its value between calls.
 */
const _regard = new Vector3()

/**
 * Changes in the state don't show by themselves: resizeView, applyAmbience, updateFogRange and
 * applyShadows each carry their part over when called. update belongs after the camera has moved
 * and before render.
 */
export class Plateau {
  readonly renderer: WebGLRenderer
  readonly scene = new Scene()
  readonly camera = new PerspectiveCamera(62, 1, 0.05, LOINTAIN)
  readonly fog = new Fog(VIEW_BACKGROUNDS.exterieur, ...FOG_RANGES.léger.exterieur)
  private readonly fond = new Color(VIEW_BACKGROUNDS.exterieur)
  private readonly ciel = new HemisphereLight()
  private readonly soleil = soleil()
  /**
   * Direction towards the sun, set by applyAmbience and read by update. It is copied without being
   * normalised, so the distances along it hold for a vector of length 1.
   */
  private readonly versLeSoleil = new Vector3()
  private readonly torche = torche()
  /**
   * Takes no fog: at 600 m it lies beyond the fog's far end and would vanish.
   */
  private readonly astre = new Mesh(new CircleGeometry(14, 14), new MeshBasicMaterial({ fog: false }))

  constructor(
    private readonly S: ViewerState,
    canvas: HTMLCanvasElement,
  ) {
    replacePointLightLoop()
    this.renderer = new WebGLRenderer({ canvas, antialias: false, preserveDrawingBuffer: true })
    patchVulkanBuffers(this.renderer)
    installGpuPainter(this.renderer)
    this.renderer.outputColorSpace = SRGBColorSpace
    this.renderer.shadowMap.enabled = true
    this.renderer.shadowMap.type = PCFShadowMap
    // Yaw is applied before pitch, so the horizon stays level when the camera looks up or down.
    this.camera.rotation.order = 'YXZ'
    this.scene.background = this.fond
    this.scene.fog = this.fog
    // The targets are in the scene too, because three refreshes their world matrices only there;
    // without that the lights would keep their old direction.
    this.scene.add(this.ciel, this.soleil, this.soleil.target, this.torche, this.torche.target, this.astre)
  }

  resizeView(): void {
    const { innerWidth: largeur, innerHeight: hauteur } = window
    // A window without size would give a useless aspect ratio, so the last good size is kept.
    if (!largeur || !hauteur) return
    const { retro } = this.S
    // A window 768 pixels high gives 380 / 768, about 0.49. The ratio never passes 1 in retro, so
    // a low window isn't drawn finer than its own pixels.
    const ratio = retro ? clamp(LIGNES_RETRO / hauteur, 0.2, 1) : Math.min(2, window.devicePixelRatio)
    this.renderer.setPixelRatio(ratio)
    this.renderer.setSize(largeur, hauteur)
    this.renderer.domElement.style.imageRendering = retro ? 'pixelated' : 'auto'
    this.camera.aspect = largeur / hauteur
    this.camera.updateProjectionMatrix()
    // Half the drawn resolution, about 338 by 190 for a window of 1366 by 768; zero outside retro.
    retroSnapUniform.value.set(largeur, hauteur).multiplyScalar(retro ? ratio / 2 : 0)
  }

  applyAmbience(): void {
    const { amb = lightPreset(), shadows, map } = this.S
    const { sky, hemi, sun, disc, inside, dir } = amb
    const dedans = estInterieur(map)
    // Background and fog get the same colour, so that far things fade into the background without
    // an edge.
    this.fog.color.copy(this.fond.set(dedans ? VIEW_BACKGROUNDS.interieur : sky))
    this.ciel.color.set(dedans ? CIEL_DEDANS : hemi[0])
    this.ciel.groundColor.set(hemi[1])
    // With shadows the light comes more from one side, so that they show.
    this.ciel.intensity = dedans ? 0.75 * inside : hemi[2] * (shadows ? 0.76 : 1)
    this.soleil.color.set(sun[0])
    this.soleil.intensity = dedans ? 0.12 * inside : sun[1] * (shadows ? 1.47 : 1)
    this.versLeSoleil.fromArray(dir)
    this.astre.visible = map !== null && !dedans && disc[0] !== null
    this.astre.material.color.set(disc[1])
    this.astre.scale.setScalar(disc[0] === 'soleil' ? 1.4 : 1)
  }

  updateFogRange(): void {
    const { map, fog, mode, amb } = this.S
    const dedans = estInterieur(map)
    const [near, far] = FOG_RANGES[fog][dedans ? 'interieur' : 'exterieur']
    // Indoors the range is used as it is. Outdoors the two factors multiply: dense fog on foot
    // with a fogK of 1 runs from 6.6 to 46.75 m.
    const k = dedans ? 1 : (mode === 'walk' ? BROUILLARD_A_PIED : 1) * (amb?.fogK ?? 1)
    this.fog.near = near * k
    this.fog.far = far * k
  }

  /** Whether shadows are drawn is compiled into every program. */
  applyShadows(): void {
    this.renderer.shadowMap.enabled = this.S.shadows
    // With the torch off its shadow doesn't renew itself, so one drawing is asked for here.
    this.torche.shadow.needsUpdate = true
    this.scene.traverse(objet => {
      // An object may have one material, an array of them or none; flat turns each case into a
      // plain list.
      for (const matiere of [(objet as Mesh).material ?? []].flat()) matiere.needsUpdate = true
    })
    // The strengths of sky and sun depend on whether shadows are on.
    this.applyAmbience()
  }

  /** Torch, sky and the sun's shadow go along with the camera. */
  update(): void {
    const { S, torche, soleil, versLeSoleil } = this
    const oeil = this.camera.position
    this.camera.getWorldDirection(_regard)
    torche.position.copy(oeil)
    torche.target.position.copy(oeil).addScaledVector(_regard, TORCHE.visee)
    // Switched off by intensity and not by visibility: the number of lights stays the same, so
    // three needn't compile the materials again.
    torche.intensity = S.torch ? TORCHE.force : 0
    torche.shadow.autoUpdate = S.torch

    this.astre.position.copy(oeil).addScaledVector(versLeSoleil, DISTANCE_ASTRE)
    // After the move, as it turns the flat disc to face the eye from its new place.
    this.astre.lookAt(oeil)
    S.world?.sky?.position.copy(oeil)

    // In whole texels, so that shadows don't crawl.
    const texel = OMBRE.cote / OMBRE.carte
    // Follows the walker, or else a point 25 m ahead at the height of the camera. This overwrites
    // _regard, so the torch must be aimed before it.
    const foyer = marcheurActif(S)?.root.position ?? _regard.setY(0).setLength(OMBRE.devant).add(oeil)
    // A texel is 100 / 4096, about 0.0244 m: a coordinate of 3 is 122.88 texels, rounds to 123 and
    // becomes about 3.003.
    soleil.target.position.copy(foyer).divideScalar(texel).round().multiplyScalar(texel)
    // At 150 m back, the focus lies about midway through the shadow camera's depth of 1 to 300 m.
    soleil.position.copy(soleil.target.position).addScaledVector(versLeSoleil, OMBRE.recul)
  }

  render(): void {
    this.renderer.render(this.scene, this.camera)
    renderBloom(this.renderer, this.scene, this.camera)
  }
}

function soleil(): DirectionalLight {
  const lumiere = new DirectionalLight()
  const demi = OMBRE.cote / 2
  const { shadow } = lumiere
  lumiere.castShadow = true
  shadow.mapSize.set(OMBRE.carte, OMBRE.carte)
  shadow.bias = -0.0004
  shadow.normalBias = 0.03
  // Must be set before the first shadow is drawn: three builds the projection then, and a later
  // change would need updateProjectionMatrix.
  Object.assign(shadow.camera, { left: -demi, right: demi, top: demi, bottom: -demi, near: 1, far: 300 })
  return lumiere
}

function torche(): SpotLight {
  // Starts dark, as update sets the intensity. It reaches 30 m, and 0.42 radians, about 24
  // degrees, is half the width of the cone.
  const lumiere = new SpotLight('#ffe6bf', 0, 30, 0.42, 0.55, 1.1)
  lumiere.castShadow = true
  lumiere.shadow.mapSize.set(1024, 1024)
  lumiere.shadow.bias = -0.0008
  return lumiere
}
