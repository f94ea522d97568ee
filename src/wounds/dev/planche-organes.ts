// The organs on the looking page: alone, in a translucent body, and through what a shot opened. And the spray.
import { Group, PerspectiveCamera, Vector3, type WebGLRenderer } from 'three'
import { applyPose } from '../../characters/motion/anim'
import type { Genre, Planche } from '../../shared/planche-types'
import { buildOrgans } from '../anatomy/organs'
import { buildSkeletonInterior } from '../anatomy/skeleton'
import { runToEnd } from '../anatomy/slices'
import { setGroundProvider } from '../blood/pools'
import { BloodSpatter } from '../blood/spray'
import { HoleDamage } from '../cutting/holes'
import { BackstopWall } from '../damage/backstop'
import type { InteriorPart } from '../types'
import { corpsDe, lireTirs, viser, voilerPeau } from './planche-tirs'
import { canaux } from './planche-trous'

const organes: Genre = {
  texte:
    'the organs of a body: corps, peau=<0 to 1> shows the skin, os=1 the bones, seul=<names> only those, pli and cote bend the back in radians, tirs opens all',
  exemple: [
    'corps=Dada&vers=0,1.2,0&distance=1.6',
    'corps=Dada&seul=cerveau&vers=0,1.7,0&distance=0.5',
    'corps=Dada&peau=1&os=1&tirs=spine+c4+t0.1,spine+c4+t0.1+x0.04,spine+c4+t0.1+y0.04&vers=0,1.1,0&distance=0.6',
  ],
  montrer: async question => {
    const character = await corpsDe(question)
    // The skeleton is built even when it is not shown, and before the clock starts, so the
    // milliseconds in the note are those of the organs alone.
    const os = runToEnd(buildSkeletonInterior(character))
    const debut = performance.now()
    const parts: InteriorPart[] = buildOrgans(character)
    const duree = performance.now() - debut
    // The bones join the same list, so they pass through the seul filter and are cut by shots like
    // the organs.
    if (question.get('os')) parts.push(...os)
    const objet = new Group().add(character.root)
    const damage = new HoleDamage(character, objet)
    const seul = question.get('seul')
    for (const part of parts) {
      // This looks for the part's name inside the whole text of seul, so any separator between
      // names will do, and a name that is contained in a longer one passes too. A part left out is
      // neither drawn nor given to the damage, yet the note still counts it.
      if (seul && !seul.includes(part.name!)) continue
      objet.add(part.mesh!)
      damage.addInterior(part)
    }
    voilerPeau(character, Number(question.get('peau') ?? 0))
    // A missing angle reads as null, which Number turns into 0, so the back stays straight. The
    // bend comes before canaux so that the shots are worked out on the bent body.
    character.bones.spine!.rotation.set(Number(question.get('pli')), 0, Number(question.get('cote')))
    // Comes after every addInterior and before the holes, so the parts are registered by the time
    // addMany cuts.
    damage.prepare()
    const trous = canaux(character, question.get('tirs'))
    if (trous.length) damage.addMany(trous)
    // Three positions make one triangle, which holds for geometry without an index: 3000 positions
    // are reported as 1000.
    const triangles = parts.map(
      ({ name, mesh }) => `${name} ${mesh!.geometry.attributes.position!.count / 3}`,
    )
    return {
      objet,
      seul: true,
      // The pose is taken straight from t and nothing adds up between calls, so times may be asked
      // for in any order.
      temps: t => {
        const clip = question.get('anim')
        if (clip) applyPose(character.bones, clip, t)
        character.root.updateMatrixWorld(true)
      },
      note: `${triangles.join(', ')} triangles · ${Math.round(duree)} ms`,
    }
  },
}

/** The card takes over only once stains have been drawn: a first spray gives it the time, and is wiped off. */
async function choisirSechage(spatter: BloodSpatter, objet: Group, renderer: WebGLRenderer): Promise<void> {
  spatter.emit({ entry: new Vector3(0, 0.1, 0), exit: null, dir: new Vector3(0, 1, 0) })
  // At most 30 rounds of 0.1, three seconds of spray time, and fewer once the mode leaves
  // 'attente'. If it never does, the view goes on and its note says processor.
  for (let i = 0; i < 30 && spatter.gpu.mode === 'attente'; i++) {
    spatter.update(0.1)
    renderer.render(objet, new PerspectiveCamera())
    // The promise resolves at the browser's next frame. Without this wait the rounds would run in
    // one go and leave the page no time between draws.
    await new Promise(requestAnimationFrame)
  }
  spatter.clear()
}

const gerbe: Genre = {
  texte: 'the spray of shots through a body, and the stains on wall and floor: corps, tirs, calculGPU=0',
  exemple: ['corps=Dada&tirs=spine+c2&vue=bande&temps=0.02,0.05,0.1,0.2,0.4,0.8,3,9'],
  montrer: async (question, renderer) => {
    const character = await corpsDe(question)
    applyPose(character.bones, 'idle', 0)
    const objet = new Group().add(character.root)
    const mur = new BackstopWall(objet)
    mur.set(true, { position: objet.position.clone().set(0, 1.6, 4) }, character)
    // This is set for the pools module as a whole, not for this spatter, so it stays in force
    // after the view is built.
    setGroundProvider(() => 0)
    const spatter = new BloodSpatter(objet, () => [mur.mesh])
    // Must be awaited before the real shots, since it ends by clearing all stains and would wipe
    // theirs too.
    await choisirSechage(spatter, objet, renderer)
    // Every shot is emitted at once, before the clock starts; its own second plays no part here.
    const notes = lireTirs(question.get('tirs') ?? 'spine').map(tir => {
      const { origine, vers } = viser(character, tir)
      // The aimed point lies 3 along the ray. Entry and exit are set 0.13 to either side of it, a
      // fixed depth of 0.26 whatever the body's real thickness. The clones matter because
      // addScaledVector changes the vector it is called on.
      const vise = origine.clone().addScaledVector(vers, 3)
      const { drops, mist, ms } = spatter.emit({
        entry: vise.clone().addScaledVector(vers, -0.13),
        exit: vise.clone().addScaledVector(vers, 0.13),
        dir: vers,
        k: tir.c,
      })
      return `${drops} drops, ${mist} mist, ${ms} ms`
    })
    let t = 0
    return {
      objet,
      seul: true,
      temps: secondes => {
        // Half a frame of slack absorbs rounding: 0.05 takes three steps. The spray cannot be run
        // back, so times must be asked for in rising order.
        for (; t < secondes - 1 / 120; t += 1 / 60) spatter.update(1 / 60)
      },
      note: [...notes, `dried on the ${spatter.gpu.mode === 'gpu' ? 'card' : 'processor'}`].join(' · '),
    }
  },
}

export const interieur = { organes, gerbe } satisfies Planche
