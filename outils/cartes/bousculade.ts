// Dada runs at things all over a map, jumps, and lets a frame take long. For the tests of the maps: he must get away.
import { essaiDada } from '../../src/engine/dev/essai-dada'
import { vault } from '../../src/engine/level/vault'
import { WorldGround } from '../../src/engine/level/world-ground'
import { rngOf } from '../../src/shared/random'
import { pointInPolygon } from '../../src/world/geo'
import type { ColliderOutline, MapWorld } from '../../src/world/types'

const IMAGE = 1 / 60
const LONGUE = 0.1
const CARRURE = 0.35
/** Frames from a jump to the air, and in all. */
const ENVOL = 17
const ASSAUT = 75
/** Metres that he must get away within a second, in one of so many directions. */
const LIBRE = 1
const DIRECTIONS = 16

interface Lieu {
  x: number
  z: number
  etage: string | null
  /** Yaw towards what he runs at. */
  vers: number
}

/** Where he is shut in after running at `essais` random things. */
export async function enfermements(world: MapWorld, essais: number): Promise<string[]> {
  const { state, engine, moves, walking, root } = await essaiDada()
  const hasard = rngOf(`bousculade ${world.map.id}`)
  const { position } = root
  let sol: WorldGround
  const image = (duree: number) => {
    state.time += duree
    walking.move(duree)
    moves.update(duree)
  }
  const courir = (vers: number) => {
    state.vel.set(0, 0, 0)
    state.camYaw = vers
  }
  Object.assign(moves, { ground: (x: number, z: number) => sol.height(x, z) })
  Object.assign(engine, {
    world: {
      collide: (...args: Parameters<WorldGround['collide']>) => sol.collide(...args),
      vault: (...args: [typeof position, typeof state.vel, typeof moves]) => vault(world.jumps, ...args),
    },
  })
  state.keys.add('w').add('shift')

  const sort = () => {
    const { x, y, z } = position
    for (let k = 0; k < DIRECTIONS; k++) {
      position.set(x, y, z)
      moves.cancel()
      courir((k * 2 * Math.PI) / DIRECTIONS)
      for (let i = 0; i < 1 / IMAGE; i++) {
        image(IMAGE)
        if (Math.hypot(position.x - x, position.z - z) > LIBRE) return true
      }
    }
    return false
  }

  const enferme: string[] = []
  for (const { x, z, etage, vers } of lieux(world, essais, hasard)) {
    sol = new WorldGround(world, etage)
    sol.followed = () => position
    position.set(x, world.floors.find(({ id }) => id === etage)?.elevation ?? 0, z)
    moves.cancel()
    courir(vers + 0.2 * (hasard() - 0.5))
    const saut = Math.floor(30 * hasard())
    const longue = saut + ENVOL + Math.floor(25 * hasard())
    for (let i = 0; i < ASSAUT; i++) {
      if (i === saut) moves.jump()
      image(i === longue ? LONGUE : IMAGE)
    }
    if (!sort()) enferme.push(`${etage ?? ''} ${position.x.toFixed(1)}, ${position.z.toFixed(1)}`)
  }
  return enferme
}

/** Random places beside things, from which one can walk on. */
function lieux(world: MapWorld, combien: number, hasard: () => number): Lieu[] {
  const { obstacles, floors, polys } = world
  const dansUnePiece = (x: number, z: number, etage: string) =>
    polys.some(({ o, pts, floor }) => o.type === 'room' && floor === etage && pointInPolygon(pts, x, z))
  const choses = [...new Set([...obstacles.grid.values()].flat())].filter(
    (obstacle): obstacle is ColliderOutline => 'pts' in obstacle,
  )
  const trouves: Lieu[] = []
  for (let essai = 0; trouves.length < combien && essai < 100 * combien; essai++) {
    const { pts, half, floor } = choses[Math.floor(hasard() * choses.length)]
    const [cx, cz] = pts[Math.floor(hasard() * pts.length)]
    const vers = hasard() * 2 * Math.PI
    const recul = half + CARRURE + 0.01
    const ici = { x: cx - Math.sin(vers) * recul, z: cz - Math.cos(vers) * recul }
    const { x, z } = ici
    if (floors.length && !dansUnePiece(x, z, floor)) continue
    if (!obstacles.fits(x, z, CARRURE, floor) || !obstacles.free(ici, CARRURE, floor)) continue
    if (ici.x === x && ici.z === z) trouves.push({ x, z, etage: floors.length ? floor : null, vers })
  }
  return trouves
}
