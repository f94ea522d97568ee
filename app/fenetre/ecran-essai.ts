// A screen for the window tests: this machine's own, or a virtual one that ends with the tests.
import { spawn } from 'node:child_process'

export async function ouvrirEcran(): Promise<() => void> {
  if (process.platform !== 'linux' || process.env.DISPLAY) return () => {}
  const x = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1600x900x24', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  const numero = await new Promise<string>((fin, echec) => {
    x.once('error', echec)
    x.once('exit', () => echec(new Error('Xvfb ended')))
    x.stdio[3]!.once('data', texte => fin(String(texte).trim()))
  })
  process.env.DISPLAY = `:${numero}`
  return () => {
    delete process.env.DISPLAY
    x.kill()
  }
}
