// The label over each monster of the preview page: who it was, what it lacks, and whether it still stands.
import { type Camera, Vector3 } from 'three'
import type { MissingLimb, MonsterBody } from '../../types'

const LIMB_TEXTS = {
  'arm.L': 'bras gauche coupé',
  'arm.R': 'bras droit coupé',
  'leg.L': 'jambe gauche coupée',
  'leg.R': 'jambe droite coupée',
}
const CUT_TEXTS: Record<string, string> = {
  upperarm: 'au bras',
  forearm: "à l'avant-bras",
  hand: 'au poignet',
  thigh: 'à la cuisse',
  shin: 'au tibia',
}
const ABOVE_HEAD = 0.36

const _at = new Vector3()

function element(name: string, className: string, ...content: (Node | string)[]): HTMLElement {
  const made = Object.assign(document.createElement(name), { className })
  made.append(...content)
  return made
}

/**
 * The bone's side is cut off before the lookup: key `arm.L` with bone `forearm.L` reads "bras
 * gauche coupé à l'avant-bras".
 */
const lossOf = ({ key, bone }: MissingLimb) =>
  element('div', 'gone', `${LIMB_TEXTS[key]} ${CUT_TEXTS[bone.split('.')[0]]}`)

/** Its last element is kept for the monster's state. */
export function makeTag({ seed, spec, missing }: MonsterBody): HTMLElement {
  const name = element('div', '', element('b', '', `#${seed}`), ` ${spec.name.replace(/^Monstre /, '')}`)
  const losses = missing.length ? missing.map(lossOf) : [element('div', '', 'aucun membre manquant')]
  return element('div', 'tag', name, ...losses, element('b', ''))
}

export function placeTag(tag: HTMLElement, { c, shooter }: MonsterBody, camera: Camera): void {
  c.bones.head.getWorldPosition(_at).y += ABOVE_HEAD
  // Projected x and y run from −1 to 1 across the view with y upwards, while CSS counts from the
  // top: x 0 gives 50%, y 0.5 gives 25%.
  const { x, y, z } = _at.project(camera)
  // A depth outside −1 to 1 lies before the near plane, past the far one or behind the camera,
  // where x and y would still give a place on the page.
  tag.hidden = Math.abs(z) > 1
  tag.style.left = `${50 * (x + 1)}%`
  tag.style.top = `${50 * (1 - y)}%`

  const { reactor, limbs } = shooter
  // Death wins over being down; a monster that is neither gets an empty text.
  const text = reactor?.dead ? `mort (${limbs?.last?.death?.cause ?? '?'})` : reactor?.down ? 'à terre' : ''
  const state = tag.lastElementChild!
  // This runs once a frame for each monster, so the text is replaced only when it differs.
  if (state.textContent !== text) state.textContent = text
}
