// The manor goes up: a flash, a fireball, a column of smoke and flying masonry, and the house sinks into its cellar.
import {
  AdditiveBlending,
  type BufferAttribute,
  Color,
  type InstancedMesh,
  type Light,
  type Mesh,
  type Object3D,
  SRGBColorSpace,
  Vector3,
} from 'three'
import { saturate } from '../../shared/maths'
import { between } from '../../shared/random'
import type { FaceRange } from '../../world/types'
import { bloc } from '../interface/elements'
import { autour, matiere, PESANTEUR, pave } from '../rencontres/decor'
import type { Cinematic, Jeu } from '../types'
import { halo, type Plateau } from './plateau'
import { volute } from './volutes'

const NOMBRES = { flammes: 40, fumees: 110, braises: 14, blocs: 30 }
/** Metres, for a map without a manor. */
const EMPRISE = { w: 40, d: 30 }
/** Metres that it sinks; seconds at which that starts, that it takes, and until which it shakes. */
const CHUTE = { fond: 14, debut: 0.6, duree: 3.2, tremble: 4 }
/**
 * Seconds after which the effects stop being updated if nobody has put the fire out before.
 */
const DUREE = 40
const FEU = new Color('#ffa050')
/**
 * Only these lights are tinted by the fire; lamps and other local lights keep their own level.
 */
const LUMIERES_DU_CIEL: ReadonlySet<string> = new Set(['AmbientLight', 'HemisphereLight', 'DirectionalLight'])

/** One thing of the explosion, `e` seconds into it. */
type Effet = (e: number, step: number) => void

/** Answers what ends it and gives the sky its light back. */
export function manorExplosion(cine: Cinematic, plateau: Plateau): () => void {
  const { jeu } = cine
  const eclairer = lumiereDuFeu(jeu.P.vp.scene)
  // Calls the maker anew for each copy, so every one draws its own random place, size and delay.
  const fois = (n: number, effet: (plateau: Plateau, jeu: Jeu) => Effet) =>
    Array.from({ length: n }, () => effet(plateau, jeu))
  const effets = [
    ...fois(NOMBRES.fumees, fumee),
    ...fois(NOMBRES.flammes, flamme),
    ...fois(NOMBRES.braises, braise),
    ...fois(NOMBRES.blocs, moellon),
    noyau(plateau),
    effondrement(jeu, plateau),
  ]
  let arret = false
  cine.shake = 0.35
  eblouir(cine)
  tonner(cine)
  // Not awaited: the explosion plays on beside the script, which goes on with its subtitles and
  // fades.
  cine.chaque((e, step) => {
    if (arret) return false
    // Two parts add up: a flash that falls from 9 to nothing in 2.2 s, and a flickering glow that
    // holds until 6 s and is gone at 14 s. At e = 0 that is 9 + 2.2 × 0.8, about 10.8.
    eclairer(
      9 * Math.max(0, 1 - e / 2.2) ** 2 + 2.2 * saturate((14 - e) / 8) * (0.8 + 0.2 * Math.sin(13 * e)),
    )
    for (const effet of effets) effet(e, step)
    return e < DUREE
  })
  // The flag makes the loop quit before it touches the lights again, so the level 0 set here
  // lasts. Clearing `fx` takes away whatever the stage holds there, not just the explosion's
  // sprites and blocks.
  return () => {
    arret = true
    eclairer(0)
    plateau.fx.clear()
  }
}

async function eblouir(cine: Cinematic): Promise<void> {
  const eclair = document.body.appendChild(bloc('cine-eclair'))
  // Reading the size fixes the opacity from which it fades.
  void eclair.offsetWidth
  eclair.style.opacity = '0'
  await cine.wait(2.8)
  eclair.remove()
}

/** The sound takes its time from the manor. */
async function tonner(cine: Cinematic): Promise<void> {
  const { sound } = cine.jeu
  await cine.wait(0.38)
  // The time is asked for after the wait, since the sounds are scheduled from it; null means that
  // there is no sound to play.
  const t = sound.now()
  if (t === null) return
  sound.blast()
  sound.burst(t, 'lowpass', 140, 1.4, 1.1, 0.35)
  sound.thump(t, 70, 22, 1.2, 1.6)
  // Two echoes, both counted from the first blast and not one after the other.
  for (const apres of [0.14, 0.52]) cine.wait(apres).then(() => sound.blast())
}

/** Answers what sets how much the fire lights the whole scene; 0 is as it was. */
function lumiereDuFeu(scene: Object3D): (niveau: number) => void {
  const lumieres: { light: Light; intensity: number; color: Color }[] = []
  scene.traverse(object => {
    const light = object as Light
    if (LUMIERES_DU_CIEL.has(light.type))
      lumieres.push({ light, intensity: light.intensity, color: light.color.clone() })
  })
  return niveau => {
    // Each level is worked out from the recorded values, so repeated calls don't add up and 0
    // restores them exactly. Level 1 gives 1.9 times the intensity and a quarter of the fire's
    // colour; from 3.4 on the colour stays at 85 %, so some of the light's own remains.
    for (const { light, intensity, color } of lumieres) {
      light.intensity = intensity * (1 + 0.9 * niveau)
      light.color.lerpColors(color, FEU, Math.min(0.85, 0.25 * niveau))
    }
  }
}

// ----------------------------------------------------------------------------------------- fire and smoke

/** Somewhere within these shares of the manor's width and depth, between two heights. */
function dansLeManoir(
  { manoir, item }: Plateau,
  large: number,
  profond: number,
  bas: number,
  haut: number,
): Vector3 {
  // A share of 0 puts the thing on the manor's axis, as the core does; heights count from the
  // ground at the manor.
  const [w, d] = [item?.w ?? EMPRISE.w, item?.d ?? EMPRISE.d]
  return new Vector3(autour(large * w), between(bas, haut), autour(profond * d)).add(manoir)
}

const teinte = (h: number, s: number, l: number) => new Color().setHSL(h, s, l, SRGBColorSpace)
/**
 * Opacity starts at 0, so nothing shows before the effect's first step sets it.
 */
const ardent = (color: Color | string) => ({ color, blending: AdditiveBlending, opacity: 0 })
const enFeu = (color: Color) => ({ ...ardent(color), ...volute('feu') })

/**
 * The white core is out after 0.9 s, while it widens by 60 m a second.
 */
function noyau(plateau: Plateau): Effet {
  const { scale, material } = halo(plateau, dansLeManoir(plateau, 0, 0, 16, 16), 90, ardent('#fff0c8'))
  return e => {
    material.opacity = Math.max(0, 1 - e / 0.9) ** 2
    scale.setScalar(90 + 60 * e)
  }
}

function flamme(plateau: Plateau): Effet {
  const [vitesse, taille, retard] = [between(6, 22), between(14, 32), between(0, 0.8)]
  const couleur = teinte(between(0.05, 0.12), 1, between(0.5, 0.6))
  const sprite = halo(plateau, dansLeManoir(plateau, 0.4, 0.4, 4, 18), taille, enFeu(couleur))
  return (e, step) => {
    // Age since this flame's own start, held at 0 until then; opacity is 0 at that age, which
    // keeps the sprite hidden.
    const r = Math.max(0, e - retard)
    if (r) sprite.position.y += vitesse * step * Math.max(0.15, 1 - r / 4)
    sprite.scale.setScalar(taille * (1 + 0.6 * r))
    // Full after 0.2 s and out at 4.5 s: at r = 2 it is 0.5 × (1 − 2 / 4.5), about 0.28.
    sprite.material.opacity = 0.5 * Math.min(1, 5 * r) * Math.max(0, 1 - r / 4.5)
    sprite.visible = sprite.material.opacity > 0
  }
}

function fumee(plateau: Plateau): Effet {
  const [vitesse, taille, retard, derive] = [between(9, 23), between(9, 19), between(0.3, 6.3), autour(3.5)]
  const color = teinte(0.07, 0.14, between(0.05, 0.13))
  const sprite = halo(plateau, dansLeManoir(plateau, 0.2, 0.2, 5, 13), taille, {
    color,
    opacity: 0,
    ...volute('fumee'),
  })
  return (e, step) => {
    const r = e - retard
    sprite.visible = r >= 0
    if (r < 0) return
    // What is left of the upward push, from 1 down to 0.2 at 9.6 s. As it drops, the sideways
    // drift and the spread grow, which bends the column over.
    const q = Math.max(0.2, 1 - r / 12)
    sprite.position.y += vitesse * step * q
    sprite.position.x += derive * step * (1 - q) * 1.6
    sprite.scale.setScalar(taille * (1 + 0.15 * r + 0.9 * (1 - q)))
    // Thins out until 22 s and then stays near 0.38: smoke doesn't vanish by itself, but goes when
    // `fx` is cleared.
    sprite.material.opacity = Math.min(0.85, 2 * r) * Math.max(0.45, 1 - r / 40)
  }
}

function braise(plateau: Plateau): Effet {
  const [taille, phase] = [between(10, 20), between(0, 6)]
  const couleur = teinte(between(0.05, 0.1), 1, 0.5)
  const { scale, material } = halo(plateau, dansLeManoir(plateau, 0.35, 0.25, 3, 10), taille, ardent(couleur))
  return e => {
    // After half a second of fading in, the two sines keep it between 0.1 and 0.8; the random
    // phase stops the embers from pulsing together.
    material.opacity =
      Math.min(1, 2 * e) * (0.45 + 0.25 * Math.sin(7 * e + phase) + 0.1 * Math.sin(17 * e + 2 * phase))
    scale.setScalar(taille * (1 + 0.08 * Math.sin(5 * e + phase)))
  }
}

// ---------------------------------------------------------------------------------------------- the house

let pierre: Mesh['material'] | undefined

function moellon(plateau: Plateau, { P }: Jeu): Effet {
  // Made with the first block and shared by all later ones, also those of another explosion.
  pierre ??= matiere('#4a4038', 0.9)
  const mesh = pave([between(1, 3), between(0.6, 1.6), between(1, 3)], pierre)
  const { position, rotation } = mesh
  const [v, spin] = [new Vector3(autour(15), between(18, 48), autour(15)), autour(3)]
  let repos = false
  position.copy(dansLeManoir(plateau, 0.3, 0.3, 8, 16))
  plateau.fx.add(mesh)
  return (_e, step) => {
    if (repos) return
    v.y -= PESANTEUR * step
    position.addScaledVector(v, step)
    rotation.x += spin * step
    rotation.z += 0.7 * spin * step
    // The ground is looked up under the block's current place, as it flies sideways. Once it falls
    // below that height it is set on it and `repos` skips every later step.
    const sol = P.world.ground(position.x, position.z) + 0.2
    repos = position.y < sol
    if (repos) position.y = sol
  }
}

/** The manor is some objects of its own, and mostly stretches of triangles in the meshes that all buildings share. */
function effondrement({ W }: Jeu, { item }: Plateau): Effet {
  const objets: Object3D[] = []
  const pans: { sommets: BufferAttribute; de: number; a: number }[] = []
  W.group.traverse(object => {
    if (!item || (object as InstancedMesh).isInstancedMesh) return
    // Takes just the topmost object of the manor: a child with the same id already moves with its
    // parent and would sink twice.
    if (object.userData.itemId === item.id && object.parent?.userData.itemId !== item.id) objets.push(object)
    // Ranges count triangles, and three vertices in a row make one: faces 10 to 14, the end
    // excluded, are vertices 30 to 41.
    for (const [de, a, id] of (object.userData.ranges ?? []) as FaceRange[])
      if (id === item.id)
        pans.push({
          sommets: (object as Mesh).geometry.attributes.position as BufferAttribute,
          de: 3 * de,
          a: 3 * a,
        })
  })
  // The offset already applied. Each frame moves things by the difference, since the vertices keep
  // no copy of their first height.
  let avant = 0
  return e => {
    const secousse = e < CHUTE.tremble ? autour(0.125) : 0
    // At e = 2.2 half the fall's time has passed, and squared that is a quarter of 14 m, so 3.5 m
    // plus the tremor. The full depth is reached at 3.8 s.
    const bas = CHUTE.fond * saturate((e - CHUTE.debut) / CHUTE.duree) ** 2 + secousse
    // Once the tremor is over the offset stays at 14, and this spares rewriting the vertices each
    // frame.
    if (bas === avant) return
    for (const { position } of objets) position.y -= bas - avant
    for (const { sommets, de, a } of pans) {
      for (let i = de; i < a; i++) sommets.setY(i, sommets.getY(i) - (bas - avant))
      sommets.needsUpdate = true
    }
    avant = bas
  }
}
