// Built maps and textures on the looking page: a map from a walker's eye or from above, all its lights side by
// side, or its things one by one.

import {
  Color,
  DirectionalLight,
  Fog,
  HemisphereLight,
  PerspectiveCamera,
  Raycaster,
  Scene,
  Vector3,
  type WebGLRenderer,
} from 'three'
import { canvas2d } from '../../shared/canvas'
import { DEGREES } from '../../shared/maths'
import type { Planche, Sujet } from '../../shared/planche-types'
import { buildExterior } from '../build'
import { centroid } from '../geo'
import { buildInterior, setFloorView } from '../interior'
import { ITEM_TYPES } from '../map-model'
import { pickItemId } from '../models/batch'
import { loadCatalog, setRenderMode } from '../models/catalog'
import { retroSnapUniform } from '../render/snap'
import { lightPreset } from '../scene/light-presets'
import { isShown } from '../scene/world'
import type { InteriorFloor, MapDocument, MapItem, MapWorld } from '../types'
import batiments from './planche-batiments'
import formes from './planche-figures'
import textures from './planche-textures'

const LUMIERES = ['jour', 'matin', 'aube', 'nuit', 'nuit très noire', 'nuit très très noire']
const OEIL = 1.65
const IMAGE = { largeur: 480, hauteur: 270 }

async function lireCarte(question: URLSearchParams): Promise<MapDocument> {
  setRenderMode(question.get('rendu') ?? 'esquisse')
  await loadCatalog()
  const reponse = await fetch(`worlds/${question.get('carte') ?? 'ext-essai'}.json`)
  return { ...(await reponse.json()), ...(question.has('lumiere') && { lumiere: question.get('lumiere')! }) }
}

/** A built map in the light that the game gives it, and somebody who walks in it. */
class Visite {
  readonly scene = new Scene()
  readonly camera = new PerspectiveCamera(62, IMAGE.largeur / IMAGE.hauteur, 0.05, 1200)
  readonly world: MapWorld
  private readonly ciel = new HemisphereLight()
  private readonly cle = new DirectionalLight()
  private temps = 0

  constructor(readonly map: MapDocument) {
    this.world = map.kind === 'interieur' ? buildInterior(map, { pieces: true }) : buildExterior(map)
    this.world.camPos = this.camera.position
    const { cle } = this
    cle.castShadow = true
    cle.shadow.mapSize.set(2048, 2048)
    cle.shadow.normalBias = 0.05
    Object.assign(cle.shadow.camera, { left: -40, right: 40, top: 40, bottom: -40, near: 1, far: 200 })
    this.scene.add(this.world.group, this.ciel, cle, cle.target)
    this.eclairer(map.lumiere)
    this.avancer(0.3)
  }

  get dedans(): boolean {
    return this.world.floors.length > 0
  }

  eclairer(lumiere?: string, brouillard = true): void {
    const { sky, hemi, sun, fogK, inside } = lightPreset({ lumiere })
    const fond = new Color(this.dedans ? '#08080b' : sky)
    this.scene.background = fond
    this.scene.fog = this.dedans ? new Fog(fond, 4, 26) : new Fog(fond, 10 * fogK, 75 * fogK)
    if (!brouillard) this.scene.fog = new Fog(fond, 500, 1000)
    this.ciel.color.set(this.dedans ? '#8a8ea4' : hemi[0])
    this.ciel.groundColor.set(hemi[1])
    this.ciel.intensity = this.dedans ? 0.7 * inside : 0.76 * hemi[2]
    this.cle.color.set(sun[0])
    this.cle.intensity = this.dedans ? 0.12 * inside : 1.47 * sun[1]
    this.cle.userData.vers = new Vector3(...sun[2]).normalize()
  }

  avancer(temps: number): void {
    for (const anim of this.world.anims) anim(temps, Math.max(0, temps - this.temps))
    this.temps = temps
  }

  etage(id?: string | null): InteriorFloor | undefined {
    const { floors } = this.world
    return (
      floors.find(floor => floor.id === id) ?? floors.find(({ elevation }) => elevation >= 0) ?? floors[0]
    )
  }

  sol(x: number, z: number, etage?: string | null): number {
    return this.dedans ? this.etage(etage)!.elevation : this.world.walkAt(x, z)
  }

  /** Degrees: 0 looks north, 90 east. */
  marcher(x: number, z: number, degres: number, etage?: string | null): void {
    const y = this.sol(x, z, etage) + OEIL
    const vers = degres * DEGREES
    this.viser([x, y, z], [x + Math.sin(vers), y - 0.08, z - Math.cos(vers)])
  }

  survoler(): void {
    const [w, d] = this.map.size
    const haut = Math.max(w, d) * (this.dedans ? 0.9 : 0.62)
    this.viser([w / 2, haut, d / 2 + Math.max(w, d) * 0.62], [w / 2, 0, d / 2])
  }

  viser(de: [number, number, number], vers: [number, number, number]): void {
    this.camera.position.set(...de)
    this.camera.lookAt(...vers)
    this.cle.target.position.set(...vers)
    this.cle.position.copy(this.cle.target.position).addScaledVector(this.cle.userData.vers, 90)
  }

  /** In the game's pixels; without `retro`, time stands still and corners don't snap. */
  prendre(renderer: WebGLRenderer, retro = true): HTMLCanvasElement {
    const { largeur, hauteur } = IMAGE
    renderer.setSize(largeur, hauteur, false)
    retroSnapUniform.value.set(retro ? largeur / 2 : 0, retro ? hauteur / 2 : 0)
    if (retro) this.avancer(this.temps + 0.3)
    renderer.render(this.scene, this.camera)
    // four lamps with shadows on six sides each: in a house nothing moves, so once is enough
    renderer.shadowMap.autoUpdate = !this.dedans
    return renderer.domElement
  }
}

/** Where the map puts the player; `lieu=x,z,degrees` in the question wins. */
function seTenir(visite: Visite, question: URLSearchParams): void {
  const lieu = question.get('lieu')?.split(',').map(Number)
  const depart = visite.map.items.findLast(({ type }) => type === 'spawn')
  const [w, d] = visite.map.size
  const [x, z, degres = 0] = lieu ?? [depart?.x ?? w / 2, depart?.y ?? d / 2, depart?.rot ?? 0]
  visite.marcher(x, z, degres, question.get('etage') ?? depart?.floor)
}

/** Pictures in rows, each with its name. */
function feuille(
  colonnes: number,
  images: number,
): { poser(image: CanvasImageSource, texte: string): void; canvas: HTMLCanvasElement } {
  const { largeur, hauteur } = IMAGE
  const { canvas, ctx } = canvas2d(colonnes * largeur, Math.ceil(images / colonnes) * hauteur)
  ctx.font = '14px monospace'
  let n = 0
  return {
    canvas: canvas as HTMLCanvasElement,
    poser(image, texte) {
      const x = (n % colonnes) * largeur
      const y = Math.floor(n++ / colonnes) * hauteur
      ctx.drawImage(image, x, y)
      ctx.getImageData(x, y, 1, 1) // waits for the picture
      ctx.fillStyle = '#000a'
      ctx.fillRect(x, y, ctx.measureText(texte).width + 8, 18)
      ctx.fillStyle = '#fff'
      ctx.fillText(texte, x + 4, y + 13)
    },
  }
}

/** From a few steps away, on the side from which one sees it best. */
function regarder(visite: Visite, item: MapItem): void {
  const [x, z] = item.pts?.length ? centroid(item.pts) : [item.x, item.y]
  const taille = Math.max(item.w ?? 0, item.d ?? 0, item.type === 'tree' ? 5 : 1.2)
  const loin = 1.5 + taille * 1.3
  const vers = new Vector3(x, visite.sol(x, z, item.floor) + Math.min(1.8, 0.3 + taille / 3), z)
  const rayon = new Raycaster()
  rayon.camera = visite.camera
  visite.world.group.updateMatrixWorld(true)
  let meilleur = 0
  for (let cap = 0.4; cap < 2 * Math.PI; cap += Math.PI / 4) {
    const px = x + loin * Math.sin(cap)
    const pz = z + loin * Math.cos(cap)
    const oeil = new Vector3(px, visite.sol(px, pz, item.floor) + OEIL, pz)
    // what stands between counts; the thing itself doesn't
    rayon.set(vers, oeil.sub(vers).normalize())
    rayon.far = loin
    const obstacle = rayon
      .intersectObjects(visite.world.pick, true)
      .find(touche => pickItemId(touche) !== item.id && isShown(touche.object))
    const libre = Math.min(loin, (obstacle?.distance ?? loin) - 0.15)
    if (libre <= meilleur + 0.01) continue
    meilleur = libre
    const de = rayon.ray.at(libre, new Vector3())
    visite.viser([de.x, de.y, de.z], [vers.x, vers.y, vers.z])
  }
}

/**
 * In pink, what jumps when the eye moves by half a millimetre: surfaces that lie in one another and shimmer.
 * Edges and coarse textures do so too, as single pixels.
 */
function combats(visite: Visite, renderer: WebGLRenderer): HTMLCanvasElement {
  const { largeur, hauteur } = IMAGE
  const { canvas, ctx } = canvas2d(largeur, hauteur)
  const lire = () => {
    ctx.drawImage(visite.prendre(renderer, false), 0, 0)
    return ctx.getImageData(0, 0, largeur, hauteur)
  }
  const avant = lire()
  visite.camera.translateZ(0.0005)
  const apres = lire()
  for (let i = 0; i < avant.data.length; i += 4) {
    const saut = [0, 1, 2].reduce((somme, c) => somme + Math.abs(avant.data[i + c] - apres.data[i + c]), 0)
    if (saut > 24) apres.data.set([255, 0, 255], i)
  }
  ctx.putImageData(apres, 0, 0)
  return canvas
}

export default {
  ...textures,
  ...formes,
  ...batiments,

  carte: {
    texte: 'a map from a walker’s eye, or from above',
    exemple: [
      'carte=ext-essai',
      'carte=ext-essai&dessus=1&lumiere=jour',
      'carte=int-essai&lieu=8,6,90&etage=f1',
    ],
    montrer: async (question): Promise<Sujet> => {
      const visite = new Visite(await lireCarte(question))
      if (question.has('dessus')) {
        visite.eclairer(visite.map.lumiere, false)
        visite.survoler()
        setFloorView(visite.world, question.get('etage'), true)
      } else seTenir(visite, question)
      const { scene, camera, world } = visite
      return {
        scene,
        camera,
        temps: t => visite.avancer(t),
        note: `${world.lights.length} lights · ${world.lodTiles?.length ?? 0} tiles · ${world.obstacles.count} colliders`,
      }
    },
  },

  lumieres: {
    texte: 'a map in each light, from a walker’s eye and from above',
    exemple: ['carte=ext-essai', 'carte=ext-v3ts4y', 'carte=int-essai'],
    montrer: async (question, renderer): Promise<Sujet> => {
      const visite = new Visite(await lireCarte(question))
      const { canvas, poser } = feuille(2, LUMIERES.length * 2)
      for (const lumiere of LUMIERES) {
        visite.eclairer(lumiere)
        seTenir(visite, question)
        poser(visite.prendre(renderer), lumiere)
        visite.eclairer(lumiere, false)
        visite.survoler()
        poser(visite.prendre(renderer), `${lumiere}, from above`)
      }
      return { image: canvas }
    },
  },

  promenade: {
    texte: 'a map from several places: x,z,degrees, one after the other',
    exemple: [
      'carte=ext-essai&lumiere=jour&lieux=20,48,60;36,50,330;60,50,20;80,66,180',
      'carte=int-essai&lieux=8,10,300;12,3,250&combats=1',
    ],
    montrer: async (question, renderer): Promise<Sujet> => {
      const visite = new Visite(await lireCarte(question))
      const lieux = (question.get('lieux') ?? '').split(';')
      const { canvas, poser } = feuille(3, lieux.length)
      for (const lieu of lieux) {
        const [x, z, degres] = lieu.split(',').map(Number)
        visite.marcher(x, z, degres, question.get('etage'))
        if (!question.has('combats')) poser(visite.prendre(renderer), lieu)
        else poser(combats(visite, renderer), lieu)
      }
      return { image: canvas }
    },
  },

  elements: {
    texte: 'the things of a map one by one, by type',
    exemple: [
      'carte=ext-essai&type=prop',
      'carte=ext-essai&type=building,fence',
      'carte=int-essai&type=furniture',
    ],
    montrer: async (question, renderer): Promise<Sujet> => {
      const visite = new Visite(await lireCarte(question))
      const types = question.get('type')?.split(',') ?? Object.keys(ITEM_TYPES)
      const items = visite.map.items.filter(({ type }) => types.includes(type)).slice(0, 60)
      const { canvas, poser } = feuille(4, items.length)
      visite.eclairer(question.get('lumiere') ?? 'jour')
      for (const item of items) {
        if (visite.dedans) setFloorView(visite.world, visite.etage(item.floor)!.id, true)
        regarder(visite, item)
        poser(visite.prendre(renderer), `${item.type} ${item.kind ?? ''} ${item.id}`)
      }
      return { image: canvas }
    },
  },
} satisfies Planche
