// Plays the trial post in the real game, with real keys and a real mouse: talks, picks up, reads, unlocks, saves
// at the radio, leaves by a door, dies and loads. It steps the frames itself, and draws only for a picture.
//   node outils/visite.mjs [--photos=folder] [--langue=fr]
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { attendrePret, lancerNavigateur, surveiller } from './pages.mjs'
import { servirPages } from './serveur.mjs'

const TAILLE = { width: 960, height: 540 }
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
    await this.page.waitForFunction(() => globalThis.__player, null, { timeout: DELAI_PAGE })
    await this.lire(() => {
      const { vp, focus } = __player
      vp.renderer.setAnimationLoop(null)
      // The warm-up draws the whole map a dozen times: minutes, without a graphics card.
      globalThis.dessiner = focus.render.bind(focus)
      focus.render = focus.lancer = focus.prechauffer = () => {}
    })
    await attendrePret(this.page, this.suivi, { delai: DELAI_PAGE })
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

  /** Walks towards a point, by the keys that lead there from where the camera looks, until `f` holds. */
  async marcher(but, f, arg) {
    for (let foulee = 0; foulee < 80; foulee++) {
      const ecart = await this.lire(([x, z]) => {
        const { position } = __player.dada.root
        return Math.atan2(x - position.x, z - position.z) - __player.state.explore.yaw
      }, but)
      const [devant, gauche] = [Math.cos(ecart), Math.sin(ecart)]
      const parts = { w: devant, s: -devant, a: gauche, d: -gauche }
      const touches = Object.keys(parts).filter(nom => parts[nom] > 0.38)
      for (const nom of touches) await this.page.keyboard.down(nom)
      const vu = await this.jusqua(f, 0.4, arg)
      for (const nom of touches) await this.page.keyboard.up(nom)
      if (vu) return this.jusqua(() => false, 0.4)
    }
    throw new Error(`en chemin vers ${but}, jamais ${arg ?? f}`)
  }

  /** Until the game offers a target of this form. */
  vers(but, forme) {
    return this.marcher(but, forme => __jeu.target?.[forme], forme)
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
    await this.lire(() => dessiner())
    await this.page.screenshot({
      path: join(this.photos, `${String(++this.prises).padStart(2, '0')}-${nom}.png`),
    })
  }
}

async function dehors(v, dire) {
  dire('la carte du chapitre', await v.page.isVisible('.jeu-chap'))
  await v.photo('chapitre')
  await v.touches('e')
  await v.marcher([20, 0], () => __jeu.ui.open)
  dire('un message parle de lui-même', (await v.ecouter('message')) === 'Rita (radio),Dada')
  await v.vers([20, 0], 'npc')
  await v.photo('personne')
  await v.agir()
  await v.ecouter('dialogue')
  dire('il parle, on lui donne', await v.jusqua(() => __jeu.p.munitions.shotgun === 16, 1))
  await v.marcher([20, 0], () => __jeu.ui.open)
  dire('le barrage le retient', (await v.ecouter()) === 'Dada')
  await v.vers([20.3, 20], 'item')
  await v.agir()
  dire('il ramasse la clé', await v.lire(() => __jeu.p.objets.at(-1).nom === 'Post Key'))
  await v.vers([20, 14], 'door')
  await v.photo('porte')
  await v.partir(() => v.touches('e'))
}

async function dedans(v, dire) {
  dire('il entre par la porte', await v.lire(() => __jeu.carte === 'int-essai-poste' && __jeu.pret))
  await v.vers([6.3, 8], 'item')
  await v.agir()
  await v.touches('Tab')
  await v.photo('inventaire')
  await v.touches('ArrowRight', 'e')
  await v.page.click('.carre:visible')
  await v.touches('ArrowRight')
  dire('il lit le journal', /^(19 octobre|October 19)/.test(await v.page.textContent('.inv .page')))
  await v.photo('document')
  await v.touches('Tab')

  await v.vers([5, 6], 'lock')
  await v.agir()
  dire('il ouvre le bureau', await v.lire(() => __jeu.locked[0].open))
  await v.vers([5, 3], 'trigger')
  await v.agir()
  await v.touches('e', 'ArrowRight', 'e')
  await v.photo('radio')
  dire('il sauvegarde', (await v.page.locator('.case').count()) === 2)
  await v.touches('Escape')
  await v.vers([5, 10], 'door')
  await v.partir(() => v.touches('e'))
}

async function mourir(v, dire) {
  // With the mouse captured, the first Escape only frees it.
  if (await v.lire(() => !!document.pointerLockElement)) await v.touches('Escape')
  await v.page.waitForFunction(() => !document.pointerLockElement)
  await v.touches('Escape')
  dire('il met en pause', (await v.page.textContent('.jeu-menu h2')) === 'Pause')
  await v.photo('pause')
  await v.touches('ArrowRight', 'e')
  await v.photo('options')
  await v.touches('Escape')
  await v.marcher([29, 25], () => __jeu.mistT > 0.5)
  await v.touches('1')
  await v.jusqua(() => __player.state.draw === 1)
  // The first click may only take the mouse.
  for (let clic = 0; clic < 3 && !(await v.jusqua(() => __jeu.shots, 0.6)); clic++)
    await v.page.mouse.click(300, 200)
  dire(
    'un tir coûte une cartouche',
    await v.lire(() => __jeu.p.munitions.pistol === 15 - __jeu.shots && __jeu.shots),
  )
  await v.photo('arme')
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
  page.setDefaultTimeout(DELAI_PAGE)
  const suivi = surveiller(page, { nom: 'visite  ' })
  const v = new Visiteur(page, suivi, photos)
  const dire = (quoi, reussi) => noter(`visite : ${quoi}`, Boolean(reussi))
  try {
    await v.partir(() =>
      page.goto(`${adresse}jeu.html?nouvelle&carte=ext-essai-poste`, { timeout: DELAI_PAGE }),
    )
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
