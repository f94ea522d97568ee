// Talking to somebody: what he says this time and what comes of it, and who moves while the pages turn. What comes of
// it is stored before the first page.
import { rotateBoneByEuler } from '../../creatures/bones'
import { stillPose } from '../../creatures/people'
import type { PositionXZ } from '../../creatures/types'
import { angleDelta, ramp, saturate } from '../../shared/maths'
import { placeOf, shownPlaces } from '../../world/geo'
import { translate } from '../etat/langue'
import { hasItem, saveCurrentGame } from '../etat/partie'
import { pagesDe, replique } from '../interface/pages'
import type { Jeu, MapNpc } from '../types'
import { noterDeparts } from './gens'
import { shortName } from './gens-noms'
import { capVers } from './presence'

/** Seconds in which Dada's head starts and stops moving. */
const HOCHEMENT = 0.25
/** Seconds without a wound after a text that turned the view away from whoever was after him. */
const REPRISE = 2
/** Radians to both sides of the view within which somebody stands before Dada anyway. */
const EN_VUE = 1
/** Seconds in which who runs off as he speaks still faces Dada. */
const ADIEU = 1

/** What is remembered of a person: his first text was said; he was healed; his second text was said; his gift made. */
type Souvenir = '' | ':soigné' | ':avec' | ':donné'

/** Something new, for the mark over his head and for his greeting. */
export function aDire(jeu: Jeu, p: MapNpc): boolean {
  const { behavior, soin, texte } = p.o
  if (behavior !== 'parle') return false
  if (doitUnCadeau(jeu, p) || (soin && jeu.p.soins >= 1 && !sait(jeu, p, ':soigné'))) return true
  return (!!texte && !sait(jeu, p, '')) || (apporte(jeu, p) && !sait(jeu, p, ':avec'))
}

/** Ends when the talk and its effects are over. */
export async function parler(jeu: Jeu, p: MapNpc): Promise<void> {
  const { o } = p
  const texte = (o.soin ? proposDuBlesse(jeu, p) : propos(jeu, p)) ?? ''
  if (o.compte && !o.emmene && sait(jeu, p, ':avec')) {
    jeu.p.sauves = [...new Set([...(jeu.p.sauves ?? []), o.name ?? ''])]
  }
  const route = o.fuite && sait(jeu, p, o.requis ? ':avec' : '') ? routeDe(o.fuite) : []
  const annoncer = avantLeTexte(jeu, () => {
    noterDeparts(jeu, [{ p, route }])
    if (doitUnCadeau(jeu, p)) {
      retenir(jeu, p, ':donné')
      jeu.donner(o.donne!)
    }
    if (o.emmene && !jeu.escorte.has(p)) jeu.escorte.prendre(p)
    saveCurrentGame(jeu.p)
  })
  if (stillPose(p) === 'attaché') {
    jeu.P.state.people?.free(p)
    p.routine = { kind: 'still', pose: 'debout' }
  }

  const dit = translate(texte)
  const signe = pagesDe(dit).some(page => replique(page).qui)
  try {
    await jeu.dire(dit, { qui: signe ? null : shortName(o), avec: p })
  } finally {
    annoncer()
    if (route.length) jeu.scatter([{ p, route }])
  }
}

/** Does the deed at once. What it would show and sound comes when the answer is called, after a text. */
export function avantLeTexte(jeu: Jeu, deed: () => void): () => void {
  const { P } = jeu
  const { note } = P
  const suite: (() => void)[] = []
  jeu.apresTexte = suite
  P.note = texte => void suite.push(() => P.note(texte))
  try {
    deed()
  } finally {
    P.note = note
    jeu.apresTexte = null
  }
  return () => {
    for (const montrer of suite) montrer()
  }
}

/** Shows a text in the dialogue box; each page's speaker turns to Dada and talks, in the picture, and the others listen. */
export async function dire(
  jeu: Jeu,
  text: string,
  { qui = null, avec = null, montre = '', surPage }: Parameters<Jeu['dire']>[1] = {},
): Promise<void> {
  const { life, state } = jeu.P
  const { people: gens } = state
  const { root, bones } = jeu.P.dada
  const presents = new Set(avec ? [avec] : [])
  const head = { avant: bones.head.quaternion.clone(), t: 0, parle: false, w: 0 }
  const pages = montre.split('|')
  // Whom a page names stays in the picture before the door that another shows.
  const nommes = pages.map(page => jeu.who(page)).filter(p => p !== null && p !== 'dada')
  const cast = nommes.map(({ c }) => c)
  const lieux = shownPlaces(montre).map(lieu => lieu && { ...lieu, cast })
  let vu = lieux[0]
  const onPage = (nom: string, page: number) => {
    surPage?.(page)
    // Not once a hand has turned the view away.
    if (state.shown === vu) state.shown = vu = lieux[page] ?? vu
    const orateur = jeu.who(nom ?? '')
    head.parle = orateur === 'dada'
    if (orateur && orateur !== 'dada') {
      presents.add(orateur)
      // Whoever speaks up on the way speaks of what lies ahead: from behind, he doesn't draw the view away from it, unless
      // the page names him.
      const nomme = state.shown === vu && orateur === jeu.who(pages[page] ?? '')
      state.talk = avec || nomme || (!montre && enVue(jeu, orateur)) ? orateur.c : null
    } else if (montre) state.talk = null
    for (const p of presents) {
      const fuite = p.routine.kind === 'flee' ? p.routine : null
      // He is on his way already.
      if (fuite?.t) continue
      gens?.talk(p, null, root.position, p === orateur)
      if (fuite && p.talk) p.talk.until = p.talk.t + ADIEU
    }
  }
  if (avec) gens?.talk(avec, null, root.position, false)
  state.talk = avec?.c
  state.shown = vu
  jeu.montre = lieux.some(Boolean)
  jeu.head = head
  try {
    await jeu.ui.texte(translate(text), { qui, onPage })
  } finally {
    for (const p of presents) gens?.quiet(p)
    bones.head.quaternion.copy(head.avant)
    jeu.head = null
    state.talk = null
    state.shown = null
    if (jeu.montre) life.safe = Math.max(life.safe, REPRISE)
    jeu.montre = false
  }
}

function enVue(jeu: Jeu, { x, z }: PositionXZ): boolean {
  return Math.abs(angleDelta(jeu.P.state.camYaw, capVers(jeu, x, z))) < EN_VUE
}

/** In place of the engine's frame while a dialogue is open. */
export function talkFrame({ P, head }: Jeu, step: number): void {
  const { bones, root } = P.dada
  P.state.people?.update(step)
  // Under the nod he has his pose, or what he had when nothing poses him.
  if (head) bones.head.quaternion.copy(head.avant)
  P.talkFrame(step)
  if (!head) return
  head.avant.copy(bones.head.quaternion)
  head.t += step
  head.w = saturate(head.w + (head.parle ? step : -step) / HOCHEMENT)
  const { t } = head
  const s = ramp(head.w)
  rotateBoneByEuler(
    bones.head,
    s * (0.07 * Math.sin(5.3 * t) + 0.04 * Math.sin(8.9 * t + 1)),
    s * 0.08 * Math.sin(1.7 * t),
    s * 0.035 * Math.sin(3.1 * t + 2),
  )
  root.updateMatrixWorld()
}

/** "x,y" of the map between ";" or ">"; what is no point is left out. */
export function routeDe(fuite: string): PositionXZ[] {
  return fuite.split(/[;>]/).flatMap(point => placeOf(point) ?? [])
}

function proposDuBlesse(jeu: Jeu, p: MapNpc): string | undefined {
  const { texte, redit, avec } = p.o
  if (sait(jeu, p, ':soigné')) return dernierePage(avec) || redit || texte
  if (jeu.p.soins >= 1) {
    jeu.p.soins--
    retenir(jeu, p, ':soigné', '')
    jeu.P.note(translate('First Aid Kit utilisé'))
    jeu.son.soin()
    return avec || texte
  }
  if (!texte || sait(jeu, p, '')) return redit || texte
  retenir(jeu, p, '')
  return texte
}

function propos(jeu: Jeu, p: MapNpc): string | undefined {
  const { texte, redit, avec, intro } = p.o
  const inconnu = !!texte && !sait(jeu, p, '')
  if (apporte(jeu, p)) {
    if (sait(jeu, p, ':avec')) return dernierePage(avec)
    retenir(jeu, p, ':avec', '')
    return intro && inconnu ? `${translate(texte)}|${translate(avec)}` : avec
  }
  if (!inconnu) return redit || texte || avec
  retenir(jeu, p, '')
  return texte
}

/** He has said what he was there to say, and hasn't handed over what he has. */
function doitUnCadeau(jeu: Jeu, p: MapNpc): boolean {
  const { donne, soin, requis } = p.o
  return !!donne && !sait(jeu, p, ':donné') && sait(jeu, p, soin ? ':soigné' : requis ? ':avec' : '')
}

/** Dada carries what the person waits for. */
function apporte({ p: partie }: Jeu, { o }: MapNpc): boolean {
  return !!o.requis && !!o.avec && hasItem(partie, o.requis)
}

function dernierePage(texte = ''): string | undefined {
  return pagesDe(translate(texte)).at(-1)
}

function sait({ p: partie, carte }: Jeu, { o }: MapNpc, souvenir: Souvenir): boolean {
  return !!partie.faits[`${carte}:${o.id}${souvenir}`]
}

function retenir({ p: partie, carte }: Jeu, { o }: MapNpc, ...souvenirs: Souvenir[]): void {
  for (const souvenir of souvenirs) partie.faits[`${carte}:${o.id}${souvenir}`] = true
}
