import { Group, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { essaiItem } from '../../creatures/dev/essai-gens'
import { whole } from '../../creatures/dev/essai-horde'
import type { InteriorFloor, MapItem } from '../../world/types'
import { essaiGens } from '../dev/essai-gens'
import { allies, follow, gonePeople, greet, presence } from './gens'
import { exclam } from './gens-marques'
import { shortName } from './gens-noms'
import { parler, routeDe } from './gens-parole'
import { allyFire } from './gens-tir'

const BADGE = { nom: 'Badge', sorte: 'objet', texte: '' }

async function devant(fields: Partial<MapItem>) {
  const essai = await essaiGens([essaiItem('p', 50, 52, { name: 'Dr. Marsh', behavior: 'parle', ...fields })])
  const [p] = essai.gens.list
  const ecouter = async () => {
    await parler(essai.jeu, p)
    return essai.journal.pages.splice(0).join(' ')
  }
  return { ...essai, p, ecouter }
}

test('the wounded asks, is healed for one kit, gives, and then only repeats his last words', async () => {
  const { jeu, p, journal, ecouter } = await devant({
    soin: 'oui',
    texte: 'aïe',
    redit: 'vite',
    avec: 'merci|allez',
    donne: 'Clé',
  })
  jeu.p.soins = 0
  expect([await ecouter(), await ecouter(), jeu.aDire(p), journal.dons]).toEqual(['aïe', 'vite', false, []])
  jeu.p.soins = 2
  expect(jeu.aDire(p)).toBe(true)
  expect([await ecouter(), await ecouter(), jeu.p.soins, journal.dons]).toEqual([
    'merci allez',
    'allez',
    1,
    ['Clé'],
  ])
})

test('who waits for a thing gives, counts as saved and runs off only once he has seen it', async () => {
  const histoire = {
    texte: 'qui ?',
    requis: 'badge',
    avec: 'ah|adieu',
    intro: true,
    donne: 'Clé',
    compte: 'oui',
  }
  const { jeu, p, journal, ecouter, vivre } = await devant({
    ...histoire,
    pose: 'attaché',
    fuite: '50,55 > 55,55',
  })
  expect([await ecouter(), journal.dons, jeu.p.sauves, p.ropes]).toEqual(['qui ?', [], undefined, null])
  expect(p.routine).toEqual({ kind: 'still', pose: 'debout' })
  jeu.p.objets.push(BADGE)
  expect([await ecouter(), journal.dons, jeu.p.sauves]).toEqual(['ah adieu', ['Clé'], ['Dr. Marsh']])
  vivre(1, () => presence(jeu))
  expect(p.gone).toBeFalsy()
  vivre(4, () => presence(jeu))
  expect([p.gone, jeu.who('Marsh'), jeu.p.faits['essai:parti:p']]).toEqual([true, null, true])

  const autre = await devant(histoire)
  autre.jeu.p.objets.push(BADGE)
  expect([await autre.ecouter(), await autre.ecouter()]).toEqual(['qui ? ah adieu', 'adieu'])
})

test('who was cut short by an older version of the game hands over his gift the next time', async () => {
  const { jeu, p, journal, ecouter } = await devant({
    texte: 'qui ?',
    requis: 'badge',
    avec: 'ah',
    donne: 'Clé',
  })
  jeu.p.objets.push(BADGE)
  Object.assign(jeu.p.faits, { 'essai:p': true, 'essai:p:avec': true })
  expect(jeu.aDire(p)).toBe(true)
  expect([await ecouter(), await ecouter(), journal.dons, jeu.aDire(p)]).toEqual(['ah', 'ah', ['Clé'], false])
})

test('names lose their titles, and routes what is no point', () => {
  const noms = ['Special Agent Dana Reyes', 'Master Sgt. Brody', 'Drew', '']
  expect(noms.map(name => shortName({ name, role: 'garde' }))).toEqual([
    'Dana Reyes',
    'Brody',
    'Drew',
    'garde',
  ])
  expect(routeDe('1,2; x,3 > 4.5, 6;7,;')).toEqual([
    { x: 1, z: 2 },
    { x: 4.5, z: 6 },
  ])
})

test("each page's speaker is the nearest who answers to the name, and he alone talks", async () => {
  const { jeu, gens } = await essaiGens([
    essaiItem('loin', 50, 85, { name: 'Eli Brenner' }),
    essaiItem('kevin', 55, 50, { name: 'Kévin Dawson' }),
    essaiItem('garde', 50, 60, { name: 'Pvt. Cole', tenue: 'garde armé' }),
  ])
  const [, kevin, garde] = gens.list
  expect(['Kevin', 'Soldat', 'Shérif Dada', 'Eli', 'Dr'].map(nom => jeu.who(nom))).toEqual([
    kevin,
    garde,
    'dada',
    null,
    null,
  ])
  const parlent: unknown[] = []
  jeu.ui.texte = async (_texte, { onPage } = {}) => {
    for (const nom of ['Kevin', 'Garde', 'Dada']) {
      onPage!(nom, 0)
      parlent.push([!!kevin.talk?.speak, !!garde.talk?.speak, jeu.head!.parle])
    }
    throw new Error('fermé')
  }
  await expect(jeu.dire('…')).rejects.toThrow('fermé')
  expect(parlent).toEqual([
    [true, false, false],
    [false, true, false],
    [false, false, true],
  ])
  expect([kevin.talk!.on, garde.talk!.on, jeu.head]).toEqual([false, false, null])
})

test('each page shows what it speaks of, until a hand turns the view away', async () => {
  const { jeu } = await essaiGens([])
  const { state } = jeu.P
  const vus: unknown[] = []
  jeu.ui.texte = async (_texte, { onPage } = {}) => {
    for (let page = 0; page < 4; page++) {
      onPage!('', page)
      vus.push(state.shown && [state.shown.x, state.shown.z])
      if (page === 2) state.shown = null
    }
  }
  await jeu.dire('…', { montre: '1,2||5,6,7|8,9' })
  await jeu.dire('…', { montre: '|3,4' })
  expect(vus).toEqual([[1, 2], [1, 2], [5, 6], null, null, [3, 4], [3, 4], null])
  expect(state.shown).toBeNull()
  expect(jeu.P.life.safe, 'while the view comes back').toBeGreaterThan(1)
})

test('a page may show somebody, and who runs off as he speaks says so to Dada first', async () => {
  const { jeu, gens, vivre, dada } = await essaiGens([essaiItem('kevin', 50, 53, { name: 'Kevin Dawson' })])
  const [kevin] = gens.list
  const vus: unknown[] = []
  const loin = () => Math.round(kevin.z - dada.z)
  jeu.ui.texte = async (_texte, { onPage } = {}) => {
    for (const [page, nom] of ['Dada', 'Kevin', 'Dada', 'Kevin', 'Dada'].entries()) {
      onPage!(nom, page)
      vus.push([jeu.P.state.talk === kevin.c, loin()])
      vivre(0.8)
      vus.push(loin())
      vivre(1.2)
    }
  }
  const surPage = (page: number) => page === 3 && jeu.scatter([{ p: kevin, route: [{ x: 50, z: 90 }] }])
  await jeu.dire('…', { montre: '1,2|Kevin|1,2', surPage: page => void surPage(page) })
  expect(vus.slice(0, 8)).toEqual([[false, 3], 3, [true, 3], 3, [false, 3], 3, [false, 3], 3])
  expect(vus.at(-1), 'nobody stops him any more').toBeGreaterThan(6)

  const { state } = jeu.P
  jeu.ui.texte = async (_texte, { onPage } = {}) => {
    onPage!('Dada', 0)
    state.shown = null
    onPage!('Kevin', 1)
    expect(state.talk, 'once a hand has turned the view away').toBeNull()
  }
  await jeu.dire('…', { montre: '1,2|Kevin' })
})

test('somebody comes when his moment does, with his mark and one greeting, and cannot be shot', async () => {
  const { jeu, p, journal, ecouter, vivre } = await devant({ si: 'signal', texte: 'bonjour', salut: 'Hé !' })
  const image = () => {
    presence(jeu)
    allies(jeu)
    greet(jeu)
    exclam(jeu, 0.1)
  }
  vivre(0.1, image)
  expect([p.c.root.visible, jeu.marks!.size, journal.notes]).toEqual([false, 0, []])
  jeu.p.faits.signal = true
  const { world } = jeu.P
  Object.assign(world, { voit: () => false })
  vivre(1, image)
  expect(journal.notes, 'through a shut door').toEqual([])
  Object.assign(world, { voit: () => true })
  vivre(6, step => {
    jeu.p.temps += step
    image()
  })
  expect([p.c.root.visible, journal.notes]).toEqual([true, ['Marsh : Hé !']])
  expect(jeu.marks!.get(p)!.position.y).toBeGreaterThan(p.c.rig.H)
  await ecouter()
  vivre(0.1, image)
  expect(jeu.marks!.size).toBe(0)
  expect(jeu.P.civ.list[0].shooter.fireRay(new Vector3(50, 1.1, 50), new Vector3(0, 0, 1))).toBeNull()
})

test('who works near the ground stands up for a talk, and stays up while Dada answers', async () => {
  const { p, gens, dada, vivre } = await devant({ pose: 'accroupi' })
  const { bones } = p.c
  const hauteur = (os: string) => bones[os].getWorldPosition(new Vector3()).y
  const apres = (agir = () => {}) => {
    agir()
    vivre(1)
    expect(hauteur('foot.L')).toBeGreaterThan(0)
    return hauteur('head') > 1.3
  }
  expect([
    apres(),
    apres(() => gens.talk(p, null, dada, true)),
    apres(() => gens.talk(p, null, dada, false)),
    apres(() => gens.quiet(p)),
  ]).toEqual([false, true, true, false])
})

test('companions leave their chat and come along once Dada is 7 m off', async () => {
  const { jeu, gens, dada, vivre } = await essaiGens(
    [49, 51].map(x => essaiItem(`${x}`, x, 48, { suit: 'oui' })),
  )
  gonePeople(jeu)
  dada.z = 54.9
  vivre(5, () => follow(jeu))
  expect(gens.list.map(p => p.z)).toEqual([48, 48])
  dada.z = 60
  vivre(12, () => follow(jeu))
  expect(Math.min(...gens.list.map(p => p.z))).toBeGreaterThan(57)
})

test('a companion who is still to come counts and follows, who has left or comes in another chapter does not', async () => {
  const ami = { suit: 'oui' }
  const { jeu, gens, dada, vivre } = await essaiGens([
    essaiItem('ici', 50, 48, ami),
    essaiItem('tard', 40, 30, { ...ami, si: 'signal' }),
    essaiItem('parti', 60, 48, ami),
    essaiItem('jadis', 60, 40, { ...ami, chapitre: '4' }),
  ])
  jeu.chapitreOk = ({ chapitre }) => !chapitre
  jeu.p.faits['essai:parti:parti'] = true
  // Where many people are built, the first look at who is there comes before the arrival's.
  presence(jeu)
  gonePeople(jeu)
  expect(jeu.friends!.map(({ o }) => o.id)).toEqual(['ici', 'tard'])
  const [ici, tard] = gens.list
  const image = () => {
    presence(jeu)
    follow(jeu)
  }
  vivre(3, image)
  expect(ici.z, 'Dada is still with him').toBe(48)
  dada.z = 60
  vivre(3, image)
  expect([tard.c.root.visible, tard.z]).toEqual([false, 30])
  jeu.p.faits.signal = true
  vivre(20, image)
  expect([tard.c.root.visible, tard.z > 55]).toEqual([true, true])
})

test('an ally shoots a monster in sight, and holds his fire without one', async () => {
  const allie = essaiItem('a', 40, 50, { combat: 'oui', tenue: 'garde armé', arme: 'fusil' })
  const { jeu, vivre, monster } = await essaiGens([allie])
  const m = monster(whole(5), 34, 50)
  const blesse = () => m.shooter.damage!.holes.length > 0
  jeu.P.world.vue = () => false
  vivre(3, step => allyFire(jeu, step))
  expect(blesse()).toBe(false)
  jeu.P.world.vue = () => true
  vivre(3, step => allyFire(jeu, step))
  expect(blesse()).toBe(true)
})

test('the escort joins once, is built anew on the next map, and is never left behind', async () => {
  const depart = await devant({ texte: 'oui', emmene: 'oui', compte: 'oui' })
  await depart.ecouter()
  await depart.ecouter()
  expect([depart.jeu.p.escorte!.length, depart.jeu.P.civ.list, depart.jeu.p.sauves]).toEqual([
    1,
    [],
    undefined,
  ])

  const { jeu, gens, dada, vivre } = await essaiGens()
  jeu.p.escorte = [...depart.jeu.p.escorte!, { id: 'q', o: { name: 'Kevin' } }]
  const places = () => gens.list.map(p => (dada.z - p.z).toFixed(1))
  vivre(0.1)
  expect([places(), jeu.escorte.sauves()]).toEqual([['2.2', '2.6'], ['Dr. Marsh']])
  dada.z += 13
  vivre(0.04)
  expect(places()).toEqual(['2.2', '2.6'])

  const etage = { id: 'f1', elevation: 3, group: new Group() } as InteriorFloor
  Object.assign(jeu.W, { floors: [etage], ground: () => 3 })
  jeu.levels = true
  jeu.P.world.floor = 'f1'
  expect(vivre(2, () => gens.list.every(p => p.c.root.parent === etage.group))).toBeCloseTo(0.93, 1)
})
