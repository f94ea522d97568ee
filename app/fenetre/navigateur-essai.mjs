#!/usr/bin/env node
// Stands in for the browser, with the graphics cards that this machine lacks: `CARTES` names one for each backend.
// It notes how it was started, opens its page, and is closed by its player once the window shows.
import { appendFileSync, writeSync } from 'node:fs'
import { Socket } from 'node:net'

const args = process.argv.slice(2)
const option = nom => args.find(a => a.startsWith(`--${nom}=`))?.slice(nom.length + 3)
const dire = message => writeSync(4, `${JSON.stringify(message)}\0`)

const page = await fetch(option('app')).then(r => r.status)
appendFileSync(`${option('user-data-dir')}/departs`, `${JSON.stringify({ page, args })}\n`)

const REPONSES = {
  'SystemInfo.getInfo': {
    gpu: { auxAttributes: { glRenderer: JSON.parse(process.env.CARTES)[option('use-angle')] } },
  },
  'Target.attachToTarget': { sessionId: 'page' },
  'Page.getFrameTree': { frameTree: { frame: { securityOrigin: new URL(option('app')).origin } } },
  'DOMStorage.getDOMStorageItems': { entries: [] },
  'Runtime.evaluate': { result: { value: {} } },
  'Browser.getWindowForTarget': { windowId: 1, bounds: { windowState: 'normal' } },
}
const SUITES = {
  'Target.setDiscoverTargets': [
    { method: 'Target.targetCreated', params: { targetInfo: { type: 'page', url: '', targetId: 'page' } } },
  ],
  'Page.navigate': ['init', 'firstPaint'].map(name => ({
    method: 'Page.lifecycleEvent',
    params: { name, loaderId: '1' },
  })),
}

let recu = ''
for await (const morceau of new Socket({ fd: 3 }).setEncoding('utf8')) {
  const messages = (recu + morceau).split('\0')
  recu = messages.pop()
  for (const { id, method } of messages.map(m => JSON.parse(m))) {
    dire({ id, result: REPONSES[method] ?? {} })
    for (const suite of SUITES[method] ?? []) dire(suite)
    if (method === 'Browser.close' || method === 'Page.bringToFront') process.exit()
  }
}
