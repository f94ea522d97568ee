// Indoors, in the built game and with the browser's own mouse: somebody walks through the manor and turns away from what
// he runs into, and Dada is to be seen, with his back to a wall too. Then he aims to a side where it is narrow, lowers the
// gun, and the view rests.
import { pointInPolygon } from '../../src/shared/maths'
import { rngOf } from '../../src/shared/random'
import type { MapDocument } from '../../src/world/types'
import { cartesDuJeu, deType } from '../recit/cartes'
import type { Noter } from './epreuves'
import type { Salle } from './salle'
import { type Joueur, jouer } from './souris'

const CARTE = 'int-ashford-manor'
const ETAGES = ['b1', 'f0', 'f1']
/** Seconds at each of so many places of a storey, and between two looks at where he gets to. */
const MARCHE = { lieux: 6, duree: 10, regard: 0.5 }
/** Metres in that time below which something stands in his way; pixels by which he then turns, and by which he strolls. */
const VIRAGE = { bute: 0.35, demiTour: 320, flane: 60 }
/**
 * Share of the looks at which he may be out of the picture, or more than half hidden; metres above his feet at which the
 * camera has got into the next storey: there it is 3.9 at least, and 3.3 at most down a staircase.
 */
const VU = { absent: 0.02, cache: 0.5, haut: 3.4 }
/** Places of a storey with a wall so many metres behind him, and at how many of all he may be out of the picture. */
const DOS = { lieux: 12, mur: 0.8, absent: 3 }
/** Narrow places of a storey, with a wall so many metres behind him; pixels to the side, and seconds until all is still. */
const VISEE = { lieux: 12, mur: 1.2, cote: 300, repos: 1.2 }

interface Lieu {
  etage: string
  x: number
  z: number
  cap: number
}

/** Draws places anywhere in the rooms: whoever is put into a thing comes out beside it. */
function lieuxDe(carte: MapDocument, etage: string, graine: string): () => Lieu {
  const tirer = rngOf(`${graine}:${etage}`)
  const pieces = deType(carte, 'room').filter(piece => piece.floor === etage)
  return () => {
    for (;;) {
      const [x, z] = carte.size.map(cote => cote * tirer())
      if (pieces.some(({ pts }) => pointInPolygon(pts!, x, z)))
        return { etage, x, z, cap: 2 * Math.PI * tirer() }
    }
  }
}

async function poser(lui: Joueur, lieu: Lieu): Promise<void> {
  await lui.page.evaluate(({ etage, x, z, cap }) => {
    const { world, dada, state } = globalThis.__player!
    world!.floor = etage
    dada!.root.position.set(x, world!.ground(x, z), z)
    state.rig!.yaw = state.camYaw = state.explore.yaw = cap
    state.vel.set(0, 0, 0)
  }, lieu)
  await lui.passer(0.3)
}

/**
 * Lets so many seconds pass. Answers whether the camera has lost him in one of the frames, whether he isn't to be seen in
 * the last, and how far he got.
 */
function regarder(
  lui: Joueur,
  secondes: number,
): Promise<{ perdu: boolean; absent: boolean; metres: number }> {
  return lui.page.evaluate(
    async ([secondes, haut, cache]) => {
      const { state, dada, vp } = globalThis.__player!
      const { camera } = vp
      const ici = dada!.root.position
      const depart = ici.clone()
      const point = ici.clone()
      const dansLImage = (nom: string) => {
        const { x, y, z } = point.setFromMatrixPosition(dada!.bones[nom].matrixWorld).project(camera)
        return z < 1 && Math.abs(x) < 1 && Math.abs(y) < 1
      }
      const la = () => camera.position.y < ici.y + haut && ['head', 'spine', 'hips'].some(dansLImage)
      let perdu = false
      await __pilote.jusqua(() => {
        perdu ||= state.fpK < 1 && !la()
      }, secondes)
      const vu = await __pilote.regarder()
      return {
        perdu,
        absent: state.fpK === 1 || (vu.cache ?? 1) > cache,
        metres: ici.distanceTo(depart),
      }
    },
    [secondes, VU.haut, VU.cache],
  )
}

/** With a finger on W and a hand on the mouse. Answers at how many looks he isn't to be seen, and whether he was lost. */
async function flaner(
  lui: Joueur,
  lieu: Lieu,
  tirer: () => number,
): Promise<[absent: number, perdu: boolean]> {
  await poser(lui, lieu)
  let [absents, lache, cote] = [0, false, 1]
  await lui.tenant(['KeyW'], async () => {
    for (let t = 0; t < MARCHE.duree; t += MARCHE.regard) {
      const { perdu, absent, metres } = await regarder(lui, MARCHE.regard)
      if (absent) absents++
      lache ||= perdu
      const bute = metres < VIRAGE.bute
      if (!bute) cote = tirer() < 0.5 ? -1 : 1
      await lui.pousser(bute ? cote * VIRAGE.demiTour : (2 * tirer() - 1) * VIRAGE.flane)
    }
  })
  return [absents, lache]
}

/** Metres from his head to what stands behind him. */
function dosAuMur(lui: Joueur): Promise<number> {
  return lui.page.evaluate(() => {
    const { world, dada, state } = globalThis.__player!
    const tete = dada!.root.position.clone()
    tete.y += 1.6
    const derriere = tete.clone()
    derriere.x -= 3 * Math.sin(state.camYaw)
    derriere.z -= 3 * Math.cos(state.camYaw)
    return world!.blockCamera(tete, derriere) ?? 3
  })
}

const ou = ({ etage, x, z }: Lieu) => `${etage} ${x.toFixed(1)},${z.toFixed(1)}`

async function seVoirMarcher(lui: Joueur, carte: MapDocument, noter: Noter): Promise<void> {
  let absents = 0
  const perdus: string[] = []
  for (const etage of ETAGES) {
    const tirer = rngOf(`main:${etage}`)
    const choisir = lieuxDe(carte, etage, 'marche')
    for (let i = 0; i < MARCHE.lieux; i++) {
      const lieu = choisir()
      const [absent, perdu] = await flaner(lui, lieu, tirer)
      absents += absent
      if (perdu) perdus.push(ou(lieu))
    }
  }
  const part = absents / ((ETAGES.length * MARCHE.lieux * MARCHE.duree) / MARCHE.regard)
  const detail = `not to be seen for ${(100 * part).toFixed(1)} %`
  noter(
    'indoors: Dada in sight',
    part < VU.absent && !perdus.length,
    [detail, ...perdus].join(', lost after '),
  )
}

async function sAdosser(lui: Joueur, carte: MapDocument, noter: Noter): Promise<void> {
  const absents: string[] = []
  for (const etage of ETAGES) {
    const choisir = lieuxDe(carte, etage, 'dos')
    for (let essais = 0; essais < DOS.lieux; ) {
      const lieu = choisir()
      await poser(lui, lieu)
      if ((await dosAuMur(lui)) > DOS.mur) continue
      if ((await regarder(lui, 1)).absent) absents.push(ou(lieu))
      essais++
    }
  }
  noter('indoors: in sight with his back to a wall', absents.length <= DOS.absent, absents.join('; '))
}

async function baisserLArme(lui: Joueur, carte: MapDocument, noter: Noter): Promise<void> {
  await lui.page.keyboard.press('Digit1')
  await lui.passer(2)
  const tournent: string[] = []
  for (const etage of ETAGES) {
    const choisir = lieuxDe(carte, etage, 'visee')
    for (let essais = 0; essais < VISEE.lieux; ) {
      const lieu = choisir()
      await poser(lui, lieu)
      if ((await dosAuMur(lui)) > VISEE.mur) continue
      const cote = essais % 2 ? VISEE.cote : -VISEE.cote
      await lui.enVisant(() => lui.pousser(cote))
      await lui.passer(VISEE.repos)
      const reste = await lui.tourne(0.5)
      if (reste > 0.01) tournent.push(`${ou(lieu)} by ${reste.toFixed(2)}`)
      essais++
    }
  }
  noter('indoors: with the gun lowered, the view rests', !tournent.length, tournent.join('; '))
}

export async function marcherDedans(salle: Salle, noter: Noter): Promise<void> {
  const carte = cartesDuJeu().get(CARTE)!
  await jouer(salle, 'clavier', `player.html?carte=${CARTE}`, async lui => {
    await lui.cliquer()
    await lui.page.keyboard.press('KeyE')
    await lui.passer(1)
    await seVoirMarcher(lui, carte, noter)
    await sAdosser(lui, carte, noter)
    await baisserLArme(lui, carte, noter)
  })
}
