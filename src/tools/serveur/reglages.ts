// `reglages.json`: the retro look that a new player starts with.
import { join } from 'node:path'
import { ecrireJson, lireJson } from './ecriture'
import { type Demande, estObjet, objetEnvoye, Refus } from './requete'

export async function rangerReglages(racine: string, { corps }: Demande): Promise<object> {
  const { postfx } = objetEnvoye(corps)
  // `k` and `px` may be missing, but if they are there they must be numbers.
  const entier =
    estObjet(postfx) &&
    typeof postfx.id === 'string' &&
    [postfx.k, postfx.px].every(n => n === undefined || typeof n === 'number')
  if (!entier) throw new Refus(400, 'réglage « postfx » incomplet')

  const reglages = await lireJson(join(racine, 'reglages.json'), {})
  if (!estObjet(reglages)) throw new Refus(409, 'reglages.json est illisible : il faut le réparer à la main')
  // The look is replaced whole: a `k` that was stored before goes when the new `postfx` has none.
  // Of what was sent, nothing but `postfx` is kept.
  await ecrireJson(racine, 'reglages.json', { ...reglages, postfx })
  return { postfx }
}
