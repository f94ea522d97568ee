// The looking page's view of a body under fire: npm run photo -- 'planche.html?quoi=wounds/corps&tirs=spine'
import { Group, PerspectiveCamera, Vector3, type WebGLRenderer } from 'three'
import { applyPose } from '../characters/anim'
import type { Character } from '../characters/types'
import type { Planche, Sujet } from '../shared/planche-types'
import { makeMannequin } from './mannequin'
import { ShootMode } from './shoot'
import type { HitReport } from './types'

/**
 * Time advances only in whole steps of this length, whatever span `temps` is asked for.
 */
const STEP = 1 / 60

const CORPS = new Map<string, (question: URLSearchParams) => Character | Promise<Character>>([
  ['mannequin', question => makeMannequin({ hat: question.get('chapeau') !== '0' })],
])

/** One shot at a bone: the letters that follow the bone's name, each with a number, and what they mean. */
const LETTRES = {
  /** Calibre, 1 to 4. */
  c: 1,
  /** Degrees around the body: 0 from the front, 90 from its left. */
  a: 0,
  /** Degrees from above. */
  h: 0,
  /** Second at which it is fired. */
  s: 0,
  /** Fraction along the bone. */
  t: 0.5,
  /** Metres beside and above the aim. */
  x: 0,
  y: 0,
  /** Pellets of a volley, spread over a few degrees. */
  n: 1,
  f: 1,
}
type Tir = typeof LETTRES & { os: string }

/** Reads "spine c2 a90,thigh.L s0.5". */
export function lireTirs(texte: string | null): Tir[] {
  if (!texte) return []
  // In an address `+` decodes to a space, so `spine+c2+a30,thigh.L+a90` arrives as two shots whose
  // words are split at blanks. Letters left out keep the values of LETTRES.
  return texte.split(',').map(mots => {
    const [os = '', ...reste] = mots.trim().split(/\s+/)
    const tir: Tir = { ...LETTRES, os }
    for (const mot of reste) {
      const lettre = mot[0] as keyof typeof LETTRES
      // A letter without a number reads as 0, not as its default, since `Number('')` is 0: a bare
      // `t` aims at the joint itself.
      const valeur = Number(mot.slice(1))
      if (!Object.hasOwn(LETTRES, lettre) || Number.isNaN(valeur)) throw new Error(`tir illisible : ${mot}`)
      tir[lettre] = valeur
    }
    return tir
  })
}

function tirer(shooter: ShootMode, character: Character, tir: Tir): (HitReport | null)[] {
  const bone = character.bones[tir.os]
  if (!bone) throw new Error(`pas d'os « ${tir.os} »`)
  // The pose may just have changed, so the matrices of the whole body are renewed before anything
  // is aimed or hit.
  character.root.updateMatrixWorld(true)
  const vise = bone.getWorldPosition(new Vector3())
  const suite = bone.children.find(enfant => 'isBone' in enfant)
  // A bone's position is its joint; the first child bone marks its far end, so t 0.5 aims halfway.
  // Without a child bone, `t` has no effect.
  if (suite) vise.lerp(suite.getWorldPosition(new Vector3()), tir.t)
  const [a, h] = [(tir.a * Math.PI) / 180, (tir.h * Math.PI) / 180]
  // Unit direction of flight: a 0, h 0 gives (0, 0, -1), a shot from +z; a 90 gives (-1, 0, 0),
  // from +x; h 90 points straight down.
  const vers = new Vector3(-Math.sin(a) * Math.cos(h), -Math.sin(h), -Math.cos(a) * Math.cos(h))
  const cote = new Vector3(Math.cos(a), 0, -Math.sin(a))
  vise.addScaledVector(cote, tir.x)
  vise.y += tir.y
  const origine = vise.clone().addScaledVector(vers, -3)
  shooter.setSize(tir.c)
  if (tir.n <= 1) return [shooter.fireRay(origine, vers, tir.f)]
  // Pellets spiral out from the exact line, which the first one keeps. The root spreads them
  // evenly over the disc: for n 4 the offsets are 0, 0.015, 0.021 and 0.026 of the unit direction.
  const gerbe = Array.from({ length: tir.n }, (_, i) => {
    const angle = i * 2.39996
    const ecart = 0.03 * Math.sqrt(i / tir.n)
    const dir = vers.clone().addScaledVector(cote, Math.cos(angle) * ecart)
    dir.y += Math.sin(angle) * ecart
    return dir.normalize()
  })
  return shooter.fireRays(origine, gerbe, tir.f)
}

async function corps(question: URLSearchParams, renderer: WebGLRenderer): Promise<Sujet> {
  const faire = CORPS.get(question.get('corps') ?? 'mannequin')
  if (!faire) throw new Error(`corps : ${[...CORPS.keys()].join(', ')}`)
  const character = await faire(question)
  const objet = new Group().add(character.root)
  const stage = {
    scene: objet,
    container: document.createElement('div'),
    camera: new PerspectiveCamera(),
    renderer,
  }
  const shooter = new ShootMode(stage, () => character)
  shooter.setEnabled(true)
  const clip = question.get('anim')
  // `tirerDus` looks only at the head of this queue, so it must be in order of time. Shots of the
  // same second keep the order in which they were written.
  const tirs = lireTirs(question.get('tirs')).sort((a, b) => a.s - b.s)
  const notes: string[] = []
  let t = 0

  const poser = () => {
    if (clip) applyPose(character.bones, shooter.gait(clip, t), shooter.time(t))
  }
  const tirerDus = () => {
    // The margin absorbs the rounding that builds up when STEP is added again and again; otherwise
    // a shot could come a step late.
    while (tirs[0] && tirs[0].s <= t + 1e-6) {
      const tir = tirs.shift()!
      notes.push(`${tir.os} → ${tirer(shooter, character, tir).map(resumer).join(' ')}`)
    }
  }
  const temps = (secondes: number) => {
    // Stops at the step nearest to `secondes`; an earlier time than `t` changes nothing, as time
    // cannot run back.
    while (t < secondes - STEP / 2) {
      t += STEP
      // Pose first, then fire, so that a shot meets the body as it stands at this moment.
      poser()
      tirerDus()
      shooter.update(STEP)
    }
  }
  poser()
  // Shots at second 0, the default, are fired before `temps` is ever called.
  tirerDus()
  // Marks are made in the frame after the shot.
  shooter.update(0)
  character.root.updateMatrixWorld(true)
  return { objet, temps, seul: true, note: notes.join(' · ') }
}

/**
 * One hit in short, such as `spine 2/8 mort`; death hides a mere fall, and a ray that yields no
 * report gives `rien`.
 */
function resumer(report: HitReport | null): string {
  if (!report) return 'rien'
  if ('loose' in report) return report.loose
  if ('piece' in report) return `morceau ${report.piece}`
  return `${report.bone} ${report.through}/${report.segments}${report.dead ? ' mort' : report.down ? ' à terre' : ''}`
}

export default {
  corps: {
    texte:
      'a body under fire: tirs=<bone> and letters (c calibre, a side°, h above°, s second, t along, x, y, n pellets), anim=<clip>',
    exemple: [
      'tirs=spine',
      'tirs=spine+c2+a30,thigh.L+a90&anim=walk&vue=bande',
      'tirs=head+t0+y0.12&chapeau=0&vers=0,1.6,0&distance=0.8',
    ],
    montrer: corps,
  },
} satisfies Planche
