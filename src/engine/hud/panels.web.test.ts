import { Group, Vector3 } from 'three'
import { beforeEach, expect, test, vi } from 'vitest'
import { Civilians } from '../../creatures/civilians'
import { Horde } from '../../creatures/monsters/horde'
import { TargetRange } from '../level/range'
import { startPlayer } from '../start'
import { createState } from '../state'
import type { Engine } from '../types'
import { Panels } from './panels'

/** The page's elements, and as much of an engine as its panels ask for. */
function stand(): Engine {
  document.documentElement.removeAttribute('data-pret')
  document.body.innerHTML = `<p id="target"></p><p id="note" hidden></p><p id="hit" hidden></p>
    <p id="loading"></p><button id="mon-add"></button><button id="human"></button>
    <span id="mon-count"></span><div id="mon-list"></div>`
  const state = createState()
  const light = () => ({
    position: new Vector3(),
    target: { position: new Vector3() },
    shadow: { camera: { updateProjectionMatrix() {} } },
  })
  const vp = { lights: { key: light(), rim: light(), fill: light() }, setRetro() {}, onFrame: null }
  const engine = { vp, state, world: null, shooter: { size: 2, interior: [] } } as unknown as Engine
  engine.weapons = {
    pistol: { slot: 1, name: 'pistolet', recoilT: 0 },
    rifle: { slot: 3, name: 'carabine à lunette', recoilT: 0, build: () => null! },
  }
  engine.horde = new Horde({} as never)
  engine.civ = new Civilians({ dada: () => null } as never)
  engine.panels = new Panels(engine)
  engine.range = new TargetRange(engine)
  const person = (name: string) => ({ root: new Group(), spec: { name, id: 'KZV-1' } }) as never
  state.dada = person('Dada')
  state.target = person('Luc')
  return engine
}
const text = (id: string) => document.getElementById(id)!.textContent

beforeEach(() => void vi.useFakeTimers())

test('the distance snaps to half metres within the range, and the status line tells all', () => {
  const { state, range, panels } = stand()
  for (const [asked, got] of [
    [7.26, 7.5],
    [40, 15],
    [0, 3],
  ]) {
    range.setDistance(asked)
    expect(state.dist).toBe(got)
    expect(state.target!.root.position.z).toBe(got)
  }
  state.want = 'rifle'
  state.mode = 'holster'
  panels.refreshStatus()
  expect(text('target')).toBe(
    'Cible : Luc (KZV-1) · 3,0 m · arme : carabine à lunette (3) · dans le dos · ' +
      'calibre 2× (pistolet) · lampe non · mur oui · rétro non',
  )
})

test('a note stays for 1.6 s after the last one, and a long one for as long as it takes to read', () => {
  const { panels, range, horde } = stand()
  vi.spyOn(horde, 'alive').mockReturnValue(8)
  const note = document.getElementById('note')!
  panels.showNote('un')
  vi.advanceTimersByTime(1000)
  expect(range.spawnMonster(1)).toBeNull()
  expect(note.textContent).toBe('8 monstres au plus')
  vi.advanceTimersByTime(1500)
  expect(note.hidden).toBe(false)
  vi.advanceTimersByTime(200)
  expect(note.hidden).toBe(true)
  panels.showNote('x'.repeat(86))
  vi.advanceTimersByTime(5000)
  expect(note.hidden).toBe(false)
  vi.advanceTimersByTime(1000)
  expect(note.hidden).toBe(true)
})

test('what the story says at one moment is all there, until the next picture', () => {
  const { panels } = stand()
  const said = (...texts: string[]) => {
    for (const one of texts) panels.addNote(one)
    return text('note')
  }
  expect(said('Pris : Clé', 'Jo : Ça bouge !', 'Pris : Clé')).toBe('Pris : Clé\nJo : Ça bouge !')
  vi.advanceTimersToNextFrame()
  expect(said('Debout')).toBe('Debout')
})

test('the shadow box widens for whoever comes near, and follows Dada when he leaves', () => {
  const { state, range, horde } = stand()
  range.fitLights()
  expect(state.lightHalf).toBe(7)
  const comer = { c: { root: new Group() } }
  comer.c.root.position.set(11, 0, 3.5)
  horde.list.push(comer as never)
  range.refitLights()
  expect(state.lightHalf).toBe(12.5)
  state.dada!.root.position.set(0, 0, -6)
  range.refitLights()
  expect(state.lightAt!.z).toBe(0.5)
})

test('a start that fails is seen, and the map id from the address stays text', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const engine = stand()
  await startPlayer(engine, '<img src=x>')
  expect(text('loading')).toBe('Erreur : carte « <img src=x> » introuvable')
  expect(document.querySelector('img')).toBeNull()
  expect(engine.vp.onFrame).toBeNull()
  expect(document.documentElement.dataset.pret).toBe('')
})
