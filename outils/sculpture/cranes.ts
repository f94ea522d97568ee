// Skulls: deer, moose and man.
import { Vector3 } from 'three'
import { lerp } from '../../src/shared/maths'
import type { Champ, P3 } from '../corps/champ'
import { palettes, ROYAL, ramure } from './bois'
import { arc, fut, Glaise, museau, oeuf, os, patiner } from './glaise'
import {
  type Maille,
  matiere,
  meler,
  type Noeud,
  placer,
  porter,
  pose,
  reunir,
  simplifier,
  tordre,
  triangles,
  tube,
} from './maille'

const OS = matiere('#d9ceb2', { eclat: 0.15 })
const TERNE = matiere('#ab9870')
const SUTURE = matiere('#806c4c')
const TROU = matiere('#2a2016')
const EMAIL = matiere('#ece2c4', { eclat: 0.5 })

/** The top of a deer's pedicle, in its skull's frame. */
const PIVOT: P3 = [3.9, 6.2, 6.2]

/** The occiput at z = 0, the snout's tip at 29. A moose's nasal bones stop short, over a long open trough. */
function craneDeCervide(elan: boolean, coupe?: Champ): Maille {
  const g = new Glaise(OS)
  const nez = elan ? 20.5 : 24.5
  g.paire(() => {
    g.plus(
      0,
      museau(
        [0, 0, 2, 2, 2],
        [1.5, 0, 3.2, 2.8, 3.1],
        [5, 0, 3.8, 3, 4],
        [9, 0, 3.9, 3, 4.2, 2.5],
        [12.5, 0, 4.2, 3.8, 3.4, 3],
        [16, -1, 3.5, 3.2, 3.4, 2.6],
        [20, -1.4, 2.5, 2.5, 3.1, 2.6],
        [24, -1.6, 1.8, 1.7, 2.6, 2.6],
        [27, -2.4, 1.8, 0.9, 1.1],
        [29.5, -2.8, 1.1, 0.45, 0.45],
      ),
    )
    g.plus(
      0.6,
      arc([0, 3, 0.3, 0.5], [2.4, 1.8, 0.4, 0.5], [3.3, -1, 1.6, 0.5]),
      oeuf(1.2, -2.2, 0, 0.9, 1, 1.1),
    )
    g.plus(1.2, oeuf(4.3, 1, 11.4, 2.4, 2.8, 2.9))
    g.plus(0.7, arc([3.3, -1.8, 17, 0.4], [5, -1.7, 12, 0.65], [5.4, -1.1, 8, 0.55], [3.6, -0.3, 4.6, 0.7]))
    if (elan) g.plus(1.2, os([2, 2.8, 7, 1.7], [5, 3.2, 7, 1.4]))
    else g.plus(1.2, os([2.6, 3, 7.6, 1.7], [...PIVOT, 1.45]))
    g.teinte(1.5, TERNE, oeuf(3.5, -3.5, 15, 3, 2, 9), oeuf(4, 0, 6, 1.5, 2, 2.5))
    g.creux(0.4, TROU, oeuf(5.3, 1.4, 12, 2.6, 2.05, 2.2))
    g.creux(0.4, TROU, oeuf(0, elan ? 0.4 : -0.3, nez + 4, 1.3, elan ? 2.9 : 2.1, elan ? 6.5 : 5))
    g.moins(0.6, oeuf(0, 1.2, nez + 5.5, 4, 2.6, 5.5), oeuf(0, -4.9, 17, 1.7, 1.2, 7))
    g.plus(0.4, os([0.5, 1.6, nez - 5, 0.7], [0.45, elan ? 1.5 : 0.7, nez + 0.8, 0.35]))
    g.creux(0.3, TROU, oeuf(2.7, 1.3, 17, 0.8, 0.65, 2, [12, -18, 0]), oeuf(0, -0.8, -0.4, 1, 1, 1.6))
    g.creux(0.2, TROU, oeuf(2.2, 3.8, 11, 0.35, 0.6, 0.7))
    g.teinte(0.15, SUTURE, (x, y, z) =>
      Math.max(Math.abs(x - 0.25 * Math.abs(Math.sin(z * 2.4))) - 0.1, -y, 5 - z),
    )
    g.teinte(0.15, SUTURE, (x, y, z) =>
      Math.max(Math.abs(z - 15 - x * 0.7 - 0.2 * Math.sin(x * 6)) - 0.12, 1 - y),
    )
    g.plus(1, os([2.7, -2.9, 12.6, 1.1], [1.7, -2.9, 21.4, 0.8])).en(EMAIL)
    for (let k = 0; k < 6; k++)
      g.plus(0.1, oeuf(2.9 - 0.19 * k, -4.1 + 0.07 * k, 13 + 1.55 * k, 0.7, 1.15, 0.76))
    if (coupe) g.creux(0.2, TERNE, coupe)
  })
  return patiner(g.couler([-8, -7, -2], [8, 9, 31], 0.2), 0.09, 3)
}

/** A stag's skull under its rack, the muzzle `penche` degrees below level. */
export function massacre(budget: number, finesse: number, penche: number, taille: number): Maille {
  const tete = pose([0, 0, 0], [penche, 0, 0], taille)
  const bois = ramure(ROYAL, porter(PIVOT, tete), finesse)
  return reunir(placer(simplifier(craneDeCervide(false), budget - triangles(bois)), tete), bois)
}

/** Antlers on the sawn-off forehead, `long` centimetres of skull, upright against z = 0, its lower end on y = 0. */
export function frontal(budget: number, long: number, taille: number, rack: number): Maille {
  const plaque = craneDeCervide(false, (_, y, z) => Math.min(y - 0.6, long - z))
  const tete = pose([0, long * taille, -0.6 * taille], [90, 0, 0], taille)
  const bois = ramure(ROYAL, porter([PIVOT[0], PIVOT[1] - 0.4, PIVOT[2] - 0.6], tete), 1.15, rack)
  return reunir(placer(simplifier(plaque, budget - triangles(bois)), tete), bois)
}

export function craneDElan(budget: number): Maille {
  const tete = pose([0, 0, 0], [52, 0, 0], 2.3).scale(new Vector3(1.12, 1, 1))
  const bois = palettes(porter([4.8, 3.2, 7], tete), 40, 1500)
  const dresses = tordre(bois, ([x, y, z]) => [x * 0.9, y * 1.3, z])
  const blanchi = { ...dresses, m: bois.m.map(m => meler(m, OS, 0.45)) }
  const tout = reunir(placer(simplifier(craneDeCervide(true), budget - triangles(bois)), tete), blanchi)
  // The altar's material brings the colour of bone itself.
  return {
    ...tout,
    m: tout.m.map(m => m.map((v, k) => (k < 3 ? Math.min(255, v * [1.14, 1.19, 1.32][k]) : v))),
  }
}

/** The eyes' level is y = 0. */
function calotte(): Maille {
  const g = new Glaise(OS)
  g.paire(() => {
    g.plus(0, oeuf(0, 2.6, -1.2, 6.9, 6.3, 8.2)).plus(
      2,
      oeuf(0, 3.2, 3, 5.4, 5, 4.9),
      oeuf(0, -0.5, -3.8, 5, 3.6, 4.8),
    )
    g.plus(
      1.2,
      fut(
        [-6.3, 5.2, 2.6, 2.4, 3],
        [-4.6, 5, 2.7, 2.6, 2.9],
        [-2.8, 4.4, 4.3, 3, 3, 2.6],
        [1.5, 4, 5, 3, 3.4, 3],
      ),
    )
    g.moins(1.5, oeuf(7.2, 0, 2.6, 2, 3.4, 2.7))
    g.plus(0.8, arc([0.6, 1.7, 7.5, 0.6], [3, 2.2, 7.1, 0.65], [5, 1.1, 5.7, 0.55], [5.2, -1.4, 5.4, 0.6]))
    g.plus(0.8, oeuf(4.5, -2.4, 5.6, 1.4, 1.1, 1.3), os([0, 0.8, 7.3, 0.6], [0, -1.1, 8.4, 0.45]))
    g.plus(
      0.5,
      arc([5, -2.3, 5, 0.7], [6.2, -2.1, 2.6, 0.45], [5.7, -1.6, -0.3, 0.5]),
      oeuf(4.9, -3.2, -2, 0.8, 1.4, 1),
    )
    g.teinte(1.2, TERNE, oeuf(6, 0, 2.4, 1.5, 2.6, 2.4), oeuf(3, -4.2, 6.4, 1.2), oeuf(0, -5, -1, 6, 2.5, 6))
    g.moins(0.8, oeuf(3.5, -4.3, 7.4, 1.3, 1.1, 1.2))
    g.creux(0.45, TROU, oeuf(2.85, -0.1, 6.9, 1.95, 1.75, 3.6, [0, 12, -14]))
    g.creux(0.25, TROU, oeuf(0.5, -3.2, 7.6, 0.8, 0.95, 2.6), oeuf(0, -2.2, 8, 0.65, 1.3, 2.4))
    g.creux(
      0.3,
      TROU,
      oeuf(6, -2, -0.9, 1, 0.5, 0.5),
      oeuf(0, -4.2, -2.4, 1.4, 1, 1.7),
      oeuf(0, -6.6, 4.9, 1.8, 1.3, 2.4),
    )
    g.teinte(0.2, SUTURE, (x, y, z) =>
      Math.max(Math.abs(z - 3.6 + 0.25 * y + 0.2 * Math.sin(x * 5)) - 0.12, 3 - y),
    )
    g.teinte(0.2, SUTURE, (x, y, z) =>
      Math.max(Math.abs(x - 0.3 * Math.abs(Math.sin(z * 3))) - 0.12, 2 - y, z - 1.5),
    )
  })
  return g.couler([-8, -8, -11], [8, 10, 10], 0.17)
}

function mandibule(): Maille {
  const g = new Glaise(OS)
  g.paire(() => {
    g.plus(0, arc([0, -8.6, 7.3, 0.65], [1.9, -8.5, 6.3, 0.65], [2.8, -8.1, 3.8, 0.7], [4, -7, 1.8, 0.55]))
    g.plus(1, arc([0, -10.2, 7.4, 0.8], [2, -10.1, 6.4, 0.7], [3.6, -9.3, 3.6, 0.65], [4.6, -8, 0.9, 0.6]))
    g.plus(
      0.9,
      oeuf(4.6, -5.9, 1.5, 0.45, 2.7, 1.6),
      os([4.6, -7.6, 0.6, 0.5], [5, -2.8, 0.3, 0.55]),
      os([4.3, -6, 2.6, 0.45], [4.7, -3, 2.9, 0.3]),
    )
    g.teinte(1, TERNE, oeuf(3.6, -8, 3.6, 1.4))
  })
  return g.couler([-7, -12, -2], [7, -1, 10], 0.17)
}

/** A row of teeth rooted at height `y` and growing by `pousse`; `perdue` has fallen out. */
function dents(y: number, pousse: number, avant: number, perdue: number): Maille {
  const rangee: Maille[] = []
  for (let k = -6; k < 6; k++) {
    if (k === perdue) continue
    const angle = (k + 0.5) * 0.275
    const [x, z] = [2.45 * Math.sin(angle), avant - 3 * (1 - Math.cos(angle))]
    const r = lerp(0.4, 0.52, Math.abs(k + 0.5) / 6)
    const ligne: Noeud[] = [
      [x * 0.95, y - pousse * 0.4, z - 0.2, r * 0.7],
      [x, y + pousse * 0.45, z, r],
      [x, y + pousse, z, r * 0.8],
    ]
    rangee.push(tube(ligne, 4, long => meler(SUTURE, EMAIL, long * 2)))
  }
  return reunir(...rangee)
}

/** A man's skull, the jaw dropped by `bouche` degrees. */
export function craneHumain(budget: number, bouche: number): Maille {
  const bas = reunir(simplifier(mandibule(), Math.round(budget * 0.07) * 2), dents(-8.1, 0.85, 7.5, -3))
  const haut = dents(-6.2, -0.95, 7.8, 3)
  const charniere = pose([0, -2.8, 0.3], [bouche, 0, 0]).multiply(pose([0, 2.8, -0.3]))
  const boite = simplifier(calotte(), budget - triangles(bas, haut))
  return patiner(reunir(boite, haut, placer(bas, charniere)), 0.08, 3)
}
