// What Dada's body does when he takes or opens something: he bends as far as the thing lies, lifts a chest's lid,
// or reaches out. The deed itself happens at the gesture's moment.
import { Vector3 } from 'three'
import { applyPose } from '../../characters/motion/anim'
import { loadMixamo, mixamoHipsY, mixamoInfo, mixamoPose } from '../../characters/motion/mixamo'
import type { ClipWindow, Gesture, HandProfile, Jeu, StoryItem } from '../types'
import { LOCK_SWING } from './mesures'
import { capVers, elevationDe } from './presence'

const [RAMASSER, COUVERCLE, OUVRIR] = ['mx.pickup', 'mx.lid', 'mx.open']
const A_COUVERCLE = /coffre|malle|caisse|cercueil|bahut/i
/** Metres above the floor: up to which a chest has a lid to lift, and from which he reaches out instead of down. */
const HAUTEUR = { coffre: 0.9, etagere: 1.15 }
/** The hand's least height and its room above the thing, the deepest squat; the least way down, and the hold. */
const MAIN = { plancher: 0.06, dessus: 0.04, flexion: 0.4, descente: 0.35, tenue: 0.3 }
const PAS = { hanches: 120, main: 60 }

export const GESTE_DE_PORTE: Gesture = { name: OUVRIR, ...LOCK_SWING.clip }

const _point = new Vector3()

/** A clip that fails to load costs only its gesture. */
export async function chargerGestes(): Promise<Jeu['win']> {
  await Promise.allSettled([RAMASSER, COUVERCLE, OUVRIR].map(loadMixamo))
  return { lift: clipWindow(RAMASSER), lid: clipWindow(COUVERCLE), open: LOCK_SWING.clip }
}

/**
 * Plays the gesture towards a point and does the deed at its moment, or at once when his body can't.
 * When a monster or death breaks the gesture off first, it ends without the deed.
 */
export function agir(
  jeu: Jeu,
  { name, ...temps }: Gesture,
  x: number,
  z: number,
  deed: () => void,
): Promise<void> {
  const { moves } = jeu.P
  return new Promise(fini => {
    const abandon = () => {
      jeu.gesteEnCours = undefined
      fini()
    }
    const onAt = () => {
      abandon()
      deed()
    }
    if (temps.to !== undefined && moves.gesture(name, { ...temps, yaw: capVers(jeu, x, z), onAt })) {
      jeu.gesteEnCours = { act: moves.act, abandon }
    } else onAt()
  })
}

/** For something on the ground or in a chest; at a door he stands upright. */
export function seBaisse({ P: { moves } }: Jeu): boolean {
  return moves.act?.kind === 'geste' && moves.act.name !== OUVRIR
}

export function surveillerGeste({ gesteEnCours, P }: Jeu): void {
  if (gesteEnCours && (P.moves.act !== gesteEnCours.act || P.life.dead)) gesteEnCours.abandon()
}

/** The gesture that fits where the item lies. */
export function geste(jeu: Jeu, item: StoryItem): Gesture {
  const h = hauteurDe(jeu, item)
  if (h < HAUTEUR.coffre && jeu.win.lid && A_COUVERCLE.test(meubleSous(jeu, item)?.kind ?? '')) {
    return { name: COUVERCLE, ...jeu.win.lid }
  }
  if (h > HAUTEUR.etagere) return GESTE_DE_PORTE
  const profil = mainProfil(jeu)
  return profil ? ramasserA(profil, h) : { name: RAMASSER, ...jeu.win.lift }
}

function hauteurDe(jeu: Jeu, item: StoryItem): number {
  const { world, dada } = jeu.P
  const { x, z } = dada.root.position
  const y = jeu.markers.get(item.id)?.[0]?.getWorldPosition(_point).y ?? world.ground(item.x, item.y)
  const sol = elevationDe(jeu, { x, y: z, floor: item.floor || world.floor })
  return Math.max(0, y - sol)
}

function meubleSous({ W }: Jeu, item: StoryItem): StoryItem | undefined {
  return W.furn?.find(({ o, floor, w, d }) => {
    if (floor && item.floor && floor !== item.floor) return false
    return Math.hypot(o.x - item.x, o.y - item.y) <= Math.max(w, d) / 2 + 0.1
  })?.o
}

/** The clip runs until the hand is at that height, holds, and runs back. */
export function ramasserA({ rows, bas, tBas, from }: HandProfile, h: number): Gesture {
  const main = Math.max(MAIN.plancher, h + MAIN.dessus)
  const arret = main < bas ? tBas : (rows.find(([, y]) => y <= main) ?? rows.at(-1)!)[0]
  const course = Math.max(0, arret - from)
  const descente = Math.max(MAIN.descente, course)
  return {
    name: RAMASSER,
    from: 0,
    at: descente + MAIN.tenue / 2,
    to: 2 * descente + MAIN.tenue,
    low: main < bas ? Math.min(MAIN.flexion, bas - main) : 0,
    map: t => {
      if (t < descente) return from + (t / descente) * course
      if (t < descente + MAIN.tenue) return arret
      return from + course * Math.max(0, 1 - (t - descente - MAIN.tenue) / descente)
    },
  }
}

/** When a crouching clip starts down, is lowest, and is up again. */
export function clipWindow(clip: string): ClipWindow | null {
  const dur = mixamoInfo(clip)?.dur
  if (dur === undefined) return null
  const temps = (i: number) => (i / PAS.hanches) * dur
  const creux = Array.from(
    { length: PAS.hanches + 1 },
    (_, i) => mixamoHipsY(clip, 0) - mixamoHipsY(clip, temps(i)),
  )
  const profondeur = Math.max(...creux)
  if (profondeur < 0.05) return { from: 0, at: 0.4 * dur, to: dur }
  const fond = creux.indexOf(profondeur)
  const depart = creux.findIndex(c => c >= 0.08 * profondeur)
  const retour = creux.findIndex((c, i) => i === PAS.hanches || (i >= fond && c <= 0.15 * profondeur))
  return { from: Math.max(0, temps(depart) - 0.25), at: temps(fond), to: Math.min(dur, temps(retour) + 0.35) }
}

/** Measured once, on Dada's own skeleton. */
function mainProfil(jeu: Jeu): HandProfile | null {
  const dur = mixamoInfo(RAMASSER)?.dur
  if (jeu.profil || dur === undefined) return jeu.profil ?? null
  const { bones, root } = jeu.P.dada
  const pose = Object.values(bones).map(bone => ({
    bone,
    q: bone.quaternion.clone(),
    p: bone.position.clone(),
  }))
  const mesures = Array.from({ length: PAS.main + 1 }, (_, i): [number, number] => {
    const t = (i / PAS.main) * dur
    applyPose(bones, 'rest', 0)
    mixamoPose(bones, RAMASSER, t)
    return [t, bones['hand.R'].getWorldPosition(_point).y - root.position.y]
  })
  for (const { bone, q, p } of pose) {
    bone.quaternion.copy(q)
    bone.position.copy(p)
  }
  root.updateMatrixWorld(true)

  const bas = Math.min(...mesures.map(([, y]) => y))
  const fond = mesures.findIndex(([, y]) => y === bas)
  const from = mesures.find(([, y]) => y < mesures[0][1] - 0.02)?.[0] ?? 0
  jeu.profil = { rows: mesures.slice(0, fond + 1), bas, tBas: mesures[fond][0], from }
  return jeu.profil
}
