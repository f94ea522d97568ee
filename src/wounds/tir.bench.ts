// What a shot costs the frame in which it falls, and the frames after it: script time only, on real bodies.
import { PerspectiveCamera, Scene, Vector3 } from 'three'
import { applyPose } from '../characters/anim'
import { buildCharacter, prepareSpec } from '../characters/index'
import { randomSpec } from '../characters/random-spec'
import type { Banc, Mesure } from '../shared/banc'
import { viser } from './planche-tirs'
import { ShootMode } from './shoot'
import type { Calibre } from './types'

const STEP = 1 / 60
/**
 * Shared aiming values; tirer replaces the angle and adds the bone for each shot.
 */
const TIR = { c: 1, a: 0, h: 0, s: 0, t: 0.5, x: 0.03, y: 0, n: 1, f: 1 }
/** Frames in which what was put off gets done. */
const SUITE = 90

/**
 * Sorts the given array in place. For an even count it takes the upper of the two middle values:
 * of 18 times, index 9.
 */
const mediane = (temps: number[]) => temps.sort((a, b) => a - b)[temps.length >> 1]!

function corps(graine: string) {
  const character = buildCharacter(prepareSpec(randomSpec(graine)))
  const container = document.createElement('div')
  const stage = {
    scene: new Scene().add(character.root),
    container,
    camera: new PerspectiveCamera(),
    renderer: { domElement: container },
  }
  const shooter = new ShootMode(stage, () => character)
  shooter.sync()
  let t = 0
  /** Milliseconds of one frame, in which `agir` happens before the body is moved on. */
  const image = (agir?: () => void) => {
    // The clock covers posing, the action and the shooter's update, so a quiet frame has a cost
    // too, which is subtracted later.
    const debut = performance.now()
    applyPose(character.bones, 'idle', (t += STEP))
    agir?.()
    shooter.update(STEP)
    return performance.now() - debut
  }
  const tirer = (os: string, angle: number, calibre: Calibre = 1) => {
    const { origine, vers } = viser(character, { ...TIR, os, a: angle })
    shooter.size = calibre
    shooter.fireRay(origine, vers)
  }
  return { character, shooter, image, tirer }
}

type Corps = ReturnType<typeof corps>
/**
 * Each gesture gets the round number, so bone and angle change from round to round. The severing
 * calls severAt directly, which cuts within the measured frame instead of putting it off.
 */
const GESTES: Record<string, (c: Corps, tour: number) => void> = {
  'a pistol shot': ({ tirer }, tour) =>
    tirer(['spine', 'hips', 'thigh.L', 'upperarm.R'][tour % 4]!, tour * 50),
  'a severing': ({ shooter }) =>
    shooter.severAt('arm.L', { bone: 'forearm.L', t: 0.4 }, { dir: new Vector3(0, 0, -1) }),
  'a death': ({ tirer }, tour) => tirer('head', tour * 50, 2),
}

export default {
  ou: 'page',
  async mesurer(): Promise<Mesure[]> {
    const tous = ['banc 1', 'banc 2', 'banc 3'].map(corps)
    const mesures: Mesure[] = []
    // Pools 20 frames from each of the three bodies, 60 times in all, into one median.
    const calme = () => mediane(tous.flatMap(({ image }) => Array.from({ length: 20 }, () => image())))
    // The result is dropped: this run only warms up the code before the baseline is taken.
    calme()
    const repos = calme()
    mesures.push({ nom: 'a quiet frame', valeur: repos, unite: 'ms' })
    for (const [nom, geste] of Object.entries(GESTES)) {
      const pendant: number[] = []
      const apres: number[] = []
      for (let tour = 0; tour < 8; tour++) {
        for (const c of tous) {
          c.shooter.clearMarks()
          // Lets the healing settle, so its cost doesn't count towards the next gesture.
          for (let i = 0; i < 5; i++) c.image()
          const temps = c.image(() => geste(c, tour))
          const suite = Array.from({ length: SUITE }, () => c.image())
          // The first rounds warm the code up.
          if (tour < 2) continue
          pendant.push(temps)
          // Keeps the worst of the 90 following frames. Six counted rounds on three bodies give 18
          // values per list.
          apres.push(Math.max(...suite))
        }
      }
      // Only the pistol shot has an upper limit; the other gestures are just reported.
      const max = nom === 'a pistol shot' ? 8 : undefined
      // This value is the extra cost above a quiet frame, while the next one is the full length of
      // a frame.
      mesures.push({ nom: `${nom}, over a quiet frame`, valeur: mediane(pendant) - repos, unite: 'ms', max })
      mesures.push({ nom: 'the longest frame after it', valeur: mediane(apres), unite: 'ms' })
    }
    for (const { shooter, character } of tous) {
      shooter.dispose()
      character.dispose()
    }
    return mesures
  },
} satisfies Banc
