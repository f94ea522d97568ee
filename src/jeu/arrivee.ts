// The start of a session, from the engine's first word to the chapter's card: the map's story is read, everything
// of the visit is set up, Dada is put where he arrives, and the loading screen lifts.

import type { Vector3 } from 'three'
import { SoundKit } from '../sons/son-kit'
import { setGroundProvider } from '../wounds/shoot'
import { estUneAide, estUneNappe } from './aides'
import { brancher } from './boucle'
import { GamepadController } from './commandes/manette'
import { reformulerNotes } from './commandes/notes'
import { surveillerSouris } from './commandes/souris'
import { TouchControls } from './commandes/tactile'
import { poserEchantillons } from './echantillons'
import { chapterByNumber } from './etat/chapitres'
import { translate } from './etat/langue'
import { saveCurrentGame } from './etat/partie'
import { parerAuxIncidents } from './incidents'
import { poserFiltre } from './interface/affichage'
import {
  finishLoading,
  onVisible,
  waitForEngine,
  waitForPeople,
  waitUntilReady,
} from './interface/chargement'
import { bouton, dualLabel } from './interface/libelles'
import { prewarmNextMap } from './prechauffe'
import { SwingDoors } from './recit/battants'
import { seuilDe } from './recit/enclos'
import { Escort } from './recit/escorte'
import { gonePeople, presence } from './recit/gens'
import { chargerGestes } from './recit/gestes'
import { montrerObjets } from './recit/objets'
import { doorName } from './recit/portes'
import { locks } from './recit/verrous'
import { CultistSquad } from './rencontres/baptises'
import { FinalCountdown } from './rencontres/rebours'
import { MonsterRevival } from './rencontres/reconstitution'
import { premiersGroupes } from './rencontres/statut'
import { GameAudio } from './son/son'
import type { Arrival, Jeu, Moteur } from './types'

export async function attach(jeu: Jeu): Promise<void> {
  const P = await waitForEngine()
  lireCarte(jeu, P)
  jeu.win = await chargerGestes()
  preparerLieu(jeu)
  jeu.retouche = await poserFiltre(P)
  installer(jeu)
  if (jeu.p.finale?.etape) return epilogue(jeu)

  const preparation = jeu.preparerChargement()
  const effacer = poserEchantillons(P)
  onVisible(P)
  await waitForPeople(P)
  // Nobody is seen in the first picture whose moment hasn't come, or is past.
  presence(jeu)
  await preparation
  await premiersGroupes(jeu)
  await waitUntilReady(P)
  effacer()
  if (jeu.p.prechauffe) return prewarmNextMap()

  await finishLoading()
  if (jeu.p.annonce) await annoncer(jeu)
  jeu.pret = true
  // Every page load loses the mouse.
  jeu.reprendreSouris()
}

export function lireCarte(jeu: Jeu, P: Moteur): void {
  const { W, map } = P.world
  const de = (type: string) => map.items.filter(item => item.type === type)
  Object.assign(jeu, { P, W, map })
  jeu.carte = jeu.p.carte = map.id
  jeu.levels = W.floors.length > 1
  jeu.taken = new Set(jeu.p.pris[map.id])
  jeu.killed = new Set(jeu.p.morts[map.id])
  jeu.items = de('item')
  jeu.triggers = de('trigger')
  jeu.dangers = de('zone').filter(({ kind, pts = [] }) => kind === 'danger' && pts.length >= 3)
}

export function preparerLieu(jeu: Jeu): void {
  const { P } = jeu
  jeu.hideAids()
  jeu.armsOwned()
  P.setMode('holster')
  jeu.locked = locks(jeu)
  jeu.battants = new SwingDoors(jeu)
  P.world.chemins.prepare()
  gonePeople(jeu)
}

/** Everything that lives as long as the visit. */
export function installer(jeu: Jeu): void {
  const { P, p, ui } = jeu
  const { horde, world, life } = P
  horde.immortal = false
  setGroundProvider(world.ground)
  epargnerAmisEtEnnemis(P)

  jeu.baptises = new CultistSquad(jeu)
  jeu.escorte = new Escort(jeu)
  jeu.rebours = new FinalCountdown(jeu)
  jeu.recon = new MonsterRevival(jeu)
  jeu.sound = new SoundKit()
  jeu.son = new GameAudio(jeu)
  if (TouchControls.voulu()) jeu.tactile = new TouchControls(jeu)
  jeu.manette = new GamepadController({ ui, jeu })
  const groupes = jeu.map.items.filter(({ type, id }) => type === 'monster' && !jeu.killed.has(id))
  jeu.spawners = groupes.map(o => ({ o, mons: [], up: false }))

  jeu.arrive()
  if (p.vie && p.vie > 0) life.set(p.vie)
  jeu.shots = P.state.shots
  brancher(jeu)
  addEventListener('keydown', event => jeu.key(event), true)
  P.vp.renderer.domElement.addEventListener('pointerdown', event => jeu.pointer(event), true)
  surveillerSouris(jeu)
  reformulerNotes(jeu)
  parerAuxIncidents(jeu)
  globalThis.__jeu = jeu
  world.movers = () => ceuxQuiBougent(P)
  saveCurrentGame(p)
}

/** Monsters hunt Dada, and those who have taken no side. */
function epargnerAmisEtEnnemis({ horde }: Moteur): void {
  const proies = horde.prey.bind(horde)
  horde.prey = () => proies().filter(({ h }) => !h?.ami && !h?.hostile)
}

const _bougent: Vector3[] = []

/** The list is good until the next call. */
function ceuxQuiBougent({ dada, horde, civ, state }: Moteur): Vector3[] {
  _bougent.length = 0
  _bougent.push(dada.root.position)
  for (const { c, fige } of horde.list) if (!fige) _bougent.push(c.root.position)
  for (const { c, gone } of state.people?.list ?? []) if (!gone) _bougent.push(c.root.position)
  // The map's people are counted already, and the range's hidden target is nobody.
  for (const human of civ.list) if (!human.npc && human.on()) _bougent.push(human.c.root.position)
  return _bougent
}

async function epilogue(jeu: Jeu): Promise<void> {
  const effacer = poserEchantillons(jeu.P)
  const [{ reprendre }] = await Promise.all([import('./fins/fins'), waitUntilReady(jeu.P)])
  effacer()
  finishLoading()
  jeu.pret = true
  await reprendre(jeu)
}

export function annoncer({ p, ui, tactile }: Jeu): Promise<void> {
  const { n, nom } = chapterByNumber(p.chapitre)
  delete p.annonce
  p.debutChapitre = structuredClone({ ...p, debutChapitre: null })
  saveCurrentGame(p)
  const sous = dualLabel(
    tactile ? translate("Touche l'écran pour commencer") : translate('E pour commencer'),
    translate('{a} pour commencer', { a: bouton('a') }),
  )
  return ui.chapitre(translate('Chapitre {n}', { n }), nom, sous)
}

// ------------------------------------------------------------------------------------------------- the map

export function hideAids(jeu: Jeu): void {
  const items = new Map(jeu.map.items.map(item => [item.id, item]))
  jeu.markers.clear()
  jeu.W.group.traverse(object => {
    const item = items.get(object.userData.itemId)
    if (item?.type === 'item') jeu.markers.set(item.id, [...(jeu.markers.get(item.id) ?? []), object])
    else if ((item && estUneAide(item)) || estUneNappe(object)) object.visible = false
  })
  montrerObjets(jeu)
}

/** Without a place or a door he stays at the map's spawn point. */
export function arrive(jeu: Jeu): void {
  const { world, dada, state } = jeu.P
  const { arrivee } = jeu.p
  if (!arrivee) return
  const place = arrivee.carte === jeu.carte && arrivee.x !== undefined
  // A place stays in the record: until he leaves the map or saves again, a game that is cut short goes on from there.
  if (!place) jeu.p.arrivee = null
  const { x, z, yaw, floor } = place ? arrivee : parLaPorte(jeu, arrivee)
  if (x === undefined || z === undefined) return
  dada.root.position.set(x, world.ground(x, z, regardSur(jeu, floor)), z)
  if (yaw !== undefined) dada.root.rotation.y = state.rig!.yaw = state.camYaw = state.explore.yaw = yaw
  dada.root.updateMatrixWorld(true)
}

/** The height from which a floor's ground is looked for: the lower half of the stairs that lead up from it is his too. */
function regardSur({ W }: Jeu, id?: string | null): number | undefined {
  const floor = W.floors.find(autre => autre.id === id)
  return floor && floor.elevation + floor.height / 2
}

/** With his back to the door that leads where he came from. */
function parLaPorte({ W }: Jeu, { from, porte }: Arrival): Arrival {
  const retours = W.doors.filter(({ to }) => to && (from === to || from?.startsWith(`${to}--`)))
  const door = retours.find(autre => doorName(autre) === porte) ?? retours[0]
  if (!door) return {}
  const [ox, oz] = door.out
  if (door.building) return { ...seuilDe(door), yaw: Math.atan2(ox, oz) }
  return { ...seuilDe(door), yaw: Math.atan2(-ox, -oz), floor: door.floor }
}
