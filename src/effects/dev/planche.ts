// The effects on the looking page: a road in the rain through every look, wet people, what hangs, flickers and mirrors.

import '../../socle'
import {
  BoxGeometry,
  Color,
  DirectionalLight,
  DoubleSide,
  Fog,
  Group,
  HemisphereLight,
  Mesh,
  MeshBasicMaterial,
  MeshLambertMaterial,
  MeshStandardMaterial,
  PointLight,
  SphereGeometry,
  SpotLight,
  Vector3,
} from 'three'
import { aligner, fiche } from '../../characters/dev/planche-personnes'
import { buildCharacter } from '../../characters/index'
import { applyPose } from '../../characters/motion/anim'
import type { Character } from '../../characters/types'
import { canvas2d } from '../../shared/canvas'
import type { Planche } from '../../shared/planche-types'
import { buildExterior } from '../../world/build'
import { buildInterior } from '../../world/interior'
import { newItem, newMap } from '../../world/map-model'
import { loadCatalog, setRenderMode } from '../../world/models/catalog'
import { lightPreset } from '../../world/scene/light-presets'
import type { MapItem, Point2 } from '../../world/types'
import { emberSimulation, stepEmbers } from '../air/braises'
import { candleFlameGeometry, candleFlameMaterial } from '../air/flammes'
import { hangFlaps, shadeFlap } from '../air/rabats'
import { clothSimulation } from '../air/tissus'
import { smokedGlassMaterial, useSkyReflection } from '../air/vitre'
import { renderBloom } from '../image/bloom'
import { installPostEffects } from '../image/install'
import { POSTFX_PRESETS } from '../image/presets'
import type { PostfxHost } from '../types'
import { installCharacterWetness } from '../water/wetness'
import {
  advance,
  bareWorld,
  emberFire,
  IDENTITY_LAYER,
  modelAddress,
  ragGroup,
  rainyMap,
  readCanvas,
  screenHost,
} from './essais'

const [W, H] = [480, 270]
/**
 * Seconds of simulated time per frame, whatever time the drawing really takes.
 */
const STEP = 1 / 30

async function somebody(question: URLSearchParams): Promise<Character> {
  const person = buildCharacter(await fiche(question))
  // The pose is taken at time 0, so people built for different pictures stand alike.
  applyPose(person.bones, 'idle', 0)
  return person
}

/** Dada on a wet road, and a lamp that shines down it into the lens. Answers the stage, and what draws a frame. */
async function rainyNight(question: URLSearchParams): Promise<[PostfxHost, () => Promise<void>]> {
  setRenderMode('final')
  await loadCatalog()
  const world = buildExterior(rainyMap('boue', { lumiere: question.get('lumiere') ?? 'nuit' }))
  // The glow is hung on the end of the host's own render, so each call of `focus.render` draws the
  // scene first and then blooms it.
  const host = screenHost(W, H, ({ vp }) => renderBloom(vp.renderer, vp.scene, vp.camera))
  const { scene, camera } = host.vp
  const { sky, hemi, sun } = lightPreset(world.map)
  const moon = new DirectionalLight(sun[0], 1.47 * sun[1])
  moon.position.set(...sun[2])
  // The camera has to lie inside this cone for the lamp to shine into the lens. The beam runs
  // along (-5, -1.4, 8) and the camera lies along (-2, -0.1, 9.5) from the lamp: about 0.38 rad
  // apart, under the half-angle of 0.45. With a penumbra of 0.6 that is in the soft edge, so
  // moving lamp, target or camera a little changes the glare a lot.
  const lamp = new SpotLight('#ffd9a0', 120, 30, 0.45, 0.6)
  lamp.position.set(18, 2.4, 12)
  lamp.target.position.set(13, 1, 20)
  lamp.userData.flare = { size: Number(question.get('eclat') ?? 0.7) }
  const bulb = new Mesh(new SphereGeometry(0.15), new MeshBasicMaterial({ color: '#fff0cc' }))
  bulb.position.set(18.1, 2.4, 11.8)
  const { root } = await somebody(question)
  // The height comes from the world at the same x and z, so that the feet meet the ground there.
  root.position.set(15.2, world.walkAt(15.2, 16), 16)
  scene.background = new Color(sky)
  scene.fog = new Fog(sky, 10, 75)
  // The lamp's target is added as well: three.js updates the world matrices of what is in the
  // scene, and a spotlight takes its direction from that of its target.
  scene.add(
    world.group,
    new HemisphereLight(hemi[0], hemi[1], 0.76 * hemi[2]),
    moon,
    lamp,
    lamp.target,
    bulb,
    root,
  )
  camera.position.set(16, 2.3, 21.5)
  camera.lookAt(16, 1.3, 15)
  // The world is handed the camera's own position vector, whereas the sky takes a copy once. If
  // the camera were moved after this, the sky would have to be placed again.
  world.camPos = camera.position
  world.sky?.position.copy(camera.position)
  let time = 0
  const frame = async () => {
    advance(world, (time += STEP), STEP)
    host.focus.render()
    // Waits for the card, whose answers the flare needs.
    readCanvas(host.vp.renderer)
    await new Promise(resolve => setTimeout(resolve, 100))
  }
  // Five frames, a sixth of a second of simulated time, pass before anybody takes a picture, so
  // that effects which build on earlier frames have some.
  for (let i = 0; i < 5; i++) await frame()
  return [host, frame]
}

/** The manor's hall, bare but for its chandelier and a few things that stand on the marble. */
function marbleHall(): MapItem[] {
  const pts: Point2[] = [
    [2, 2],
    [12, 2],
    [12, 14],
    [2, 14],
  ]
  const furniture = (kind: string, x: number, y: number) => newItem('furniture', { kind, x, y })
  // The wall repeats the first point to close its ring, while the room's outline is left open.
  // Every item gets an id of its own from its index, and the floor 'f0' that `marbre` declares.
  return [
    newItem('room', { name: 'Great Hall', kind: 'hall', light: 'éclairée', height: 4.5, pts }),
    newItem('wall', { height: 4.5, pts: [...pts, pts[0]] }),
    furniture('lustre', 7, 4.5),
    furniture('candélabre', 9, 7),
    furniture('horloge', 4, 2.6),
  ].map((item, i) => ({ ...item, id: `essai-${i}`, floor: 'f0' }))
}

export default {
  marbre: {
    texte: 'a polished floor under a chandelier',
    exemple: ['', 'reflets=0'],
    montrer: async question => {
      setRenderMode('final')
      await loadCatalog()
      const floors = [{ id: 'f0', name: '', elevation: 0, height: 4.5 }]
      const world = buildInterior({ ...newMap('interieur'), floors, items: marbleHall() }, { pieces: true })
      const { renderer, scene, camera } = screenHost(W, H).vp
      const { root } = await somebody(question)
      root.position.set(5.5, 0, 7.5)
      scene.add(world.group, root, new HemisphereLight('#8a8ea4', '#201810', 0.7))
      camera.position.set(7, 1.5, 13)
      camera.lookAt(7, 0.2, 4)
      world.camPos = camera.position
      // Five steps of 0.1 s, each drawn. The glow follows once, after the last, because it works
      // on the picture that is on the canvas at that moment.
      for (let frame = 1; frame < 6; frame++) {
        advance(world, frame * 0.1, 0.1)
        renderer.render(scene, camera)
      }
      renderBloom(renderer, scene, camera)
      return { image: renderer.domElement, note: JSON.stringify(world.reflets?.stats) }
    },
  },
  filtres: {
    texte:
      'a road in the rain through the looks of the filter, without their layer of scan lines: looks=<ids>, lumiere, eclat',
    exemple: ['', 'looks=brut'],
    montrer: async question => {
      const [host, frame] = await rainyNight(question)
      const filter = installPostEffects(host)
      // Without `looks` in the address the optional chain gives undefined and every look is kept.
      // With it, the order stays that of the presets, and ids that match none are ignored.
      const looks = POSTFX_PRESETS.filter(({ id }) => question.get('looks')?.split(',').includes(id) ?? true)
      // Ten looks, for example, make 4 columns and 3 rows, a sheet of 1920 by 810 pixels. The look
      // with index 5 then lands at x = 480, y = 270.
      const columns = Math.min(4, looks.length)
      const { canvas, ctx } = canvas2d(columns * W, Math.ceil(looks.length / columns) * H)
      ctx.font = '14px monospace'
      ctx.fillStyle = '#fff'
      for (const [i, { id }] of looks.entries()) {
        const [x, y] = [(i % columns) * W, Math.floor(i / columns) * H]
        filter.set(id)
        await frame()
        // Each look is copied before the next is set, because all are drawn on the same WebGL
        // canvas.
        ctx.drawImage(host.vp.renderer.domElement, x, y)
        ctx.fillText(id, x + 4, y + 14)
      }
      filter.enable(false)
      return { image: canvas }
    },
  },
  camescope: {
    texte: 'the same road through the camcorder, with a network that changes nothing',
    montrer: async question => {
      const [host, frame] = await rainyNight(question)
      const { passePhoto } = installPostEffects(host)
      // The network has to be loaded before the stage is switched on. Its single layer adds
      // nothing to the colour, so what differs from the plain road comes from the camcorder stage
      // itself.
      await passePhoto.charger(modelAddress({ couches: [IDENTITY_LAYER] }))
      passePhoto.activer(true)
      for (let i = 0; i < 3; i++) await frame()
      return { image: host.vp.renderer.domElement }
    },
  },
  mouille: {
    texte: 'somebody dry, after wading, and soaked: qui=<id or name>',
    exemple: 'vue=grand&hauteur=0',
    montrer: async question => {
      // Three separate people from the same question, so that they differ in wetness alone. The
      // first gets no wetness installed and serves for comparison.
      const [dry, waded, soaked] = [
        await somebody(question),
        await somebody(question),
        await somebody(question),
      ]
      installCharacterWetness(waded).uWetLine.value.set(0.9, 1)
      installCharacterWetness(soaked).uWetRain.value = 1
      return { objet: aligner([dry.root, waded.root, soaked.root], 0.8), seul: true }
    },
  },
  tissus: {
    texte: 'a strip curtain that somebody walks through, and rags and embers by a fire',
    exemple: ['', 'calculGPU=0'],
    montrer: () => {
      const world = bareWorld()
      const mat = new MeshLambertMaterial({ color: '#b9b08a', side: DoubleSide, vertexColors: true })
      const strips = [-2.4, -2.1, -1.8, -1.5, -1.2].map(x => new Vector3(x, 2, 0))
      // The strips hang 0.3 m apart and are 0.28 m wide, which leaves gaps of 2 cm. From 2 m up
      // and 1.8 m long, they end 0.2 m above the ground.
      hangFlaps(
        world,
        strips.map(top => ({ top, yaw: 0, w: 0.28, h: 1.8, n: 4, mat, kind: 'plastique' })),
      )
      const fire = emberFire(world, new Vector3(1, 0, 2), 60)
      const embers = emberSimulation(world)
      embers.ajouter(fire)
      // Steps the embers on the processor just while the simulation reports itself inactive.
      // Without the test they would be moved twice in each step.
      world.anims.push((_, step) => embers.actif() || stepEmbers(fire, step, Math.random))
      // The rags get the same base vector as the embers, so both belong to one fire.
      clothSimulation(world).ajouter(ragGroup(world, [0, 0.3, 0.6, 0.9, 1.2], fire.base))
      let time = 0
      // Somebody walks along z at 1.5 m/s in line with the middle strip. The place follows from
      // `time`: z = -1.5 at the start and 0, the plane of the curtain, after one second. `time` is
      // raised before the world's animations run, so they see the new place.
      world.pushers!.push(() => [{ x: -1.8, z: 1.5 * time - 1.5, vz: 1.5 }])
      // Time runs forwards only, as the cloth's state depends on every step before, so the
      // instants below must ascend. At 0.8 s the walker is 0.3 m short of the curtain, at 1.2 s
      // about as far past it.
      const temps = (until: number) => {
        while (time < until) advance(world, (time += STEP), STEP)
      }
      return { objet: world.group, temps, instants: [0, 0.8, 1.2, 1.6, 2.4, 4] }
    },
  },
  flammes: {
    texte: 'candles behind smoked glass, and a ball of chrome',
    exemple: 'lumiere=jeu&vue=grand',
    montrer: () => {
      const objet = new Group()
      // `add` answers the group, which is truthy, so the position is set after it.
      const put = (mesh: Mesh | PointLight, x: number, y: number, z: number) =>
        objet.add(mesh) && mesh.position.set(x, y, z)
      // Each candle is 0.12 high and centred at 0.06, so it stands on y = 0, and its flame sits
      // just above the top. The last argument of the flame's geometry differs from candle to
      // candle: 0, 1/3 and 2/3.
      for (const [i, x] of [-0.12, 0, 0.12].entries()) {
        put(
          new Mesh(new BoxGeometry(0.02, 0.12, 0.02), new MeshLambertMaterial({ color: '#d8cfae' })),
          x,
          0.06,
          0,
        )
        put(new Mesh(candleFlameGeometry(0, 0, 0, 0.05, i / 3), candleFlameMaterial()), x, 0.125, 0)
      }
      // The pane spans x from 0.06 to 0.18 and stands in front of the last candle alone. The other
      // two stay clear for comparison.
      put(
        new Mesh(shadeFlap(new BoxGeometry(0.12, 0.22, 0.004), '#fff'), smokedGlassMaterial()),
        0.12,
        0.11,
        0.05,
      )
      const chrome = useSkyReflection(new MeshStandardMaterial({ metalness: 1, roughness: 0.1 }))
      put(new Mesh(new SphereGeometry(0.06), chrome), -0.25, 0.06, 0)
      put(new PointLight('#ffb060', 0.03), 0, 0.2, 0.03)
      return { objet, seul: true }
    },
  },
} satisfies Planche
