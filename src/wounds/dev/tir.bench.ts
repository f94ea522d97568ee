// What a shot costs the frame in which it falls, and the frames after it: script time only, on real bodies.
import { PerspectiveCamera, Scene, Vector3 } from 'three'
import { buildCharacter, prepareSpec } from '../../characters/index'
import { applyPose } from '../../characters/motion/anim'
import { randomSpec } from '../../characters/random-spec'
import type { Banc, Mesure } from '../../shared/banc'
import { rngOf } from '../../shared/random'
import { ShootMode } from '../shoot'
import { CHEVROTINE, gerbe, TIR, type Tir, viser } from './planche-tirs'

const STEP = 1 / 60
/** Frames in which what was put off gets done. */
const SUITE = 90
/** The page's clock counts tenths of a millisecond: quiet frames are timed by so many together. */
const CALMES = 500
const TOURS = 8
/** The first rounds warm the code up. */
const CHAUFFE = 2
/** Bodies that are shot once and thrown away. */
const NEUFS = 5

/**
 * Sorts the array it is given in place. For an even count it takes the upper of the two middle
 * values: of 18, the tenth smallest.
 */
const mediane = (temps: number[]) => temps.sort((a, b) => a - b)[temps.length >> 1]!

function chrono(travail: () => void): number {
  const debut = performance.now()
  travail()
  return performance.now() - debut
}

/**
 * One body with its own shooter, clock and seeded chance. Nothing is drawn: frames are advanced by
 * hand through `image`, so the timings hold script work alone.
 */
class Corps {
  private readonly character
  readonly shooter
  private readonly hasard
  private t = 0

  constructor(graine: string) {
    this.character = buildCharacter(prepareSpec(randomSpec(graine)))
    this.hasard = rngOf(graine)
    const container = document.createElement('div')
    const scene = new Scene().add(this.character.root)
    // An object with just a `domElement` stands in for the renderer.
    const stage = { scene, container, camera: new PerspectiveCamera(), renderer: { domElement: container } }
    this.shooter = new ShootMode(stage, () => this.character)
    this.shooter.sync()
  }

  /** One frame, in which `agir` happens before the body is moved on. */
  image(agir?: () => void): void {
    // The pose is set before the deed, so a shot is aimed at the body of the current frame.
    applyPose(this.character.bones, 'idle', (this.t += STEP))
    agir?.()
    this.shooter.update(STEP)
  }

  attendre(images: number): void {
    for (let i = 0; i < images; i++) this.image()
  }

  tirer(tir: Partial<Tir> & { os: string }): void {
    const { origine, vers } = viser(this.character, { ...TIR, ...tir })
    this.shooter.setSize(tir.c ?? 1)
    // A miss stops the bench: it would cost little and pull the median down unnoticed.
    if (!this.shooter.fireRay(origine, vers)) throw new Error(`banc : ${tir.os} manqué`)
  }

  decharger(angle: number): void {
    const { origine, vers } = viser(this.character, { ...TIR, os: 'spine', a: angle })
    this.shooter.size = CHEVROTINE.calibre
    const touches = this.shooter.fireRays(origine, gerbe(vers, this.hasard), CHEVROTINE.force)
    // Single pellets may miss, but a volley that hits nothing is refused.
    if (!touches.some(Boolean)) throw new Error('banc : décharge manquée')
  }

  dispose(): void {
    this.shooter.dispose()
    this.character.dispose()
  }
}

interface Geste {
  nom: string
  agir: (corps: Corps, tour: number) => void
  max?: number
}
const PISTOLET: Geste = {
  nom: 'a pistol shot',
  // Bone and angle change with the round, so that no two rounds repeat a shot: round 5 hits the
  // hips from 250 degrees.
  agir: (corps, tour) =>
    corps.tirer({ os: ['spine', 'hips', 'thigh.L', 'upperarm.R'][tour % 4]!, a: tour * 50, x: 0.03 }),
  max: 8,
}
const GESTES: Geste[] = [
  PISTOLET,
  {
    nom: 'a severing',
    agir: ({ shooter }) =>
      shooter.severAt('arm.L', { bone: 'forearm.L', t: 0.4 }, { dir: new Vector3(0, 0, -1) }),
  },
  {
    nom: 'a death',
    agir: (corps, tour) => {
      corps.tirer({ os: 'head', a: tour * 50, c: 2, t: 0, y: 0.14 })
      // Makes sure that a death was really measured and not just a wound.
      if (!corps.shooter.limbs!.last!.dead) throw new Error('banc : il vit encore')
    },
    max: 12,
  },
  { nom: 'a shotgun blast from 3 m', agir: (corps, tour) => corps.decharger(tour * 50), max: 12 },
]

/** Milliseconds of the frame of a deed, and of the longest after it. */
function essayer(corps: Corps, { agir }: Geste, tour: number): [pendant: number, apres: number] {
  // A few untimed frames first, so that leftovers of the previous trial weigh less on the measured
  // one.
  corps.attendre(5)
  const pendant = chrono(() => corps.image(() => agir(corps, tour)))
  // Each following frame is timed singly and the worst one kept; a mean over 90 frames would hide
  // a single hitch.
  return [pendant, Math.max(...Array.from({ length: SUITE }, () => chrono(() => corps.image())))]
}

export default {
  ou: 'page',
  async mesurer(): Promise<Mesure[]> {
    const tous = ['banc 1', 'banc 2', 'banc 3'].map(graine => new Corps(graine))
    const calme = () => mediane(tous.map(corps => chrono(() => corps.attendre(CALMES)) / CALMES))
    // The first result is thrown away: this run only warms up the code of a quiet frame.
    calme()
    const repos = calme()
    const mesures: Mesure[] = [{ nom: 'a quiet frame', valeur: repos, unite: 'ms' }]
    // The frame of the deed is given less the quiet frame, the longest one after it in full, so
    // the two values cannot be compared directly.
    const noter = ({ nom, max }: Geste, essais: [number, number][]) =>
      mesures.push(
        {
          nom: `${nom}, over a quiet frame`,
          valeur: mediane(essais.map(e => e[0])) - repos,
          unite: 'ms',
          max,
        },
        { nom: 'the longest frame after it', valeur: mediane(essais.map(e => e[1])), unite: 'ms' },
      )

    for (const geste of GESTES) {
      // Each round goes through all three bodies. Of 8 rounds the first 2 are dropped, which
      // leaves 18 trials for the medians.
      const tours = Array.from({ length: TOURS }, (_, tour) =>
        tous.map(corps => {
          corps.shooter.clearMarks()
          return essayer(corps, geste, tour)
        }),
      )
      noter(geste, tours.slice(CHAUFFE).flat())
    }
    for (const corps of tous) corps.dispose()

    // The code is warm by now, so what these trials add is the work a body needs at its first
    // shot. Building it falls outside the timing.
    const premiers = Array.from({ length: NEUFS }, (_, tour) => {
      const corps = new Corps(`banc neuf ${tour}`)
      const essai = essayer(corps, PISTOLET, tour)
      corps.dispose()
      return essai
    })
    noter({ ...PISTOLET, nom: "a body's very first pistol shot" }, premiers)
    return mesures
  },
} satisfies Banc
