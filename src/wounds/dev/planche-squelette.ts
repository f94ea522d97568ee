// The skeleton on the looking page: alone, in a translucent body, through a channel, and in stumps.
import { type BufferGeometry, Group, Mesh, MeshLambertMaterial, SphereGeometry, type Vector3 } from 'three'
import { applyPose } from '../../characters/motion/anim'
import type { Character } from '../../characters/types'
import type { Genre } from '../../shared/planche-types'
import { buildSkeletonInterior, skeletonCavities } from '../anatomy/skeleton'
import { Z } from '../anatomy/skeleton-layout'
import { runToEnd } from '../anatomy/slices'
import { cutMaterial, cutPlaneAt, freshStumpCap, oldStumpCap, oldStumpMaterial } from '../cutting/cutplane'
import { clipByPlanes } from '../cutting/cutting'
import { HoleDamage } from '../cutting/holes'
import type { InteriorPart } from '../types'
import { corpsDe, voilerPeau } from './planche-tirs'
import { canaux } from './planche-trous'

/** Ellipsoids where the organs will lie. */
function creux(character: Character): Group {
  const { skull, thorax, belly } = skeletonCavities(character)
  // A sphere of radius 1 is stretched by `radii`, so each component of that vector is a half-axis
  // of the ellipsoid. Depth writing is off so that a cavity drawn first does not blot out one
  // lying behind it.
  const boule = (center: Vector3, radii: Vector3, color: string) => {
    const mesh = new Mesh(
      new SphereGeometry(1, 16, 12),
      new MeshLambertMaterial({ color, transparent: true, opacity: 0.6, depthWrite: false }),
    )
    mesh.position.copy(center)
    mesh.scale.copy(radii)
    return mesh
  }
  const [gauche, droit] = thorax.lungs
  return new Group().add(
    boule(skull.center, skull.radii, '#e0a0a8'),
    boule(gauche.center, gauche.radii, '#d06050'),
    boule(droit.center, droit.radii, '#d06050'),
    boule(belly.center, belly.radii, '#c0a040'),
  )
}

export const squelette: Genre = {
  texte:
    'the bones of a body: corps, peau=<0 to 1> shows the skin over them, tirs as above cut both, creux=1 shows the cavities, anim=<clip>',
  exemple: [
    'corps=Dada',
    'corps=Dada&peau=0.35',
    'corps=Dada&creux=1',
    'corps=Dada&tirs=thigh.L+c3&peau=1&vers=0.1,0.75,0&distance=0.6',
  ],
  montrer: async question => {
    const character = await corpsDe(question)
    // The clock starts once the body is loaded, so the figure in the note covers the building of
    // the bones alone.
    const debut = performance.now()
    const [os] = runToEnd(buildSkeletonInterior(character)) as [InteriorPart]
    const duree = performance.now() - debut
    const objet = new Group().add(character.root, os.mesh!)

    // Without `peau` the value is 0 and the skin disappears; 0.35 draws it at that opacity; from 1
    // up its material is left untouched.
    voilerPeau(character, Number(question.get('peau') ?? 0))
    // The rays meet the body as it was built, since `anim` only takes hold when `temps` is called.
    const trous = canaux(character, question.get('tirs'))
    if (trous.length) {
      const damage = new HoleDamage(character, objet)
      // The bones must be known to the damage before it is prepared and the channels added, or the
      // shots would open the skin alone.
      damage.addInterior(os)
      damage.prepare()
      damage.addMany(trous)
    }
    // The ellipsoids hang on the group and on no bone: they stay where they were measured while a
    // clip moves the body.
    if (question.get('creux')) objet.add(creux(character))
    return {
      objet,
      seul: true,
      temps: t => {
        const clip = question.get('anim')
        if (clip) applyPose(character.bones, clip, t)
        character.root.updateMatrixWorld(true)
      },
      note: `${os.mesh!.userData.triangles} triangles of bone · ${Math.round(duree)} ms`,
    }
  },
}

const MEMBRES = ['upperarm.L', 'forearm.L', 'hand.L', 'thigh.L', 'shin.L', 'foot.L']

export const moignons: Genre = {
  texte: 'the stump of every limb, fresh above and healed below: corps, t=<place of the cut along each>',
  exemple: ['corps=Dada&vue=grand&taille=1500x560&hauteur=0', 'corps=Kevin&t=0.9&vue=grand&angle=35'],
  montrer: async question => {
    const character = await corpsDe(question)
    const { geometry: peau, material } = character.mesh
    const os = runToEnd(buildSkeletonInterior(character))[0]!.mesh!
    const t = Number(question.get('t') ?? 0.5)
    const objet = new Group()
    for (const [i, membre] of MEMBRES.entries()) {
      const cut = cutPlaneAt(character, membre, t)
      // Cuts out the slice of limb that ends at the cut: the inner call keeps what lies beyond `t
      // - 0.3`, the outer one what lies before `t`. With t=0.5 that is the stretch from 0.2 to
      // 0.5.
      const bout = (entier: BufferGeometry) =>
        clipByPlanes(clipByPlanes(entier, [cutPlaneAt(character, membre, t - 0.3)], true), [cut])
      for (const [y, chair] of [
        [0.5, new Mesh(freshStumpCap(cut, peau, [os.geometry], 1), cutMaterial())],
        [0.25, new Mesh(oldStumpCap(cut, peau, [os.geometry]), oldStumpMaterial())],
      ] as const) {
        const moignon = new Group().add(
          chair,
          new Mesh(bout(peau), material),
          new Mesh(bout(os.geometry), os.material),
        )
        // Brings the cut's point `C` to the group's origin, so that the turn below pivots on the
        // wound and the grid position is that of the wound itself.
        for (const maille of moignon.children) maille.position.sub(cut.C)
        // Every limb points its own way; turning each cut's normal onto Z makes all the caps face
        // alike.
        moignon.quaternion.setFromUnitVectors(cut.n, Z)
        // One column for each limb, 0.23 apart: the upper arm stands at x = 0, the foot at 1.15.
        moignon.position.set(0.23 * i, y, 0)
        objet.add(moignon)
      }
    }
    return { objet, seul: true }
  },
}
