// Finds the Chromium-family browser that shows the game. Pictures and tests use the same.
import { accessSync, constants } from 'node:fs'
import { homedir } from 'node:os'
import { delimiter, join } from 'node:path'

/**
 * Order of preference within one folder only: folders are tried one after the other, so `vivaldi`
 * in an earlier one beats `chromium` in a later one.
 */
const NOMS = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'chrome',
  'microsoft-edge',
  'msedge',
  'brave-browser',
  'vivaldi',
]

function lieuxHabituels() {
  if (process.platform === 'darwin')
    return ['/Applications', join(homedir(), 'Applications')].flatMap(d =>
      ['Google Chrome', 'Chromium', 'Microsoft Edge', 'Brave Browser'].map(nom =>
        join(d, `${nom}.app/Contents/MacOS/${nom}`),
      ),
    )
  // A variable that is unset must be dropped first, as `join` throws on undefined.
  if (process.platform === 'win32')
    return [process.env.PROGRAMFILES, process.env['PROGRAMFILES(X86)'], process.env.LOCALAPPDATA]
      .filter(Boolean)
      .flatMap(base => [
        join(base, 'Google/Chrome/Application/chrome.exe'),
        join(base, 'Chromium/Application/chrome.exe'),
        join(base, 'Microsoft/Edge/Application/msedge.exe'),
      ])
  return ['/usr/bin', '/usr/local/bin', '/snap/bin'].flatMap(d => NOMS.map(nom => join(d, nom)))
}

/**
 * On Windows `X_OK` tells no more than that the path exists.
 */
function executable(chemin) {
  try {
    accessSync(chemin, constants.X_OK)
    return true
  } catch {
    return false
  }
}

/** Full path of the browser, or undefined. `VANTOREL_NAVIGATEUR` wins over everything. */
export function trouverNavigateur() {
  const choisi = process.env.VANTOREL_NAVIGATEUR
  // A choice that can't be run ends the search with undefined; no other browser takes its place.
  if (choisi) return executable(choisi) ? choisi : undefined
  const suffixe = process.platform === 'win32' ? '.exe' : ''
  const surPath = (process.env.PATH ?? '')
    .split(delimiter)
    .flatMap(d => NOMS.map(nom => join(d, nom + suffixe)))
  // PATH goes first, and `find` stops at the first hit, so later paths are never checked.
  return [...surPath, ...lieuxHabituels()].find(executable)
}
