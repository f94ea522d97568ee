// The trial post in the real game, with the browser's own keys and mouse, for what the play-through passes by: he
// reads a document, is held by a barrier, pauses, dies and loads. Frames pass only when it steps them.
import { attendrePret } from '../pages.mjs'
import { DELAI } from './salle'

const TAILLE = { width: 800, height: 450 }

class Visiteur {
  constructor(page, suivi) {
    Object.assign(this, { page, suivi })
  }

  lire(f, arg) {
    return this.page.evaluate(f, arg)
  }

  /** Does what leaves the page, and waits for the next one. */
  async partir(action) {
    await Promise.all([this.page.waitForEvent('load'), action()])
    await attendrePret(this.page, this.suivi, { delai: DELAI })
    await this.page.waitForFunction(() => __player.state.people?.ready !== false)
    await this.jusqua(() => false, 0.5)
  }

  /** Steps until `f` holds in the page, for so many seconds at most. Answers whether it did. */
  jusqua(f, secondes = 8, arg = null) {
    return this.lire(`__pilote.jusqua(() => (${f})(${JSON.stringify(arg)}), ${secondes})`)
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
      // After a text, the action key rests for half a second.
      if (vu) return this.jusqua(() => false, 0.6)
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
  async ecouter() {
    const orateurs = []
    while (await this.lire(() => __jeu.ui.open?.kind === 'texte')) {
      await this.page.waitForFunction(() => !document.querySelector('.jeu-texte .reste').textContent)
      orateurs.push(await this.page.textContent('.jeu-texte .qui'))
      await this.touches('e')
    }
    return orateurs.join()
  }
}

async function dehors(v, dire) {
  dire('la carte du chapitre', await v.page.isVisible('.jeu-chap'))
  await v.touches('e')
  await v.marcher([20, 0], () => __jeu.ui.open)
  dire('un message parle de lui-même', (await v.ecouter()) === 'Rita (radio),Dada')
  await v.vers([20, 0], 'npc')
  await v.agir()
  await v.ecouter()
  dire('il parle, on lui donne', await v.jusqua(() => __jeu.p.munitions.shotgun === 16, 1))
  await v.marcher([20, 0], () => __jeu.ui.open)
  dire('le barrage le retient', (await v.ecouter()) === 'Dada')
  await v.vers([20.3, 20], 'item')
  await v.agir()
  dire('il ramasse la clé', await v.lire(() => __jeu.p.objets.at(-1).nom === 'Post Key'))
  await v.vers([20, 14], 'door')
  await v.partir(() => v.touches('e'))
}

async function dedans(v, dire) {
  dire('il entre par la porte', await v.lire(() => __jeu.carte === 'int-essai-poste' && __jeu.pret))
  await v.vers([6.3, 8], 'item')
  await v.agir()
  await v.touches('Tab')
  await v.touches('ArrowRight', 'e')
  await v.page.click('.carre:visible')
  await v.touches('ArrowRight')
  dire('il lit le journal', /^(19 octobre|October 19)/.test(await v.page.textContent('.inv .page')))
  await v.touches('Tab')

  await v.vers([5, 6], 'lock')
  await v.agir()
  dire('il ouvre le bureau', await v.lire(() => __jeu.locked[0].open))
  await v.vers([5, 3], 'trigger')
  await v.agir()
  await v.touches('e', 'ArrowRight', 'e')
  dire('il sauvegarde', (await v.page.locator('.case').count()) === 2)
  await v.touches('Escape')
  await v.vers([5, 10], 'door')
  await v.partir(() => v.touches('e'))
}

async function mourir(v, dire) {
  await v.touches('Escape')
  dire('il met en pause', (await v.page.textContent('.jeu-menu h2')) === 'Pause')
  await v.touches('ArrowRight', 'e')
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
  dire('la brume le tue', await v.jusqua(() => __jeu.ui.open, 60))
  await v.partir(() => v.touches('e'))
  const revenu = () => __jeu.locked[0]?.open && __jeu.target?.trigger && __player.life.hp === 100
  dire('il reprend à la radio', await v.lire(revenu))
  await v.partir(() => v.page.reload())
  dire('un rechargement reprend sans carte', await v.lire(() => __jeu.pret && !__jeu.ui.open))
}

/** `noter(name, passed, detail)` hears of every deed. */
export async function visiter(salle, noter) {
  const { page, suivi, fermer } = await salle.poste('visite', {}, TAILLE)
  const v = new Visiteur(page, suivi)
  const dire = (quoi, reussi, detail) => noter(`visite : ${quoi}`, Boolean(reussi), detail)
  try {
    await v.partir(() => page.goto('jeu.html?nouvelle&carte=ext-essai-poste'))
    dire("l'adresse ne relance pas la partie", page.url().endsWith('?carte=ext-essai-poste'))
    for (const etape of [dehors, dedans, mourir]) await etape(v, dire)
    dire('sans erreur', suivi.erreurs === 0)
  } catch (e) {
    dire("jusqu'au bout", false, e.message)
  }
  await fermer()
}
