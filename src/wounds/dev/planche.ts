// The looking page's view of a body under fire: npm run photo -- 'planche.html?quoi=wounds/corps&tirs=spine'
import { Group, PerspectiveCamera, Vector3, type WebGLRenderer } from 'three'
import { applyPose } from '../../characters/motion/anim'
import type { Character, Side } from '../../characters/types'
import type { Planche, Sujet } from '../../shared/planche-types'
import { rngOf } from '../../shared/random'
import { ShootMode } from '../shoot'
import type { CutKey, HitReport } from '../types'
import { chutes, gisants } from './planche-chutes'
import { interieur } from './planche-organes'
import { sang } from './planche-sang'
import { moignons, squelette } from './planche-squelette'
import { corpsDe, gerbe, lireTirs, type Tir, viser } from './planche-tirs'
import { trous } from './planche-trous'

/**
 * Simulated time advances by this fixed amount whatever the real frame rate, which makes a picture
 * repeatable.
 */
const STEP = 1 / 60

function tirer(shooter: ShootMode, character: Character, tir: Tir): (HitReport | null)[] {
  const { origine, vers } = viser(character, tir)
  shooter.setSize(tir.c)
  if (tir.n <= 1) return [shooter.fireRay(origine, vers, tir.f)]
  // The scatter is seeded by bone and second, so the same query gives the same volley each time.
  // Two volleys at one bone in the same second spread alike.
  return shooter.fireRays(origine, gerbe(vers, rngOf(`gerbe ${tir.os} ${tir.s}`), tir.n), tir.f)
}

async function corps(question: URLSearchParams, renderer: WebGLRenderer): Promise<Sujet> {
  const character = await corpsDe(question)
  const objet = new Group().add(character.root)
  const stage = {
    scene: objet,
    container: document.createElement('div'),
    camera: new PerspectiveCamera(),
    renderer,
  }
  const shooter = new ShootMode(stage, () => character)
  shooter.setEnabled(true)
  // Whoever is kept on his feet has all the time he needs.
  if (question.get('debout')) shooter.setBleedSpeed(1)
  const clip = question.get('anim') ?? 'idle'
  // `tirerDus` looks only at the head of the list, so it must be in order of time. Shots of the
  // same second keep the order in which they were written.
  const tirs = lireTirs(question.get('tirs')).sort((a, b) => a.s - b.s)
  const notes: string[] = []
  let t = 0

  const poser = () => applyPose(character.bones, shooter.gait(clip, t), shooter.time(t))
  const tirerDus = () => {
    // `t` is a sum of sixtieths and may fall a hair short of a round number; the small margin
    // keeps a shot at s0.5 from slipping to the next frame. Each shot leaves the list as it is
    // fired.
    while (tirs[0] && tirs[0].s <= t + 1e-6) {
      const tir = tirs.shift()!
      notes.push(`${tir.os} → ${tirer(shooter, character, tir).map(resumer).join(' ')}`)
      if (question.get('debout')) shooter.reactor!.revive()
    }
  }
  // Goes forward only, in whole steps: an earlier time changes nothing. The half step rounds to
  // the nearest frame, so 0.1 s is six steps. Posing comes before shooting, so that the rays meet
  // the body of this frame, and the update last.
  const temps = (secondes: number) => {
    while (t < secondes - STEP / 2) {
      t += STEP
      poser()
      tirerDus()
      shooter.update(STEP)
    }
  }
  shooter.sync()
  poser()
  // Severed before the first shots. The strength `f` becomes the length of the push, which points
  // along -z.
  for (const { os, t: part, f } of lireTirs(question.get('coupe')))
    shooter.severAt(cleDe(os), { bone: os, t: part }, { dir: new Vector3(0, 0, -f) })
  tirerDus()
  // Marks are made in the frame after the shot.
  shooter.update(0)
  character.root.updateMatrixWorld(true)
  temps(Number(question.get('secondes')) || 0)
  // The note is put together here and holds the shots fired up to `secondes`; those fired by later
  // calls of `temps` are not in it.
  return { objet, temps, seul: true, note: notes.join(' · ') }
}

/**
 * Names the whole limb to which a bone belongs: `forearm.R` gives `arm.R`, `shin.L` gives `leg.L`.
 * Expects the head, or a limb bone with its side.
 */
function cleDe(os: string): CutKey {
  const [famille, cote] = os.split('.') as [string, Side]
  if (famille === 'head') return 'neck'
  return `${/arm|hand/.test(famille) ? 'arm' : 'leg'}.${cote}`
}

/**
 * Tells the kinds of report apart by the fields they have, so `loose` and `piece` are tested
 * before the fields of a body hit are read. Death hides the mere fall.
 */
function resumer(report: HitReport | null): string {
  if (!report) return 'rien'
  if ('loose' in report) return report.loose
  if ('piece' in report) return `morceau ${report.piece}`
  return `${report.bone} ${report.through}/${report.segments}${report.dead ? ' mort' : report.down ? ' à terre' : ''}`
}

export default {
  ...sang,
  ...interieur,
  squelette,
  moignons,
  trous,
  chutes,
  gisants,
  corps: {
    texte:
      'a body under fire: corps=<mannequin, name or id>, tirs=<bone> and letters (c calibre, a side°, h above°, s second, t along, x, y, n pellets), coupe=<bone and t> severs, secondes=<n> goes by first, debout=1 keeps it on its feet, anim=<clip>, idle by default',
    exemple: [
      'tirs=spine',
      'tirs=spine+c2+a30,thigh.L+a90&anim=walk&vue=bande',
      'tirs=head+t0+y0.12&chapeau=0&vers=0,1.6,0&distance=0.8',
      'corps=Dada&coupe=forearm.R+t0.5&vue=bande&temps=0,0.1,0.2,0.3,0.5,1,2,4',
    ],
    montrer: corps,
  },
} satisfies Planche
