// Plays the trial post in the real game, with real keys and a real mouse: talks, picks up, reads, unlocks, saves
// at the radio, leaves by a door, dies and loads. It steps the frames itself, and draws only for a picture.
//   node outils/visite.mjs [--photos=folder] [--langue=fr]
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { attendrePret, lancerNavigateur, surveiller } from './pages.mjs'
import { servirPages } from './serveur.mjs'

const TAILLE = { width: 1280, height: 720 }
const DELAI_PAGE = 180_000

class Visiteur {
  constructor(page, suivi, photos) {
    Object.assign(this, { page, suivi, photos, prises: 0 })
  }

  lire(f, arg) {
    return this.page.evaluate(f, arg)
  }

  /** Does what leaves the page, and takes the frames of the next one in hand. */
  async partir(action) {
    await Promise.all([this.page.waitForEvent('load', { timeout: DELAI_PAGE }), action()])
    await attendrePret(this.page, this.suivi, { delai: DELAI_PAGE })
    await this.lire(() => {
      __player.vp.frame = () => {}
    })
    await this.jusqua(() => false, 0.5)
  }

  /** Steps until `f` holds in the page, for so many seconds at most. Answers whether it did. */
  jusqua(f, secondes = 8, arg = null) {
    return this.lire(
      async ([source, secondes, arg]) => {
        const vrai = new Function(`return (${source})`)()
        for (let t = 0; t < secondes && !vrai(arg); t += 1 / 30) {
          __player.vp.onFrame(1 / 30, __player.state.time)
          await new Promise(suite => scheduler.postTask(suite))
        }
        return !!vrai(arg)
      },
      [String(f), secondes, arg],
    )
  }

  async touches(...noms) {
    for (const nom of noms) await this.page.keyboard.press(nom)
  }

  async marcher(touche, f, arg) {
    await this.page.keyboard.down(touche)
    const vu = await this.jusqua(f, 12, arg)
    await this.page.keyboard.up(touche)
    await this.jusqua(() => false, 0.4)
    return vu
  }

  /** Until the game offers a target of this form. */
  vers(touche, forme) {
    return this.marcher(touche, forme => __jeu.target?.[forme], forme)
  }

  /** The action key, and the gesture to its end. */
  async agir() {
    await this.touches('e')
    await this.jusqua(() => __jeu.ui.open || !(__jeu.busy || __player.moves.act))
  }

  /** Reads a dialogue to its end; answers who spoke. */
  async ecouter(photo) {
    const orateurs = []
    while (await this.lire(() => __jeu.ui.open?.kind === 'texte')) {
      await this.page.waitForFunction(() => !document.querySelector('.jeu-texte .reste').textContent)
      if (photo && !orateurs.length) await this.photo(photo)
      orateurs.push(await this.page.textContent('.jeu-texte .qui'))
      await this.touches('e')
    }
    return orateurs.join()
  }

  async photo(nom) {
    if (!this.photos) return
    await this.lire(() => __player.focus.render())
    await this.page.screenshot({ path: join(this.photos, `${String(++this.prises).padStart(2, '0')}-${nom}.png`) })
  }
}

async function dehors(v, dire) {
  dire('la carte du chapitre', await v.page.isVisible('.jeu-chap'))
  await v.photo('chapitre')
  await v.touches('e')
  await v.marcher('w', () => __jeu.ui.open)
  dire('un message parle de lui-même', (await v.ecouter('message')) === 'Rita (radio),Dada')
  await v.vers('w', 'npc')
  await v.photo('personne')
  await v.agir()
  await v.ecouter('dialogue')
  dire('il parle, on lui donne', await v.jusqua(() => __jeu.p.munitions.shotgun === 16, 1))
  await v.marcher('w', () => __jeu.ui.open)
  dire('le barrage le retient', (await v.ecouter()) === 'Dada')
  await v.vers('s', 'item')
  await v.agir()
  dire('il ramasse la clé', await v.lire(() => __jeu.p.objets.at(-1).nom === 'Post Key'))
  await v.vers('w', 'door')
  await v.photo('porte')
  await v.partir(() => v.touches('e'))
}

async function dedans(v, dire) {
  dire('il entre par la porte', await v.lire(() => __jeu.carte === 'int-essai-poste' && __jeu.pret))
  await v.marcher('d', () => __jeu.target?.item)
  await v.agir()
  await v.touches('Tab')
  await v.photo('inventaire')
  await v.touches('ArrowRight', 'e')
  await v.page.click('.carre:visible')
  await v.touches('ArrowRight')
  dire('il lit le journal', /^(19 octobre|October 19)/.test(await v.page.textContent('.inv .page')))
  await v.photo('document')
  await v.touches('Tab')

  await v.marcher('a', () => __player.dada.root.position.x < 5.1)
  await v.vers('w', 'lock')
  await v.agir()
  dire('il ouvre le bureau', await v.vers('w', 'trigger'))
  await v.agir()
  await v.touches('e', 'ArrowRight', 'e')
  await v.photo('radio')
  dire('il sauvegarde', (await v.page.locator('.case').count()) === 2)
  await v.touches('Escape')
  await v.vers('s', 'door')
  await v.partir(() => v.touches('e'))
}

async function mourir(v, dire) {
  await v.touches('Escape')
  await v.photo('pause')
  await v.touches('ArrowRight', 'e')
  await v.photo('options')
  await v.touches('Escape')
  // Out of the door he faces south; the mist lies ahead and to his left.
  await v.marcher('w', () => __player.dada.root.position.z > 22.5)
  await v.marcher('a', () => __jeu.mistT > 0.5)
  dire('la brume le tue', await v.jusqua(() => __jeu.ui.open, 60))
  await v.photo('mort')
  await v.partir(() => v.touches('e'))
  const revenu = () => __jeu.locked[0]?.open && __jeu.target?.trigger && __player.life.hp === 100
  dire('il reprend à la radio', await v.lire(revenu))
  await v.partir(() => v.page.reload())
  dire('un rechargement reprend sans carte', await v.lire(() => __jeu.pret && !__jeu.ui.open))
}

/** `noter(name, passed, detail)` hears of every deed. */
export async function visiter(adresse, navigateur, noter, { photos, langue = 'en' } = {}) {
  const contexte = await navigateur.newContext({ viewport: photos ? TAILLE : { width: 800, height: 450 } })
  await contexte.addInitScript(l => localStorage.setItem('vantorel.options', `{"langue":"${l}"}`), langue)
  const page = await contexte.newPage()
  const suivi = surveiller(page, { nom: 'visite  ' })
  const v = new Visiteur(page, suivi, photos)
  const dire = (quoi, reussi) => noter(`visite : ${quoi}`, Boolean(reussi))
  try {
    await v.partir(() => page.goto(`${adresse}jeu.html?nouvelle&carte=ext-essai-poste`, { timeout: DELAI_PAGE }))
    dire("l'adresse ne relance pas la partie", page.url().endsWith('?carte=ext-essai-poste'))
    for (const etape of [dehors, dedans, mourir]) await etape(v, dire)
    dire('sans erreur', suivi.erreurs === 0)
  } catch (e) {
    noter("visite : jusqu'au bout", false, e.message)
  }
  await contexte.close()
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const option = nom => process.argv.find(a => a.startsWith(`--${nom}=`))?.slice(nom.length + 3)
  const photos = option('photos')
  if (photos) mkdirSync(photos, { recursive: true })
  const [serveur, navigateur] = await Promise.all([servirPages(), lancerNavigateur()])
  let echecs = 0
  const noter = (nom, reussi, detail = '') => {
    if (!reussi) echecs++
    console.log(`${reussi ? 'passed' : 'FAILED'}  ${nom}${detail && `: ${detail}`}`)
  }
  await visiter(serveur.adresse, navigateur, noter, { photos, langue: option('langue') })
  await navigateur.close()
  await serveur.fermer()
  process.exit(echecs ? 1 : 0)
}
