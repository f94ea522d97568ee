// Guns on the looking page: alone, in somebody's hands, and on a back.

import {
  Color,
  DirectionalLight,
  Euler,
  Group,
  HemisphereLight,
  Matrix4,
  type Mesh,
  PerspectiveCamera,
  Quaternion,
  Scene,
  Vector3,
} from 'three'
import { buildCharacter } from '../../characters/index'
import { applyPose } from '../../characters/motion/anim'
import { normalizeSpec } from '../../characters/spec'
import type { Character } from '../../characters/types'
import { ramp, saturate } from '../../shared/maths'
import type { Planche } from '../../shared/planche-types'
import { AimRig, FORE_HOLD, handOn, invert } from '../aim'
import { buildRifle } from '../carabine'
import { buildShotgun } from '../fusil'
import { buildBeretta } from '../pistolet'
import { Sling } from '../sling'
import type { GunModel, HandFrame } from '../types'

/**
 * Turns the page's query into exhibits: a bare gun, its atlas picture, a gun in a character's
 * hands, the aimer's view, and the move from back to hands. The last three load a character, put
 * it in the idle pose, then run a closure from aimPistol or drawLongGun that sets gun and arms on
 * top of that pose. What drawLongGun builds once (guns, mounts, rig) is shared by its calls, and
 * each call sets the gun's parent and placement anew.
 */
const GUNS = { pistolet: buildBeretta, fusil: buildShotgun, carabine: buildRifle }

function gunOf(q: URLSearchParams): GunModel {
  const name = q.get('arme') ?? 'pistolet'
  // hasOwn keeps inherited names out: arme=toString would pass an "in" test. An empty arme= is
  // refused too, since only a missing one falls back to pistolet.
  if (!Object.hasOwn(GUNS, name)) throw new Error(`pas d'arme « ${name} »`)
  return GUNS[name as keyof typeof GUNS]()
}

/** A gun as the engine carries it. */
function carried({ model, points }: GunModel) {
  const root = new Group()
  root.name = model.name
  root.add(model)
  // A pump wins over a fore-end; for the shotgun this is (0, 0.026, 0.409) from the grip. The
  // pistol names neither and gets the origin.
  const support = points.pump ?? points.fore ?? new Vector3()
  // Gives the vertices in root's frame, hidden meshes included and shared corners repeated.
  // Multiplying by the inverse of root's world matrix cancels whatever root hangs on, so the
  // matrices are refreshed first.
  const hull = () => {
    const found: Vector3[] = []
    root.updateWorldMatrix(true, true)
    const toRoot = new Matrix4().copy(root.matrixWorld).invert()
    root.traverse(o => {
      const { geometry } = o as Mesh
      if (!geometry) return
      const m = new Matrix4().multiplyMatrices(toRoot, o.matrixWorld)
      const { position } = geometry.attributes
      for (let i = 0; i < position.count; i++) {
        found.push(new Vector3().fromBufferAttribute(position, i).applyMatrix4(m))
      }
    })
    return found
  }
  return { root, muzzle: points.muzzle, bore: points.muzzle.y, butt: points.butt!, support, hull }
}

/**
 * Only the barrel direction is kept exactly. The up direction loses its part along the barrel, and
 * x is y cross z, so the basis is a pure rotation. The two directions must not be parallel, or
 * nothing is left of up.
 */
function frame(pos: number[], barrel: number[], up: number[]): HandFrame {
  const z = new Vector3(...barrel).normalize()
  const y = new Vector3(...up)
  y.addScaledVector(z, -y.dot(z)).normalize()
  const x = new Vector3().crossVectors(y, z)
  return {
    pos: new Vector3(...pos),
    quat: new Quaternion().setFromRotationMatrix(new Matrix4().makeBasis(x, y, z)),
  }
}
/**
 * In the hand bone's frame the barrel runs along −y, tipped toward +z by atan(0.18), about 10
 * degrees. The up vector is already perpendicular: 0.18 − 0.18 = 0.
 */
const PISTOL_GRIP = frame([0.026, -0.058, 0.004], [0, -1, 0.18], [0, 0.18, 1])
const LONG_GRIP = frame([0.03, -0.06, 0], [0, -1, 0.42], [0, 0.42, 1])
/** Dada, or somebody else of the game by file name. */
async function somebody(q: URLSearchParams): Promise<Character> {
  const qui = q.get('qui') ?? 'players/Dada_KZV-HRNWS3'
  const answer = await fetch(`./${qui}.json`)
  return buildCharacter(normalizeSpec(await answer.json()), { detail: 'normal', textureSize: 512 })
}

/**
 * The has() test matters because Number(null) is 0, which would hide the default. A bare kick=
 * therefore counts as 0.
 */
const number = (q: URLSearchParams, name: string, otherwise: number) =>
  q.has(name) ? Number(q.get(name)) : otherwise

/**
 * The gun becomes a child of the right hand, so moving that arm moves it. The closure reads kick,
 * two and stance from the query when it runs.
 */
function aimPistol(man: Character, q: URLSearchParams, target: Vector3) {
  const gun = carried(buildBeretta())
  gun.root.position.copy(PISTOL_GRIP.pos)
  gun.root.quaternion.copy(PISTOL_GRIP.quat)
  man.bones['hand.R'].add(gun.root)
  const left = {
    pos: new Vector3(0.06, 0.004, -0.04),
    quat: new Quaternion().setFromEuler(new Euler(-0.8, 0, 0)),
  }
  const rig = new AimRig(man, gun, left)
  return () =>
    rig.apply(target, 0, number(q, 'kick', 0), 0, {
      two: number(q, 'two', 1),
      stance: number(q, 'stance', 1),
    })
}

/** From the back into the hands: `t` runs from 0 to 1. */
function drawLongGun(man: Character, q: URLSearchParams, target: Vector3) {
  // Whatever is not carabine means the shotgun here, a missing arme included.
  const rifle = q.get('arme') === 'carabine'
  const [shotgun, other] = [carried(buildShotgun()), carried(buildRifle())]
  const sling = new Sling(man)
  // The order counts: add() enters the first gun into the sling's depth grid, so the second comes
  // to rest over it, and its strap gets 5 mm more clearance.
  const mounts = [sling.add(shotgun, 'R'), sling.add(other, 'L')]
  mounts[0].group.add(shotgun.root)
  mounts[1].group.add(other.root)
  const gun = rifle ? other : shotgun
  const mount = mounts[rifle ? 1 : 0]
  // Brings the supporting hand back toward the grip, as +z points to the muzzle: for the shotgun
  // from z 0.409 to 0.349.
  const shift = new Vector3(0, 0, rifle ? -0.04 : -0.06)
  const support = handOn('L', gun.support.clone().add(shift), FORE_HOLD)
  const grip = invert(LONG_GRIP)
  // Where the carrying hand ends up, in the gun's frame. The shotgun is drawn by the right hand,
  // which ends on the grip; the carbine by the left, which ends on the fore-end.
  const held = mount.hand === 'R' ? grip : support
  const hold = mount.hand === 'R' ? new Vector3() : gun.support.clone().add(shift)
  const rig = new AimRig(man)
  const sh = number(q, 'sh', 1)
  return (t: number) => {
    // The path starts from the spine's world matrix, so the pose just set must reach the matrices
    // first.
    man.root.updateMatrixWorld(true)
    // Hangs the gun back at the identity, so an earlier call with a larger t leaves no trace. The
    // arms keep the idle pose.
    if (t <= 0) {
      mount.group.add(gun.root)
      gun.root.position.set(0, 0, 0)
      gun.root.quaternion.identity()
      return
    }
    const pose = rig.longPose(gun, target, 0, number(q, 'kick', 0), 0, {
      sh: sh * saturate(t),
      stance: saturate(t),
      pump: 0,
    })
    const way = mount.path(t, pose, hold)
    // way.a stays 0 until t = 0.47, reaches 0.5 at 0.61 and 1 at 0.75. In that span the hand
    // shifts from its grab on the back to its final hold.
    const blend = ramp(way.a)
    // The blend is made of hand places on the gun; inverted, it gives the gun's place in the hand,
    // which is what a child of the hand bone needs.
    const inHand = invert({
      pos: mount.grab.pos.clone().lerp(held.pos, blend),
      quat: mount.grab.quat.clone().slerp(held.quat, blend),
    })
    man.bones[`hand.${mount.hand}`].add(gun.root)
    gun.root.position.copy(inHand.pos)
    gun.root.quaternion.copy(inHand.quat)
    // The starting pole is written in the spine's directions, mirrored in x for the left hand,
    // then eased toward the one of the aiming pose.
    const spine = man.bones.spine.getWorldQuaternion(new Quaternion())
    const pole = new Vector3(mount.hand === 'R' ? -0.15 : 0.15, 0.8, 0.55).applyQuaternion(spine)
    const right = mount.hand === 'R'
    rig.hold(gun, way.q, way.p, {
      hand: mount.hand,
      pole: pole.lerp(right ? pose.poleR : pose.poleL, blend),
      other: right ? support : grip,
      otherPole: right ? pose.poleL : pose.poleR,
      two: ramp((t - 0.6) / 0.4),
    })
  }
}

export default {
  arme: {
    texte: 'a gun; its parts move with slide, hammer, pump, lift, back',
    exemple: ['arme=pistolet', 'arme=fusil&pump=0.085', 'arme=carabine&back=0.09&lift=1&vue=grand'],
    montrer: q => {
      const gun = gunOf(q)
      // Each gun picks out the values it knows: the pistol slide and hammer, the shotgun pump.
      gun.pose({
        slide: number(q, 'slide', 0),
        hammer: number(q, 'hammer', 0),
        pump: number(q, 'pump', 0),
        lift: number(q, 'lift', 0),
        back: number(q, 'back', 0),
      })
      const objet = new Group().add(gun.model)
      // The model's origin is its grip, so parts reach below zero. The shotgun's butt goes down to
      // −0.139 and ends about 11 mm above the ground.
      gun.model.position.y = 0.15
      return { objet, seul: true }
    },
  },
  atlas: {
    texte: 'the picture that a gun wears',
    exemple: ['arme=pistolet', 'arme=fusil', 'arme=carabine'],
    montrer: q => {
      let image: HTMLCanvasElement | undefined
      gunOf(q).model.traverse(o => {
        const { material } = o as { material?: { map?: { image: HTMLCanvasElement } } }
        // traverse cannot stop early, so ??= keeps the first picture found.
        image ??= material?.map?.image
      })
      return { image: image! }
    },
  },
  tenue: {
    texte: 'a gun in the hands: sh, two, kick; x, y, z of the target',
    exemple: ['arme=pistolet', 'arme=pistolet&two=0', 'arme=fusil', 'arme=fusil&sh=0', 'arme=carabine'],
    montrer: async q => {
      const man = await somebody(q)
      const target = new Vector3(number(q, 'x', 0), number(q, 'y', 1.5), number(q, 'z', 8))
      applyPose(man.bones, 'idle', 0)
      if ((q.get('arme') ?? 'pistolet') === 'pistolet') aimPistol(man, q, target)()
      else drawLongGun(man, q, target)(1)
      return { objet: man.root, seul: true }
    },
  },
  oeil: {
    texte: 'a gun as the one who aims it sees it, at night',
    exemple: ['arme=pistolet', 'arme=fusil', 'arme=carabine'],
    montrer: async q => {
      const man = await somebody(q)
      const target = new Vector3(0, 1.6, 8)
      applyPose(man.bones, 'idle', 0)
      if ((q.get('arme') ?? 'pistolet') === 'pistolet') aimPistol(man, q, target)()
      else drawLongGun(man, q, target)(1)
      man.root.updateMatrixWorld(true)
      const scene = new Scene()
      scene.background = new Color('#0b0f18')
      const lamp = new DirectionalLight('#ffd9a0', 2.2)
      lamp.position.set(-2, 4, -1)
      scene.add(man.root, lamp, new HemisphereLight('#5a7099', '#14161a', 1.6))
      // In front of his face, which hides nothing then.
      const camera = new PerspectiveCamera(58, 16 / 9, 0.02, 50)
      camera.position.copy(man.bones.head.localToWorld(new Vector3(0, 0.2, 0.12)))
      // Looks at a height of 1.15 instead of the target's 1.6, which brings more of what is held
      // below the eyes into view.
      camera.lookAt(target.x, target.y - 0.45, target.z)
      return { scene, camera }
    },
  },
  dos: {
    texte: 'the way of a long gun from the back into the hands',
    exemple: ['arme=fusil', 'arme=carabine', 'arme=fusil&vue=cotes'],
    montrer: async q => {
      const man = await somebody(q)
      const draw = drawLongGun(man, q, new Vector3(0, 1.5, 8))
      // Besides both ends, the instants fall in all four segments of the path, whose borders are
      // 0.17, 0.47 and 0.75.
      return {
        objet: man.root,
        seul: true,
        instants: [0, 0.1, 0.2, 0.35, 0.5, 0.65, 0.8, 1],
        temps: t => {
          // Idle comes first on every call, so the arms start from the same place whatever t was
          // shown before.
          applyPose(man.bones, 'idle', 0)
          draw(t)
          man.root.updateMatrixWorld(true)
        },
      }
    },
  },
} satisfies Planche
