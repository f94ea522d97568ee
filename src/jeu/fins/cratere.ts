// After the worst ending: the empty camp, and the meteorite that beats once more.
import type { Material, Mesh, MeshStandardMaterial } from 'three'
import type { FaceRange, MapWorld } from '../../world/types'
import { translate } from '../etat/langue'
import { montrer } from '../recit/gens'
import { emprunter } from '../rencontres/decor'
import type { Cinematic, Jeu } from '../types'
import { auSol } from './plateau'
import { ENDINGS } from './textes'

const METEORITE_ABSENTE = { id: null, x: 37.77, y: 36.3, scale: 3 }
/** Shares of its own glow: at rest, and what the beat adds. Seconds of the beat, and of its swell. */
const BATTEMENT = { repos: 0.1, eclat: 2.4, duree: 1.2, houle: 1.1, lumiere: 40 }

export async function craterScene(cine: Cinematic): Promise<void> {
  const { jeu } = cine
  const {
    id,
    x,
    y,
    scale: s = 1,
  } = jeu.map.items.find(o => o.type === 'prop' && o.kind === 'météorite') ?? METEORITE_ABSENTE
  const ici = (a: number, b: number, h: number) => auSol(jeu, x + a * s, y + b * s, h)
  const centre = ici(0, 0, 0.3 * s)
  const luire = prendreLaLueur(jeu.W, id)
  const light = emprunter(
    jeu.W,
    centre.clone().add({ x: 2 * s, y: 2.2 * s, z: 2 * s }),
    '#ff2a12',
    12 * s,
    1.2,
  )
  const battre = (r: number) => {
    light.intensity = BATTEMENT.lumiere * r
    luire(BATTEMENT.repos + BATTEMENT.eclat * r)
  }
  battre(0)
  vider(jeu, cine)
  cine.shot(ici(5.6, 4.8, 3), centre, { to: ici(4.3, 3.7, 2.4), dur: 18 })

  await cine.wait(1)
  await cine.fade(0, 2.5)
  for (const page of ENDINGS.C.cratere ?? []) await cine.say(translate(page))
  await cine.wait(1.5)
  const now = jeu.sound.now()
  if (now !== null) jeu.sound.thump(now, 48, 30, 1, 1.6)
  await cine.chaque(t => {
    battre(Math.sin(Math.min(1, t / BATTEMENT.houle) * Math.PI) ** 2)
    return t < BATTEMENT.duree
  })
  battre(0)
  await cine.wait(2.2)
  await cine.say(translate('Wormwood bat encore une fois. Une seule.'))
}

/** The map's people may still be arriving from the workshop. */
function vider(jeu: Jeu, cine: Cinematic): void {
  const { dada, state } = jeu.P
  jeu.spawners = []
  dada.root.visible = false
  cine.chaque(() => {
    for (const p of state.people?.list ?? []) if (!p.gone) montrer(p, false)
    return !cine.dead
  })
}

/** From now on the meteorite glows at the level that it is given, whatever its own animation writes. */
function prendreLaLueur(W: MapWorld, id: string | null): (niveau: number) => void {
  const matieres = new Set<Material>()
  W.group.traverse(object => {
    const { itemId, ids, ranges } = object.userData as {
      itemId?: string
      ids?: string[]
      ranges?: FaceRange[]
    }
    if (!id || !(itemId === id || ids?.includes(id) || ranges?.some(range => range[2] === id))) return
    object.traverse(part => {
      for (const material of [(part as Mesh).material ?? []].flat()) matieres.add(material)
    })
  })
  for (const material of matieres as Set<Partial<MeshStandardMaterial>>) {
    if (!material.emissive?.getHex()) continue
    const base = Math.max(1, material.emissiveIntensity ?? 1)
    Object.defineProperty(material, 'emissiveIntensity', {
      get: () => base * (W.lueurMeteorite ?? 1),
      set: () => {},
    })
  }
  return niveau => {
    W.lueurMeteorite = niveau
  }
}
