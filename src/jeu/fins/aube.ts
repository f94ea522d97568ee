// Dawn on the road, under the manor's smoke: the ambulance and those who were saved, or Dada alone.
import { type Object3D, Vector3 } from 'three'
import { type Bones, rotateBoneByEuler as turn } from '../../creatures/bones'
import { bearing } from '../../creatures/monsters/senses'
import type { People } from '../../creatures/people'
import type { MapItem } from '../../world/types'
import { translate } from '../etat/langue'
import { autour, emprunter } from '../rencontres/decor'
import type { Cinematic, EndingId, Jeu, MapNpc } from '../types'
import { auSol, escortes, halo, lieu, type Plateau, placer, tournerDada } from './plateau'
import { addBlanket, buildAmbulance, buildStretcher, type Lampe } from './secours'
import { joEstSauvee, kevinEstSauve, pagesDeLAube } from './textes'
import { volute } from './volutes'

const ENDING_SHEETS = { reyes: 'KZV-48P6NM', jo: 'KZV-GJVWC1', kevin: 'KZV-EPLBNV' }
const BOUFFEES = 18
/**
 * Duration of the camera's move in either version of the scene.
 */
const TRAVELLING = 26
/** The sun rises behind them: without this light on the camera's side they would be shadows. */
const APPOINT = { couleur: '#ffd9b0', force: 7, portee: 12, decay: 1.2 }

/**
 * Sets everything up before the fade, then speaks the pages one after the other. The camera's move
 * is not awaited, so it goes on under the text.
 */
export async function endingScene(
  cine: Cinematic,
  plateau: Plateau,
  id: EndingId,
  sauves: string[],
): Promise<void> {
  const { jeu } = cine
  const ici = (a: number, b: number, h: number) => lieu(plateau, a, b, h)
  // Read by the callback given to `cine.chaque`, which answers with it: true while the text is
  // being said, false after the last line.
  let gyrophares = true
  colonneDeFumee(plateau)
  tournerDada(jeu, plateau.yaw + Math.PI)
  // In ending C nobody is placed and no ambulance is parked: the camera has Dada and the smoke
  // alone.
  if (id === 'C') cine.shot(ici(5.5, 1.4, 1.4), ici(-3, 0, 3.2), { to: ici(3.6, 0.9, 1.5), dur: TRAVELLING })
  else {
    // Awaited, so that the fade below doesn't begin before the people are in their places.
    await peupler(jeu, plateau, sauves)
    const { couleur, force, portee, decay } = APPOINT
    emprunter(jeu.W, ici(3.2, -1.5, 2.8), couleur, portee, decay).intensity = force
    const clignoter = garerLesSecours(jeu, plateau)
    cine.chaque(t => {
      clignoter(t)
      return gyrophares
    })
    cine.shot(ici(1.2, -7.2, 2.3), ici(3.6, 1.6, 1.1), { to: ici(2, -5.8, 2.3), dur: TRAVELLING })
  }
  await cine.fade(0, 2.5)
  for (const page of pagesDeLAube(id, sauves)) await cine.say(translate(page))
  await cine.wait(1.2)
  if (id !== 'C')
    await cine.say(translate("Au cratère de Cut 9, dans l'enceinte de verre, Wormwood s'est éteint."))
  gyrophares = false
}

/**
 * Each puff stands 4.5 higher than the last, 0.9 further along x and 2.2 larger, so the column
 * leans and widens as it rises: from height 10 and size 20 to height 86.5 and size 57.4 for the
 * eighteenth.
 */
function colonneDeFumee(plateau: Plateau): void {
  for (let i = 0; i < BOUFFEES; i++) {
    const at = new Vector3(autour(8) + 0.9 * i, 10 + 4.5 * i, autour(6)).add(plateau.manoir)
    halo(plateau, at, 20 + 2.2 * i, { color: '#3a3430', opacity: 0.4, ...volute('fumee') })
  }
}

/** Answers what flashes the light bar. */
function garerLesSecours(jeu: Jeu, plateau: Plateau): (t: number) => void {
  // The place gives x and z; the height is asked of the ground there.
  const poser = (objet: Object3D, a: number, b: number, yaw: number) => {
    const { x, z } = lieu(plateau, a, b)
    objet.position.copy(auSol(jeu, x, z))
    objet.rotation.y = yaw
    plateau.fx.add(objet)
  }
  const { group, lampes } = buildAmbulance()
  poser(group, 8.6, 3.2, plateau.yaw + Math.PI)
  // The same spot as `civiere` in `peupler`: whoever moves one must move the other, or Reyes lies
  // beside her stretcher.
  poser(buildStretcher(), 3.6, 0.9, plateau.yaw)
  const eclairer = ({ mesh, couleur }: Lampe) => {
    // A position in the world, right only once the ambulance has been placed; hence after `poser`.
    const at = mesh.getWorldPosition(new Vector3())
    return emprunter(jeu.W, at.setY(at.y + 0.7), couleur, 11, 1.8)
  }
  // Two lamps at most cast light on the surroundings; further ones just glow.
  const lumieres = lampes.slice(0, 2).map(eclairer)
  return t => {
    for (const [i, { verre }] of lampes.entries()) {
      // Lamps of odd index run half a turn behind, so they are lit while the even ones are dark. A
      // full cycle takes 2π / 9, about 0.7 of the unit of `t`.
      const allumee = Math.sin(9 * t + (i % 2) * Math.PI) > 0
      verre.emissiveIntensity = allumee ? 1.4 : 0.12
      if (lumieres[i]) lumieres[i].intensity = allumee ? 1.3 : 0
    }
  }
}

/**
 * Builds the figures side by side and ends when the last is placed. Reyes and the paramedic are
 * there in any case, Jo and Kevin only if they were saved.
 */
async function peupler(jeu: Jeu, plateau: Plateau, sauves: string[]): Promise<void> {
  const gens = await jeu.baptises.people()
  const { at, yaw } = plateau
  const [civiere, auChevet, deJo] = [
    lieu(plateau, 3.6, 0.9),
    lieu(plateau, 3.5, 1.7),
    lieu(plateau, 0.6, -1.4),
  ]
  const reyes = async () => {
    const p = await figurant(gens, {
      id: 'fin-reyes',
      name: 'Special Agent Dana Reyes',
      perso: ENDING_SHEETS.reyes,
    })
    placer(p, lieu(plateau, 3.45, 0.9), yaw + Math.PI, 'allongé')
    // Raises her from the ground to the top of the stretcher.
    p.lift = 0.5
  }
  const secouriste = async () => {
    const p = await figurant(gens, { id: 'fin-medic', name: 'Paramedic', role: 'paramedic', tenue: 'blouse' })
    placer(p, auChevet, bearing(auChevet, civiere))
    p.overlay = soigner
  }
  const surLeMarchepied = (p: MapNpc) => {
    placer(p, lieu(plateau, 5.35, 3.2), yaw, 'assis')
    // Kevin may come straight from the escort, and his mark as escort is taken off here.
    Object.assign(p, { lift: 0.12, escorte: false })
  }
  const jo = async () => {
    const p = await figurant(gens, { id: 'fin-jo', name: 'Deputy Jo Pierce', perso: ENDING_SHEETS.jo })
    // Alone, she sits where the text says.
    if (kevinEstSauve(sauves)) placer(p, deJo, bearing(deJo, at))
    else surLeMarchepied(p)
  }
  const kevin = async () => {
    // If he is already walking with Dada he is taken from there, so that he doesn't appear twice.
    // Trying each name by itself with `kevinEstSauve` is what finds him.
    const p =
      escortes(jeu).find(({ o }) => kevinEstSauve([o.name ?? ''])) ??
      (await figurant(gens, { id: 'fin-kevin', name: 'Kevin Dawson', perso: ENDING_SHEETS.kevin }))
    // The step is his whenever he is saved; that is why Jo stands elsewhere then.
    surLeMarchepied(p)
    addBlanket(p)
  }
  // For someone who was not saved the entry is false, which `Promise.all` lets through.
  await Promise.all([reyes(), secouriste(), joEstSauvee(sauves) && jo(), kevinEstSauve(sauves) && kevin()])
}

/** Bent over the stretcher. The pose `penché` reaches for the ground, and would hide him behind it. */
function soigner(bones: Bones, { animT }: MapNpc): void {
  // Added to one arm and taken from the other, so that the hands work in turn: each upper arm
  // swings between -0.88 and -0.72.
  const geste = 0.08 * Math.sin(1.7 * animT)
  turn(bones.spine, 0.5)
  turn(bones.head, 0.2)
  turn(bones['upperarm.L'], -0.8 + geste)
  turn(bones['upperarm.R'], -0.8 - geste)
  turn(bones['forearm.L'], -0.4)
  turn(bones['forearm.R'], -0.4)
}

async function figurant(
  gens: People,
  qui: Pick<MapItem, 'id' | 'name' | 'perso' | 'role' | 'tenue'>,
): Promise<MapNpc> {
  // `qui` comes last and wins over the defaults, as the paramedic's `blouse` does over `civil`.
  // The zero position is provisional: the callers place the figure afterwards.
  const fiche = { type: 'npc', tenue: 'civil', behavior: 'immobile', rot: 0, x: 0, y: 0, ...qui }
  // What a worker fails to build, the page builds itself.
  await gens.preparer(fiche, { urgent: true }).catch(() => {})
  return gens.add(fiche)
}
