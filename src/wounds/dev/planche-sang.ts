// The looking page's views of blood, each by itself: marks on a body, a pool, pale faces, a hat that flies off.
import { Group, type Intersection, Raycaster, type Vector3 } from 'three'
import { applyPose } from '../../characters/motion/anim'
import type { Character } from '../../characters/types'
import type { Planche } from '../../shared/planche-types'
import { addWound } from '../blood/marks'
import { BloodPools, DripEmitter } from '../blood/pools'
import { installPallor } from '../blood/vitals'
import { channelsAlong } from '../cutting/channels'
import { HoleDamage } from '../cutting/holes'
import { boneOfHit, castAtBody, holeOf, readyForRays, toLocalDirection } from '../cutting/ray'
import { launchAccessory } from '../damage/accessories'
import { accessories, headMotion, knockOff } from '../damage/knockoff'
import { EXIT_FACTOR } from '../measures'
import type { AccessoryKind, Calibre, LooseAccessory, ShootMode } from '../types'
import { corpsDe, lireTirs, type Tir, viser } from './planche-tirs'

/**
 * The part of the shooting mode that the marking and knock-off functions work on, so this page can
 * call them without a whole mode.
 */
type Cible = Pick<ShootMode, 'char' | 'kit' | 'damage' | 'group' | 'marks' | 'bleeds' | 'loose' | 'reactor'>

/**
 * The damage is built on the same group that the target carries. The caller must put that group in
 * the scene beside the body's root, as plaies and chapeau do.
 */
function cibleDe(character: Character): Cible {
  const group = new Group()
  const damage = new HoleDamage(character, group)
  return { char: character, kit: null, damage, group, marks: [], bleeds: [], loose: [], reactor: null }
}

/** Channels and marks of one shot. */
function marquer(cible: Cible, tir: Tir): void {
  const character = cible.char!
  const { origine, vers } = viser(character, tir)
  // Has to come before the cast, so that the rays meet the body in its present pose.
  readyForRays(character)
  // The ray itself stays in world space, while the channels and holes are worked out with this
  // local direction.
  const dir = toLocalDirection(character, vers)
  const canaux = channelsAlong(castAtBody(new Raycaster(origine, vers), character), dir)
  // Each channel gives a mark where it enters and, if it has a way out, a second one scaled by
  // EXIT_FACTOR. Two channels of which one stays inside make three marks. With no channels the
  // list is empty and no mark is made.
  const bouts = canaux.flatMap(({ in: entree, out }) => [
    { hit: entree, bone: boneOfHit(entree), scale: 1 },
    ...(out ? [{ hit: out, bone: boneOfHit(out), scale: EXIT_FACTOR }] : []),
  ])
  cible.damage!.addMany(canaux.map(canal => holeOf(character, canal, dir, tir.c)))
  // The clone is needed because worldToLocal overwrites its argument, and the hit's own point must
  // stay in world space.
  const local = ({ point }: Intersection): Vector3 => character.mesh.worldToLocal(point.clone())
  for (const { hit, bone, scale } of bouts)
    addWound(cible, character, local(hit), hit.face!.normal, scale, tir.c as Calibre, bone, porte(cible, hit))
}

/**
 * Tells which accessory a hit landed on by where its texture coordinates fall. Edges count as
 * inside: with a rectangle from 0.2 to 0.4 both ways, a hit at (0.4, 0.3) belongs to it. Where
 * rectangles of two kinds overlap, the first key wins; outside them all the answer is null.
 */
function porte(cible: Cible, { uv }: Intersection): AccessoryKind | null {
  const { rects } = accessories(cible)!
  const dans = (kind: AccessoryKind) =>
    rects[kind].some(([u0, v0, u1, v1]) => uv!.x >= u0 && uv!.x <= u1 && uv!.y >= v0 && uv!.y <= v1)
  return (Object.keys(rects) as AccessoryKind[]).find(dans) ?? null
}

/** Steps to a second in frames of the game. */
function horloge(image: (step: number, t: number) => void): (secondes: number) => void {
  // The time lives on between calls, so each call runs just the frames still lacking, and an equal
  // or earlier second runs none.
  let t = 0
  return secondes => {
    // The half-frame margin makes 0.1 come to six steps, not seven, when the sum falls a hair
    // short. The time is moved on before the call, so image receives the end of its step.
    while (t < secondes - 1 / 120) image(1 / 60, (t += 1 / 60))
  }
}

export const sang = {
  plaies: {
    texte: 'wound marks after three seconds: corps, tirs as in corps, anim=<clip>, instant=<seconds>',
    exemple: [
      'corps=Dada&tirs=spine&vers=0,1.3,0&distance=1',
      'tirs=spine+c1,thigh.L+c2,upperarm.R+c4&vue=bande&temps=0,0.1,0.3,0.6,1,2,4,8',
    ],
    montrer: async question => {
      const character = await corpsDe(question)
      // The pose is set once, before the shots, and stays still while the blood runs, so the marks
      // remain where they were aimed.
      applyPose(character.bones, question.get('anim') ?? 'idle', Number(question.get('instant')) || 0)
      const cible = cibleDe(character)
      const objet = new Group().add(character.root, cible.group)
      for (const tir of lireTirs(question.get('tirs') ?? 'spine')) marquer(cible, tir)
      const temps = horloge(step => {
        for (const sang of cible.bleeds) sang.update(step)
      })
      // A single picture jumps straight to three seconds. A strip must start from zero: had these
      // seconds already run, its frames up to 3 would all look the same.
      if (question.get('vue') !== 'bande') temps(3)
      return { objet, temps, seul: true, note: `${cible.marks.length} rings, ${cible.bleeds.length} decals` }
    },
  },
  flaque: {
    texte: 'what a wound 0.9 m high leaves on the ground: debit=<mL/s>, secondes=60, pouls=<0 to 1>',
    exemple: ['vue=jeu&distance=2.2&debit=12', 'debit=3&pouls=0'],
    montrer: question => {
      const objet = new Group()
      const pools = new BloodPools(objet)
      const debit = Number(question.get('debit') ?? 12)
      // The rate grows with the flow: 12 mL/s gives 30, and 3 mL/s gives 12. Flow and ref are the
      // same number, so the wound bleeds at its reference rate throughout.
      const gouttes = new DripEmitter(objet, pools, () => objet.position.clone().setY(0.9), {
        flow: () => debit,
        ref: debit,
        rate: 6 + 2 * debit,
        pulse: Number(question.get('pouls') ?? 0.7),
        dir: () => objet.position.clone().set(0, 0, 1),
        max: 160,
      })
      const temps = horloge(step => {
        // Hands over this step's share of blood before the emitter moves on: at 12 mL/s that is
        // 0.2 mL a frame, or 720 mL over the default minute. The pools are updated last, after the
        // emitter has had its turn.
        gouttes.carry(debit * step)
        gouttes.update(step)
        pools.update(step)
      })
      if (question.get('vue') !== 'bande') temps(Number(question.get('secondes') ?? 60))
      return { objet, temps, note: `${pools.pools.length} pools, ${Math.round(pools.ml)} mL` }
    },
  },
  paleur: {
    texte: 'a face that goes pale, from 0 to 1: corps',
    exemple: 'corps=Dada&vue=jeu',
    montrer: async question => {
      const objet = new Group()
      for (const [i, perte] of [0, 0.33, 0.66, 1].entries()) {
        const character = await corpsDe(question)
        installPallor(character).value = perte
        // Centres the four bodies on x = 0, at -0.75, -0.25, 0.25 and 0.75, from no loss on the
        // left to full loss on the right.
        character.root.position.set((i - 1.5) * 0.5, 0, 0)
        objet.add(character.root)
      }
      return { objet, seul: true }
    },
  },
  chapeau: {
    texte: 'head gear that a shot takes off: corps, tirs, fois=<times that it is fired>',
    exemple: 'corps=Dada&vue=bande&temps=0,0.1,0.2,0.3,0.5,0.8,1.2,2',
    montrer: async question => {
      const character = await corpsDe(question)
      applyPose(character.bones, 'idle', 0)
      const cible = cibleDe(character)
      const objet = new Group().add(character.root, cible.group)
      const partis: LooseAccessory[] = []
      // Takes the first shot of the list and leaves the others.
      const [tir] = lireTirs(question.get('tirs') ?? 'head t0 y0.22')
      // Marks come before knockOff, so the shot is traced while the head gear is still in place.
      marquer(cible, tir!)
      // Nothing has moved the body since marquer aimed, so this gives the same direction as the
      // shot that left the marks.
      const { vers } = viser(character, tir!)
      for (const accessory of knockOff(cible, ['mask', 'hat', 'glasses'])) {
        const launch = { dir: vers, k: tir!.c, strength: tir!.f, struck: true, lethal: false }
        // The head's motion is spread last, so where both objects hold the same field, its value
        // wins.
        launchAccessory(accessory, { ...launch, ...headMotion(cible) })
        partis.push(accessory)
      }
      const temps = horloge(step => {
        for (const sang of cible.bleeds) sang.update(step)
        // Pieces and blood advance by the same step, which keeps them together in time on every
        // frame of a strip.
        for (const accessory of partis) accessory.update(step)
      })
      return { objet, temps, seul: true, note: partis.map(({ kind }) => kind).join(', ') }
    },
  },
} satisfies Planche
