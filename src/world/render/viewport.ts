// The 3D stage that the player engine, the character editor and the previews stand on: renderer, camera,
// light rig, floor, and the loop that calls `frame` on every display frame.

import {
  type CanvasTexture,
  CircleGeometry,
  Color,
  DirectionalLight,
  Fog,
  Group,
  HemisphereLight,
  type Material,
  Mesh,
  MeshBasicMaterial,
  MeshLambertMaterial,
  NearestFilter,
  type Object3D,
  PCFShadowMap,
  PerspectiveCamera,
  Scene,
  ShaderChunk,
  SphereGeometry,
  SpotLight,
  SRGBColorSpace,
  Timer,
  WebGLRenderer,
} from 'three'
import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js'
import { canvas2d } from '../../shared/canvas'
import { readStoredText } from '../../shared/storage'
import { canvasTexture } from '../../shared/texture'

/**
 * The longest step in seconds. After a pause, as in a hidden tab, a simulation moves on by 0.1 and
 * not by the whole gap.
 */
const STEP_MAX = 0.1
const SPOT_RAYON = 2.3
const SPOT_HAUTEUR = 2.1
/** Where spot and orbit look: the chest of a person standing on the stage. */
const CIBLE = [0, 0.95, 0] as const

export interface ViewportOptions {
  orbit?: boolean
}

export interface LightRig {
  hemi: HemisphereLight
  key: DirectionalLight
  fill: DirectionalLight
  rim: DirectionalLight
}

/**
 * `side` moves the figure 0.75 to the left, the other two leave it in the middle; only `overlay`
 * draws it as a wireframe.
 */
export type ReferenceMode = 'side' | 'overlay' | 'center'

/**
 * Building one adds a canvas to the container and starts the loop at once, so whoever builds it
 * must end it with `dispose`. The container itself stays the caller's.
 */
export class Viewport {
  readonly container: HTMLElement
  renderer: WebGLRenderer
  scene = new Scene()
  camera = new PerspectiveCamera(32, 1, 0.05, 50)
  controls: OrbitControls | null = null
  lights: LightRig
  spot: SpotLight
  spotBulb: Mesh
  /** Radians around the stage. */
  spotAngle = 0.6
  /** Revolutions per minute. */
  spotSpeed = 0
  floor: Mesh<CircleGeometry, MeshLambertMaterial>
  stage = new Group()
  /**
   * Loaded figures by key, ready to show again without loading.
   */
  refs = new Map<string, Object3D>()
  refGroup = new Group()
  retro = false
  /**
   * Runs after the controls and the spot have moved and before the picture is drawn, so changes
   * made here show in the same frame. The step is capped, the elapsed time is not.
   */
  onFrame: ((step: number, elapsed: number) => void) | null = null
  timer = new Timer()

  private readonly taille: ResizeObserver
  /**
   * Loads under way. An entry goes when its load ends, well or badly, so a failed figure can be
   * asked for again.
   */
  private readonly chargements = new Map<string, Promise<Object3D>>()
  /**
   * Number of the latest request; a load that ends under an older number is not shown.
   */
  private demande = 0

  constructor(container: HTMLElement, { orbit = true }: ViewportOptions = {}) {
    this.container = container
    // Comes before anything is drawn, since materials take the shader text when they compile.
    replacePointLightLoop()
    this.renderer = new WebGLRenderer({ antialias: true, preserveDrawingBuffer: true })
    // Has to precede the first draw: buffers uploaded earlier would keep their static usage.
    patchVulkanBuffers(this.renderer)
    this.renderer.outputColorSpace = SRGBColorSpace
    this.renderer.shadowMap.enabled = true
    this.renderer.shadowMap.type = PCFShadowMap
    container.appendChild(this.renderer.domElement)

    this.scene.background = new Color('#0c0c0f')
    this.scene.fog = new Fog('#0c0c0f', 6, 14)
    this.camera.position.set(0.9, 1.35, 3.6)
    if (orbit) this.controls = orbitControls(this.camera, this.renderer.domElement)
    else this.camera.lookAt(...CIBLE)

    this.lights = lightRig()
    this.spot = orbitingSpot()
    // Unlit and outside the fog, so the bulb keeps its full colour at any distance.
    this.spotBulb = new Mesh(
      new SphereGeometry(0.035, 12, 8),
      new MeshBasicMaterial({ color: '#ffe9c8', fog: false }),
    )
    this.spotBulb.visible = false
    this.floor = checkerFloor()
    // The spot's target is added too: three updates its world matrix only as part of the scene,
    // and the light aims by that matrix.
    this.scene.add(
      ...Object.values(this.lights),
      this.spot,
      this.spot.target,
      this.spotBulb,
      this.floor,
      this.stage,
      this.refGroup,
    )
    this.placeSpot()

    this.taille = new ResizeObserver(() => this.resize())
    this.taille.observe(container)
    // Sets size and aspect now, without waiting for the observer's first call.
    this.resize()
    // Through the instance each time: owners replace `frame` while the loop runs.
    this.renderer.setAnimationLoop(() => this.frame())
  }

  frame(): void {
    // `getDelta` returns what the last `update` measured, so this comes first.
    this.timer.update()
    const step = Math.min(STEP_MAX, this.timer.getDelta())
    this.controls?.update()
    if (this.spot.visible && this.spotSpeed > 0) {
      // At 30 turns per minute a step of 0.1 s adds 0.1 * 30 * 2π / 60, about 0.31 radians. The
      // remainder keeps the angle from growing without limit.
      this.spotAngle = (this.spotAngle + (step * this.spotSpeed * 2 * Math.PI) / 60) % (2 * Math.PI)
      this.placeSpot()
    }
    this.onFrame?.(step, this.timer.getElapsed())
    this.renderer.render(this.scene, this.camera)
  }

  resize(): void {
    const { clientWidth: largeur, clientHeight: hauteur } = this.container
    // A hidden container measures 0 and would give a useless aspect; the last good size stays
    // until it shows again.
    if (!largeur || !hauteur) return
    // In retro mode an 800 pixel wide container gets a drawing buffer of about 264 pixels, which
    // the browser stretches back. Otherwise the ratio stops at 2 to limit the pixels to fill.
    this.renderer.setPixelRatio(this.retro ? 0.33 : Math.min(2, window.devicePixelRatio))
    this.renderer.setSize(largeur, hauteur)
    this.camera.aspect = largeur / hauteur
    this.camera.updateProjectionMatrix()
  }

  setRetro(on: boolean): void {
    this.retro = on
    this.renderer.domElement.style.imageRendering = on ? 'pixelated' : 'auto'
    this.resize()
  }

  /**
   * With the spot on, the other lights dim and the key light gives up its shadow, so one of the
   * two casts at a time. The values for off repeat those in `lightRig`; change them together.
   * Without a speed the former one stays.
   */
  setSpot(on: boolean, speed = this.spotSpeed): void {
    const { hemi, key, fill, rim } = this.lights
    this.spot.visible = on
    this.spotBulb.visible = on
    this.spotSpeed = speed
    hemi.intensity = on ? 0.45 : 1.3
    key.intensity = on ? 0.35 : 2.2
    key.castShadow = !on
    fill.intensity = on ? 0.25 : 0.6
    rim.intensity = on ? 0.4 : 0.9
    this.placeSpot()
  }

  placeSpot(): void {
    // Angle 0 is in front of the stage, on +z, and a quarter turn later the spot is on +x. The
    // height doesn't change.
    this.spot.position.set(
      SPOT_RAYON * Math.sin(this.spotAngle),
      SPOT_HAUTEUR,
      SPOT_RAYON * Math.cos(this.spotAngle),
    )
    this.spotBulb.position.copy(this.spot.position)
  }

  setCharacter(objet: Object3D | null): void {
    // Only detaches the former character; its geometry and materials stay with whoever made them.
    this.stage.clear()
    if (objet) this.stage.add(objet)
  }

  /** Shows a reference figure beside the character, or over it as a wireframe. Rejects when it can't load. */
  async showReference(key: string | null, mode: ReferenceMode = 'side'): Promise<void> {
    // Counted even when the key is null, so hiding the reference also cancels a load under way.
    const demande = ++this.demande
    this.refGroup.clear()
    if (!key || key === 'none') return
    const figure = this.refs.get(key) ?? (await this.loadReference(key))
    // Another figure was asked for while this one was loading.
    if (demande !== this.demande) return
    figure.position.x = mode === 'side' ? -0.75 : 0
    figure.traverse(o => {
      const mesh = o as Mesh
      if (!mesh.isMesh) return
      // Made once per mesh and kept, so switching modes back and forth creates no more materials.
      mesh.userData.filaire ??= new MeshBasicMaterial({
        color: '#63c7ff',
        wireframe: true,
        transparent: true,
        opacity: 0.35,
      })
      // `propre` is the figure's own material, put aside by `prepareReference` when it was loaded.
      // Without it there would be no way back from the wireframe.
      mesh.material = mode === 'overlay' ? mesh.userData.filaire : mesh.userData.propre
    })
    this.refGroup.add(figure)
  }

  /**
   * Calls for the same key during a load share one promise. The figure is prepared before it
   * enters `refs`, so whatever is found there has its `propre` set.
   */
  private loadReference(key: string): Promise<Object3D> {
    let chargement = this.chargements.get(key)
    if (!chargement) {
      chargement = new GLTFLoader()
        .loadAsync(`./reference/${encodeURIComponent(key)}_rigged.glb`)
        .then(({ scene }) => {
          scene.traverse(prepareReference)
          this.refs.set(key, scene)
          return scene
        })
        .finally(() => this.chargements.delete(key))
      this.chargements.set(key, chargement)
    }
    return chargement
  }

  /** The middle of the picture, cropped to the asked shape, as a JPEG data URL. */
  snapshot(width = 160, height = 220): string {
    // Draws first, so the picture shows the present state and not the last frame.
    this.renderer.render(this.scene, this.camera)
    const source = this.renderer.domElement
    // The larger ratio fills the asked shape and crops the rest. For 160 by 220 out of 800 by 600
    // it is 0.367, which takes a piece about 436 by 600 from the middle.
    const echelle = Math.max(width / source.width, height / source.height)
    const [w, h] = [width / echelle, height / echelle]
    const { canvas: image, ctx } = canvas2d(width, height)
    ctx.drawImage(source, (source.width - w) / 2, (source.height - h) / 2, w, h, 0, 0, width, height)
    return image.toDataURL('image/jpeg', 0.8)
  }

  dispose(): void {
    // The loop stops first, so no frame is drawn with parts already disposed of.
    this.renderer.setAnimationLoop(null)
    this.taille.disconnect()
    this.controls?.dispose()
    this.timer.dispose()
    this.renderer.dispose()
    this.renderer.domElement.remove()
  }
}

function lightRig(): LightRig {
  const directional = (couleur: string, force: number, ...position: [number, number, number]) => {
    const light = new DirectionalLight(couleur, force)
    light.position.set(...position)
    return light
  }
  const key = directional('#fff4e6', 2.2, 1.6, 3.2, 2.4)
  key.castShadow = true
  key.shadow.mapSize.set(2048, 2048)
  key.shadow.bias = -0.0004
  key.shadow.normalBias = 0.012
  key.shadow.radius = 2.5
  // The shadow covers a box 3 units wide and 3 high, about 680 texels per unit; what stands
  // outside it casts none. three computes this projection when it first makes the shadow map, so a
  // later change needs `updateProjectionMatrix`.
  Object.assign(key.shadow.camera, { left: -1.5, right: 1.5, top: 2.5, bottom: -0.5, near: 0.5, far: 8 })
  return {
    hemi: new HemisphereLight('#c9ced8', '#4a423a', 1.3),
    key,
    fill: directional('#9fb3d8', 0.6, -2.5, 1.5, 1),
    rim: directional('#d84a3a', 0.9, -0.5, 2, -3),
  }
}

/**
 * A narrow cone of 0.42 radians to each side that reaches 9 units, the same as its shadow camera.
 * It starts hidden; `setSpot` shows it.
 */
function orbitingSpot(): SpotLight {
  const spot = new SpotLight('#ffe9c8', 60, 9, 0.42, 0.35, 2)
  spot.castShadow = true
  spot.shadow.mapSize.set(2048, 2048)
  spot.shadow.bias = -0.0006
  spot.shadow.normalBias = 0.02
  spot.shadow.radius = 3
  spot.shadow.camera.near = 0.5
  spot.shadow.camera.far = 9
  spot.target.position.set(...CIBLE)
  spot.visible = false
  return spot
}

function checkerFloor(): Mesh<CircleGeometry, MeshLambertMaterial> {
  const { canvas: damier, ctx: g } = canvas2d(64, 64)
  for (let ligne = 0; ligne < 2; ligne++) {
    for (let colonne = 0; colonne < 2; colonne++) {
      g.fillStyle = (ligne + colonne) % 2 ? '#2a2724' : '#1b1917'
      g.fillRect(colonne * 32, ligne * 32, 32, 32)
    }
  }
  const map = canvasTexture(damier, { repeat: true })
  // Twelve repeats over a disc 12 units across make one tile per unit, so each square measures
  // half a unit.
  map.repeat.set(12, 12)
  map.anisotropy = 4
  const floor = new Mesh(new CircleGeometry(6, 48), new MeshLambertMaterial({ map }))
  // The disc is built upright, facing +z; a quarter turn lays it flat, facing up.
  floor.rotation.x = -Math.PI / 2
  floor.receiveShadow = true
  return floor
}

function orbitControls(camera: PerspectiveCamera, canvas: HTMLCanvasElement): OrbitControls {
  const controls = new OrbitControls(camera, canvas)
  controls.target.set(...CIBLE)
  // Damping goes on after the hand lets go, which is why `frame` updates the controls every time.
  controls.enableDamping = true
  controls.minDistance = 0.4
  controls.maxDistance = 9
  // The camera may go below the floor but stops short of straight underneath.
  controls.maxPolarAngle = 0.95 * Math.PI
  controls.update()
  return controls
}

function prepareReference(objet: Object3D): void {
  const mesh = objet as Mesh
  if (!mesh.isMesh) return
  mesh.castShadow = mesh.receiveShadow = true
  mesh.userData.propre = mesh.material
  // A mesh has one material or a list of them; `flat` makes both a list.
  for (const material of [mesh.material].flat() as (Material & { map?: CanvasTexture | null })[]) {
    if (!material.map) continue
    material.map.magFilter = NearestFilter
    // The texture has to be sent again for the new filter to take effect.
    material.map.needsUpdate = true
  }
}

/**
 * Some drivers over Vulkan stall on every draw from a buffer that was uploaded as static and is written
 * again. There, static uploads are asked for as dynamic. `vantorel.tampons` = "statiques" turns this off.
 */
export function patchVulkanBuffers(renderer: WebGLRenderer): boolean {
  const gl = renderer.getContext()
  const info = gl.getExtension('WEBGL_debug_renderer_info')
  const carte = info ? String(gl.getParameter(info.UNMASKED_RENDERER_WEBGL)) : ''
  // Returns false when nothing was changed: another driver, no renderer name to read, or the
  // stored setting.
  if (!/vulkan/i.test(carte) || wantsStaticBuffers()) return false
  const upload = gl.bufferData as (...args: unknown[]) => void
  gl.bufferData = (...args: unknown[]) => {
    // Only the static usage is swapped; other usages and the remaining arguments pass through as
    // they came.
    if (args[2] === gl.STATIC_DRAW) args[2] = gl.DYNAMIC_DRAW
    upload.apply(gl, args)
  }
  return true
}

function wantsStaticBuffers(): boolean {
  return readStoredText('vantorel.tampons') === 'statiques'
}

/**
 * The renderer unrolls its point-light loop for every lamp of a map, which makes programs huge and slow to
 * compile. Here only the lamps with a shadow map are unrolled, since samplers take constant indices only;
 * the renderer lists those first. Materials compiled before this call keep the old loop.
 */
export function replacePointLightLoop(): void {
  const source = ShaderChunk.lights_fragment_begin
  // The new text contains the mark, so a second viewport finds it and changes nothing.
  if (source.includes(MARQUE)) return
  const boucle =
    /#pragma unroll_loop_start\s+for \( int i = 0; i < NUM_POINT_LIGHTS; i \+\+ \) \{[\s\S]+?#pragma unroll_loop_end/
  // If three's text no longer has this shape, its own loop stays: slower to compile, but the lamps
  // still work.
  if (!boucle.test(source)) {
    console.warn('Vue 3D : boucle des lampes introuvable, gardée telle quelle')
    return
  }
  // A function as replacement keeps `$` signs in the text from being read as patterns.
  ShaderChunk.lights_fragment_begin = source.replace(boucle, () => POINT_LIGHT_LOOPS)
}

/**
 * Serves twice: as the macro where the plain loop starts, and as the sign that the chunk has been
 * replaced.
 */
const MARQUE = 'POINT_LIGHTS_PLAIN_FROM'

/**
 * With 10 lamps of which 3 have shadows, the first loop is unrolled for 0 to 2 and the plain one
 * runs from 3 to 9. Without shadows the macro is 0 and the plain loop takes all of them. It relies
 * on shadowed lamps being first in the list; in another order, lamps would read the wrong shadow
 * map.
 */
const POINT_LIGHT_LOOPS = /* glsl */ `
	#if defined( USE_SHADOWMAP ) && NUM_POINT_LIGHT_SHADOWS > 0 && ( defined( SHADOWMAP_TYPE_PCF ) || defined( SHADOWMAP_TYPE_BASIC ) )
	#define ${MARQUE} NUM_POINT_LIGHT_SHADOWS

	#pragma unroll_loop_start
	for ( int i = 0; i < NUM_POINT_LIGHT_SHADOWS; i ++ ) {

		pointLight = pointLights[ i ];
		getPointLightInfo( pointLight, geometryPosition, directLight );
		pointLightShadow = pointLightShadows[ i ];
		directLight.color *= ( directLight.visible && receiveShadow ) ? getPointShadow( pointShadowMap[ i ], pointLightShadow.shadowMapSize, pointLightShadow.shadowIntensity, pointLightShadow.shadowBias, pointLightShadow.shadowRadius, vPointShadowCoord[ i ], pointLightShadow.shadowCameraNear, pointLightShadow.shadowCameraFar ) : 1.0;
		RE_Direct( directLight, geometryPosition, geometryNormal, geometryViewDir, geometryClearcoatNormal, material, reflectedLight );

	}
	#pragma unroll_loop_end

	#else
	#define ${MARQUE} 0
	#endif

	for ( int i = ${MARQUE}; i < NUM_POINT_LIGHTS; i ++ ) {

		pointLight = pointLights[ i ];
		getPointLightInfo( pointLight, geometryPosition, directLight );
		RE_Direct( directLight, geometryPosition, geometryNormal, geometryViewDir, geometryClearcoatNormal, material, reflectedLight );

	}
	#undef ${MARQUE}
`
