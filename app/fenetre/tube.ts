// Speaks the browser's debugging protocol through two pipes that only its parent process holds: no open port.
import type { ChildProcess } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'

// biome-ignore lint/suspicious/noExplicitAny: the protocol's answers have hundreds of shapes
export type Charge = any

interface Attente {
  reussir: (resultat: Charge) => void
  echouer: (erreur: Error) => void
}

export class Tube {
  private numero = 0
  private readonly attentes = new Map<number, Attente>()
  private readonly oreilles = new Map<string, ((charge: Charge, session?: string) => void)[]>()
  private readonly sortie: Writable

  /** The process must have been started with pipes as its fourth and fifth stream. */
  constructor(processus: ChildProcess) {
    this.sortie = processus.stdio[3] as Writable
    const entree = processus.stdio[4] as Readable
    let morceaux: Buffer[] = []
    entree.on('data', (recu: Buffer) => {
      let debut = 0
      for (let fin = recu.indexOf(0); fin >= 0; fin = recu.indexOf(0, debut)) {
        morceaux.push(recu.subarray(debut, fin))
        this.recevoir(JSON.parse(Buffer.concat(morceaux).toString('utf8')))
        morceaux = []
        debut = fin + 1
      }
      if (debut < recu.length) morceaux.push(recu.subarray(debut))
    })
    // A browser that goes away breaks the pipe; its exit is told by the process itself.
    for (const flux of [this.sortie, entree]) flux.on('error', () => {})
    entree.on('close', () => {
      for (const { echouer } of this.attentes.values()) echouer(new Error('le navigateur est fermé'))
      this.attentes.clear()
    })
  }

  private recevoir(message: Charge): void {
    if (message.id === undefined) {
      for (const oreille of this.oreilles.get(message.method) ?? [])
        oreille(message.params, message.sessionId)
      return
    }
    const attente = this.attentes.get(message.id)
    this.attentes.delete(message.id)
    if (message.error) attente?.echouer(new Error(message.error.message))
    else attente?.reussir(message.result)
  }

  /** Without a session the message goes to the browser itself, with one to a page. */
  envoyer(method: string, params: object = {}, sessionId?: string): Promise<Charge> {
    const id = ++this.numero
    return new Promise((reussir, echouer) => {
      if (!this.sortie.writable) return echouer(new Error('le navigateur est fermé'))
      this.attentes.set(id, { reussir, echouer })
      this.sortie.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    })
  }

  sur(evenement: string, oreille: (charge: Charge, session?: string) => void): void {
    this.oreilles.set(evenement, [...(this.oreilles.get(evenement) ?? []), oreille])
  }
}
