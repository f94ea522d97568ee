import { mkdtemp, readdir, readFile, rename, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { ecrire } from './ecriture'

vi.mock('node:fs/promises', async original => {
  const fs = await original<typeof import('node:fs/promises')>()
  return { ...fs, rename: vi.fn(fs.rename) }
})

let dossier: string
beforeAll(async () => {
  dossier = await mkdtemp(join(tmpdir(), 'vantorel-ecriture-'))
})
afterAll(() => rm(dossier, { recursive: true }))

const refuser = (code: string) => Promise.reject(Object.assign(new Error(code), { code }))

test('a file that a scanner holds is written as soon as it lets go; for ever held, the old one stays and it is told', async () => {
  await ecrire(dossier, 'a.json', '1')
  for (const code of ['EPERM', 'EACCES', 'EBUSY'])
    vi.mocked(rename).mockImplementationOnce(() => refuser(code))
  await ecrire(dossier, 'a.json', '2')
  expect(await readFile(join(dossier, 'a.json'), 'utf8')).toBe('2')

  vi.mocked(rename).mockImplementation(() => refuser('EBUSY'))
  await expect(ecrire(dossier, 'a.json', '3')).rejects.toThrow('EBUSY')
  expect(await readFile(join(dossier, 'a.json'), 'utf8')).toBe('2')
  expect(await readdir(dossier)).toEqual(['a.json'])
})
