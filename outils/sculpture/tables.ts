// Which sculpture goes into which table, in which frame, and how it is stored.
import type { EmbeddedMesh, TrophyMesh } from '../../src/props/sculptures/types'
import { clamp } from '../../src/shared/maths'
import type { P3 } from '../corps/champ'
import { type Bete, cerf, orignal, ours, oursDebout, sanglier } from './betes'
import { carcasse } from './carcasse'
import { craneDElan, craneHumain, frontal, massacre } from './cranes'
import {
  ajuster,
  bornes,
  extraire,
  type Maille,
  POIL,
  placer,
  porter,
  pose,
  REGION,
  simplifier,
  triangles,
} from './maille'
import { occlusion } from './rayons'
import { buste, mere, pleureuse } from './statues'

/** The game's models face −z. */
const retourne = (en: P3 = [0, 0, 0], taille = 1) => pose(en, [0, 180, 0], taille)

/**
 * Encodes the whole underlying buffer and not just the view, so it needs a typed array that owns
 * its buffer, as the callers here pass. Values wider than a byte go out in the machine's byte
 * order.
 */
const base64 = (valeurs: { buffer: ArrayBuffer }) => Buffer.from(valeurs.buffer).toString('base64')
/**
 * The clamp comes first because a Uint8Array wraps round instead of saturating: 256 would be
 * stored as 0.
 */
const octets = (valeurs: number[]) => base64(Uint8Array.from(valeurs, v => clamp(Math.round(v), 0, 255)))
/**
 * Tenths of a centimetre in 16 bits: 12.34 cm becomes 123, and a coordinate must stay within about
 * ±3276 cm.
 */
const positions = (a: Maille) => base64(Int16Array.from(a.p.flat(), cm => Math.round(cm * 10)))
const couleurs = (a: Maille) => octets(a.m.flatMap(m => m.slice(0, 3)))
/**
 * Keeps whole millimetres: 12.34 cm gives 0.123 m. Adding 0 turns the −0 left by a tiny negative
 * value into 0.
 */
const metre = (cm: number) => Math.round(cm * 10) / 1000 + 0
const metres = ([x, y, z]: readonly number[]): P3 => [metre(x), metre(y), metre(z)]

/**
 * Indices are stored in 16 bits, so a mesh may hold at most 65,536 vertices; a higher index would
 * wrap round. Positions, colours and occlusion all keep the vertex order of `a`, which lets one
 * index list serve them.
 */
function ranger(a: Maille): EmbeddedMesh {
  const [min, max] = bornes(a)
  return {
    tri: triangles(a),
    box: [metres(min), metres(max)],
    v: positions(a),
    i: base64(Uint16Array.from(a.i)),
    c: couleurs(a),
    ao: octets(occlusion(a).map(ouvert => ouvert * 255)),
  }
}

/** Turned round and fitted to its box, in centimetres. */
function enBoite(a: Maille, demi: number, [y0, y1]: number[], [z0, z1]: number[]): Maille {
  // The half turn comes before the fitting, so the y and z limits are those of the turned mesh.
  return ajuster(placer(a, retourne()), [-demi, y0, z0], [demi, y1, z1])
}

function pierre(a: Maille) {
  const { c: _, ...sansCouleur } = ranger(a)
  return sansCouleur
}

/** Nothing shades the fireplace's skull when it is built: its hollows are darkened here. */
function ombre(a: Maille): EmbeddedMesh {
  // Full openness leaves a colour as it is and none leaves 45% of it; at 0.5 the factor is 0.45 +
  // 0.55 × 0.66, about 0.81.
  const ouvert = occlusion(a)
  return ranger({ ...a, m: a.m.map((m, k) => m.map(v => v * (0.45 + 0.55 * ouvert[k] ** 0.6))) })
}

/** The part of the hide whose hair is long enough to stand off it. */
function toison(a: Maille): Maille {
  // k − k % 3 is the first corner of the triangle that index k belongs to: 7 looks at 6, 7 and 8.
  // All three indices get the same answer, so triangles are kept or dropped whole.
  const velus = a.i.filter((_, k) => [0, 1, 2].every(coin => a.m[a.i[k - (k % 3) + coin]][POIL] > 5))
  return simplifier(extraire(a, velus), Math.round(velus.length / 5))
}

function trophee(bete: Bete, en: P3, iris: string, ecu: P3): TrophyMesh {
  // One frame carries mesh, eyes, teeth and horns, which keeps them in register. The plaque's
  // place does not go through it.
  const repere = retourne(en)
  const a = placer(bete.maille, repere)
  const poils = toison(a)
  const lieu = ([x, y, z]: readonly number[]) => metres(porter([x, y, z], repere))
  // The gaze is a direction: it gets the half turn by hand, x and z negated, without the shift,
  // and the × 100 cancels the division in `metre`.
  return {
    ...ranger(a),
    r: octets(a.m.map(m => m[REGION])),
    f: octets(a.m.map(m => m[POIL])),
    sv: positions(poils),
    si: base64(Uint16Array.from(poils.i)),
    sf: octets(poils.m.map(m => m[POIL])),
    sc: couleurs(poils),
    eyes: bete.yeux.map(({ centre, rayon, regard: [x, y, z] }) => [
      ...lieu(centre),
      metre(rayon),
      ...metres([-x * 100, y * 100, -z * 100]),
    ]),
    iris,
    plaque: metres(ecu),
    teeth: bete.dents.map(([racine, pointe]) => [...lieu(racine), ...lieu(pointe), metre(racine[3])]),
    horns: bete.cornes.map(ligne => [ligne.map(lieu), metre(ligne[0][3])]),
  }
}

/** The gambrel lies along (−0.83, 0, 0.56), under the tripod's ropes. */
const pendue = () => placer(carcasse(4000), pose([0, 0, 0], [0, 34, 0]))

/**
 * Each mesh is a function, so loading the tables models nothing until an entry is called.
 */
export interface Table {
  nom: string
  type: string
  /** Under the key '' stands the only mesh of a table that is no more than that. */
  maillages: Record<string, () => object>
}

/** By the name of their file in `src/props/sculptures/data/`. */
export const TABLES: Record<string, Table> = {
  rituel: {
    nom: 'RITUAL_MESHES',
    type: 'EmbeddedMesh',
    maillages: {
      cerf: () => ranger(enBoite(massacre(1600, 1, 38, 1.15), 35.2, [0, 86.1], [-29.6, 1])),
      elan: () => ranger(enBoite(craneDElan(3000), 62.5, [0, 124.4], [-40.7, 31.8])),
    },
  },
  bric: {
    nom: 'BRIC_MESHES',
    type: 'EmbeddedMesh',
    maillages: {
      crane: () => ({ repere: 'bas', ...ranger(enBoite(craneHumain(2000, 0), 7.3, [0, 18.7], [-8.7, 8.7])) }),
      // The tilt is applied before the half turn in `enBoite`, so it acts on the skull as
      // modelled.
      crane_ouvert: () => ({
        repere: 'bas',
        ...ranger(
          enBoite(placer(craneHumain(2200, 20), pose([0, 0, 0], [-16, 0, 0])), 7.3, [0, 18.6], [-9.2, 9.2]),
        ),
      }),
      ramure: () => ranger(enBoite(frontal(1600, 25, 1.3, 0.95), 40, [0, 85], [-25, 2])),
      // The box ends at y = 0: the carcass hangs below its origin, down to −135.1 cm.
      carcasse_tinet: () => ({
        repere: 'pendu',
        ...ranger(enBoite(pendue(), 30.9, [-135.1, 0], [-32.7, 32.7])),
      }),
    },
  },
  accessoires: {
    nom: 'ACCESSORY_MESHES',
    type: 'EmbeddedMesh',
    maillages: {
      statue: () => ranger(placer(pleureuse(5200), retourne([0, 198, 0], 0.86))),
      ramure: () => ranger(placer(frontal(1600, 15, 1, 1.33), retourne([0, 285, -9]))),
    },
  },
  trophees: {
    nom: 'TROPHY_MESHES',
    type: 'TrophyMesh',
    maillages: {
      cerf: () => trophee(cerf(), [0, 190, 0], '#1a0c06', [44, 64, 184]),
      orignal: () => trophee(orignal(), [0, 200, 0], '#1c0e06', [62, 86, 196]),
      ours: () => trophee(ours(), [0, 196, 0], '#2a1406', [52, 64, 191]),
      sanglier: () => trophee(sanglier(), [0, 194, 0], '#30180a', [48, 66, 190]),
      ours_debout: () => trophee(oursDebout(), [0, 12, -2], '#2a1406', [0, 0, 0]),
    },
  },
  statues: {
    nom: 'STATUE_MESHES',
    type: 'StatueMesh',
    maillages: {
      statue: () => pierre(placer(mere(12600), retourne())),
      buste: () => pierre(placer(buste(7000), retourne([0, 46, -1]))),
    },
  },
  massacre: {
    nom: 'STAG_SKULL_MESH',
    type: 'EmbeddedMesh',
    maillages: { '': () => ombre(enBoite(massacre(5000, 1.8, 66, 1.3), 42, [0, 89], [-30, 0])) },
  },
}
