// The looking page's view of how bodies answer to hits: they sway, fall, lie, crawl and rise.
import { BoxGeometry, Group, Mesh, MeshLambertMaterial, Vector3 } from 'three'
import { applyPose } from '../../characters/motion/anim'
import { TAU } from '../../shared/maths'
import type { Genre } from '../../shared/planche-types'
import { rngOf } from '../../shared/random'
import { InjuredGait } from '../reactions/limp'
import { HitReactor } from '../reactions/reactor'
import type { LimbKey } from '../types'
import { corpsDe, lireTirs, type Tir, viser } from './planche-tirs'

const STEP = 1 / 60
/** What the dead were doing, and how far apart they lie. */
const CLIPS = ['idle', 'walk', 'run', 'yell']
/**
 * Used by gisants along both x and z, so the row spacing and the column spacing change together.
 */
const ECART = 2.1

/** Grounds to fall on: how high they are along x. */
const SOLS: Record<string, (x: number) => number> = {
  // A steady climb of 0.35 per unit: x = 2 stands at 0.7, and negative x goes below zero.
  pente: x => 0.35 * x,
  // Treads of 0.28 and risers of 0.17: x = 1 gives floor(3.57) = 3, so a height of 0.51. Floor
  // rounds down, so the stairs go on below zero: x = -0.1 is already at -0.17.
  marches: x => Math.floor(x / 0.28) * 0.17,
}

/**
 * Draws the height function as 80 columns from x = -2.8 to 2.8. Each box is 2 high and centred 1
 * below the ground, so its top face lies at the height asked for. Four columns of 0.07 make one
 * tread of 0.28, and sampling at mid-column keeps x off the edge of a step.
 */
function relief(hauteur: (x: number) => number): Group {
  const sol = new Group()
  const matiere = new MeshLambertMaterial({ color: 0x8a8c80 })
  for (let i = -40; i < 40; i++) {
    const bloc = new Mesh(new BoxGeometry(0.07, 2, 3), matiere)
    const x = (i + 0.5) * 0.07
    bloc.position.set(x, hauteur(x) - 1, 0)
    sol.add(bloc)
  }
  return sol
}

export const chutes: Genre = {
  texte:
    'how a body answers: corps, tirs, anim as above; fin=mort, chute or nothing; vigueur=<0 to 1>, mou=<bone,bone>, releve=<second>, suivre=1 keeps the hips in the middle, sol=pente or marches',
  exemple: [
    'tirs=spine+s0.2&fin=mort&vue=bande&temps=0.2,0.4,0.6,0.8,1,1.3,1.6,2',
    'tirs=head+s0.2&vue=bande',
    'tirs=thigh.L+s0.2&fin=chute&vue=bande&temps=0.5,1,1.5,2,2.5,3,4,5',
    'anim=walk&mou=shin.R&vue=bande',
  ],
  montrer: async question => {
    const character = await corpsDe(question)
    const objet = new Group().add(character.root)
    const sol = SOLS[question.get('sol') ?? '']
    if (sol) objet.add(relief(sol))
    const reactor = new HitReactor(character)
    // The reactor gets the same function that relief drew, so bodies meet the ground that is seen.
    // Change one without the other and they would float or sink.
    if (sol) reactor.groundAt = x => sol(x)
    const gait = new InjuredGait()
    for (const bone of question.get('mou')?.split(',') ?? []) reactor.setLimp(bone)
    const clip = question.get('anim') ?? 'idle'
    const fin = question.get('fin')
    const vigueur = Number(question.get('vigueur') ?? 1)
    // A missing, zero or unreadable value becomes Infinity, a time that t does not reach, so the
    // body is not told to rise.
    let releve = Number(question.get('releve')) || Infinity
    // image looks at the head of the list alone, so a late shot in front would hold back the
    // earlier ones.
    const tirs = lireTirs(question.get('tirs')).sort((a, b) => a.s - b.s)
    let t = 0

    const frapper = (tir: Tir) => {
      const { origine, vers } = viser(character, tir)
      // Both calls write into origine itself, so point is that same vector, now in the mesh's
      // space, while vers stays in world space.
      const point = character.mesh.worldToLocal(origine.addScaledVector(vers, 2.9))
      reactor.hit({ bone: tir.os, point, dir: vers, strength: tir.f, bullet: true })
      const hit = { point, dir: vers, strength: tir.f }
      if (fin === 'mort') reactor.kill(hit)
      else if (fin === 'chute') reactor.fall(hit)
    }
    // One frame, in a fixed order: the clip, the gait over it, the shots due, then the reactor and
    // the jiggle. Shots are aimed at the body as just posed. The state is read before them, so a
    // body felled in this frame changes to the rest pose in the next one.
    const image = () => {
      const debout = reactor.state === 'up' || reactor.state === 'rise'
      applyPose(
        character.bones,
        debout ? gait.pick(clip, reactor.perm as Record<LimbKey, number>, t) : 'rest',
        t,
      )
      gait.apply(character.bones, STEP)
      // A loop, so that shots with the same second land in the same frame. The small margin
      // catches a t that repeated adding left just under the mark.
      while (tirs[0] && tirs[0].s <= t + 1e-6) frapper(tirs.shift()!)
      if (t >= releve) {
        reactor.rise()
        releve = Infinity
      }
      reactor.vigor = vigueur
      reactor.update(STEP)
      character.jiggle?.update(STEP)
    }
    const temps = (secondes: number) => {
      // Half a step of slack keeps rounding from adding a frame: for 0.2 it runs 12 frames and
      // stops with t near 0.2. A shot set for 0.2 therefore lands in the next frame, after that
      // picture. Time runs forward only, so an earlier second changes nothing.
      for (; t < secondes - STEP / 2; t += STEP) image()
      if (question.get('suivre')) {
        const { x, z } = character.bones.hips.position
        character.root.position.set(-x, 0, -z)
      }
      character.root.updateMatrixWorld(true)
    }
    image()
    return { objet, seul: true, temps, instants: [0.2, 0.4, 0.6, 0.8, 1, 1.4, 2, 3] }
  },
}

export const gisants: Genre = {
  texte:
    'how the dead lie: corps as above or several with commas, combien=<number>, graine=<seed>, seen from above with hauteur=60',
  exemple: 'combien=8&vue=grand&hauteur=60',
  montrer: async question => {
    const rangee = new Group()
    // One seeded stream feeds every body in turn: angle, start time, then strength at the kill. An
    // added or reordered draw changes all that follow, even with the same seed.
    const hasard = rngOf(question.get('graine') ?? 'gisants')
    const gens = (question.get('corps') ?? 'mannequin').split(',')
    const combien = Number(question.get('combien')) || 8
    for (let i = 0; i < combien; i++) {
      const character = await corpsDe(new URLSearchParams({ corps: gens[i % gens.length] }))
      const reactor = new HitReactor(character)
      const [clip, angle, debut] = [CLIPS[i % CLIPS.length], hasard() * TAU, hasard() * 3]
      // Each body lives through its six seconds here, before the view is returned, so what is
      // shown is a still.
      for (let t = 0; t < 6; t += STEP) {
        applyPose(character.bones, reactor.dead ? 'rest' : clip, debut + t)
        if (reactor.shownN === 2) {
          const dir = new Vector3(Math.sin(angle), 0, Math.cos(angle))
          reactor.kill({ point: new Vector3(0, 1.3, 0), dir, strength: 0.5 + hasard() })
        }
        reactor.update(STEP)
        character.jiggle?.update(STEP)
      }
      const { x, z } = character.bones.hips.position
      // Taking off the hips' offset puts the hips on the grid point, wherever the fall carried
      // them. Rows hold four: body 5 goes to column 1, row 1, at x = 2.1 and z = 2.1.
      character.root.position.set((i % 4) * ECART - x, 0, Math.floor(i / 4) * ECART - z)
      rangee.add(character.root)
    }
    rangee.updateMatrixWorld(true)
    return { objet: rangee, seul: true }
  },
}
