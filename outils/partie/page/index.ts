// The pilot: bundled, and run in every page before the game's own scripts. It reads the game and never writes to it,
// but for the engine's switch that keeps Dada alive.
import type { Moteur } from '../../../src/jeu/types'
import { PATIENCE } from '../../navigateur.mjs'
import type { Issue, Ordre, Pilote, Rapport, Tournee } from '../types'
import { Combat } from './combat'
import { Course } from './course'
import { FinDuJeu, Joueur } from './joueur'
import { dessiner, image, PAS, patienter, preparerMachine, quitterLaPage } from './machine'
import { MainsAuClavier } from './mains-clavier'
import { brancherManette, MainsALaManette } from './mains-manette'
import { MainsSurLEcran } from './mains-tactile'
import { Menus } from './menus'
import { partNoire, Regard } from './vue'

/** Seconds in which somebody who was frightened may calm down. */
const ATTENTE = 20
/** Seconds that one errand may take, be it with the last fight or an ending in it. */
const COURSE = 900

const MAINS = { clavier: MainsAuClavier, manette: MainsALaManette, tactile: MainsSurLEcran }

const mainsSur = (P: Moteur) => new MAINS[__reglages.mains](P)

/**
 * Made by the first `faire` and kept for the life of the page, so that counts and held keys pass
 * from one order to the next. `rejouer` relies on it being there.
 */
let equipe: { j: Joueur; combat: Combat } | undefined

async function arriver(): Promise<NonNullable<typeof equipe>> {
  for (const fin = Date.now() + PATIENCE; ; await patienter(50)) {
    const panne = document.querySelector('#chargement .echec')?.textContent
    if (panne || Date.now() > fin) throw new Error(panne || "the map doesn't load")
    const jeu = globalThis.__jeu
    // Missing `people` count as ready; only an explicit false waits another 50 ms.
    if (!jeu || !('pret' in document.documentElement.dataset) || jeu.P.state.people?.ready === false) continue
    if (__reglages.invincible) jeu.P.life.setInvincible(true)
    const j = new Joueur(jeu, mainsSur(jeu.P))
    return { j, combat: new Combat(j) }
  }
}

async function faire(ordre: Ordre | 'attendre' | null): Promise<Rapport> {
  equipe ??= await arriver()
  const { j, combat } = equipe
  // Counted in played time, not the wall's: at 20 frames a second, 900 seconds are 18000 frames.
  // `vivre` throws once they are over.
  j.echeance = j.temps + COURSE
  try {
    // Whatever is open or holds him is dealt with before the order starts. For null this is the
    // whole errand, and it counts as 'fait'.
    await j.pas()
    if (ordre === 'attendre') await souffler(j, combat)
    return rapport(j, ordre && ordre !== 'attendre' ? await new Course(j, combat, ordre).courir() : 'fait')
  } catch (erreur) {
    // Thrown deep inside `pas`, whatever the errand was; here it becomes a result, while other
    // errors go on to the caller.
    if (erreur instanceof FinDuJeu) return rapport(j, 'fin')
    throw erreur
  }
}

async function souffler(j: Joueur, combat: Combat): Promise<void> {
  for (const fin = j.temps + ATTENTE; j.temps < fin; await j.pas()) await combat.seDefendre()
}

function rapport({ jeu, ici, P, compte }: Joueur, issue: Issue): Rapport {
  const { charged, crane, spawners } = jeu
  const gens = (P.state.people?.list ?? []).filter(
    p => !p.gone && !p.dead && !p.external && !jeu.escorte.has(p),
  )
  return {
    issue,
    partie: jeu.p,
    ou: { x: ici.x, y: ici.y, z: ici.z },
    etage: P.world.floor,
    gens: Object.fromEntries(gens.map(({ o, x, z, c }) => [o.id, { x, y: c.root.position.y, z }])),
    charge: charged && { x: charged.x, y: ici.y, z: charged.z },
    boss: (crane && !crane.done && spawners.find(s => s.crane)?.o.id) || null,
    chiffres: compte.chapitres,
  }
}

/**
 * Never returns normally: either the page goes, or `quitterLaPage` throws after its patience.
 */
async function rejouer(): Promise<void> {
  const { j } = equipe!
  j.compte.chapitres = {}
  j.mains.cliquer(document.querySelector('.jeu-menu button + button')!)
  await quitterLaPage()
}

async function parcourir(tournee: Tournee): Promise<void> {
  // Hands that exist are used again, since they remember which keys they hold; new ones would not
  // release those.
  const mains = equipe?.j.mains ?? mainsSur(globalThis.__player as Moteur)
  mains.tenir()
  await image()
  await new Menus(mains)[tournee]()
}

/**
 * The condition is asked before each frame and once more after the last: if true at once, no frame
 * passes, and one second allows about 20.
 */
async function jusqua(vrai: () => unknown, secondes: number, dessin = false): Promise<boolean> {
  for (let t = 0; t < secondes && !vrai(); t += PAS) {
    await image()
    if (dessin) dessiner()
  }
  return !!vrai()
}

function regarder(): ReturnType<Pilote['regarder']> {
  const P = globalThis.__player as Moteur
  // Without `chauffe`, stepping frames leaves the old picture standing, so a new one is drawn
  // before looking.
  dessiner()
  return { cache: new Regard(P).cache(), noir: partNoire(P) }
}

if (location.protocol === 'http:') {
  // This must precede the game's scripts: it catches the moment when they set `__player`.
  preparerMachine(__reglages)
  if (__reglages.mains === 'manette') brancherManette()
  globalThis.__pilote = { faire, rejouer, parcourir, jusqua, dessiner, regarder }
}
