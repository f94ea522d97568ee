// One errand from the guide: the pilot walks its way, fights what comes between, and acts at its end.
import { battantDe } from '../../../src/jeu/recit/presence'
import type { InteractionTarget } from '../../../src/jeu/types'
import { angleDelta } from '../../../src/shared/maths'
import type { Issue, Ordre, Point } from '../types'
import { abattreLeCoeur } from './coeur'
import type { Combat } from './combat'
import { cartouches } from './compte'
import type { Joueur } from './joueur'
import { PAS } from './machine'
import { aPlat, capVers } from './mains'

/** Metres: ahead on the way that he steers to, indoors and out; off it that he is lost; of it left when he walks. */
const MARCHE = { dedans: 0.6, dehors: 1.1, perdu: 2.5, arrive: 0.3, auPas: 2.5 }
/** Seconds without getting on until he steps aside, and until he gives up; to find the prompt; to wait for the dead. */
const PATIENCE = { ecart: 0.8, chemin: 4, invite: 6, groupe: 40 }
/** Metres within which a monster is worth a stop while the clock runs. */
const PRESSE = 3
/** Metres within which somebody may be what holds him up. */
const GENE = 1.6
/** Metres from the Heart within which he takes it on. */
const AU_COEUR = 9

export class Course {
  /** His way after somebody who moves, on the creatures' own grid. */
  private readonly nav = {}

  constructor(
    private readonly j: Joueur,
    private readonly combat: Combat,
    private readonly ordre: Ordre,
  ) {}

  async courir(): Promise<Issue> {
    const { j, ordre } = this
    const issue = await this.suivre(ordre.chemin)
    if (issue !== 'fait' || this.accompli()) return issue
    if (ordre.sorte === 'abattre') return this.abattre()
    if (!(await this.trouverInvite())) return this.accompli() ? 'fait' : 'refuse'
    if (ordre.sorte === 'sauver') await j.sauver()
    else await j.agir()
    return 'fait'
  }

  /** What fires by itself may do so before he is there. */
  private accompli(): boolean {
    const { sorte, id } = this.ordre
    const { p, carte, killed, taken } = this.j.jeu
    if (sorte === 'abattre') return killed.has(id) || !!p.morts[carte]?.includes(id)
    return sorte === 'prendre' ? taken.has(id) : sorte === 'declencher' && !!p.faits[`${carte}:${id}`]
  }

  private async seBattre(): Promise<boolean> {
    const { j, combat, ordre } = this
    const { crane, rebours } = j.jeu
    if (crane && !crane.done) {
      const enVue = aPlat(j.ici, crane.core) < AU_COEUR && j.P.world.vue(this.tete(), this.surLeCoeur())
      if (!enVue || ordre.sorte === 'prendre' || !cartouches(j.jeu)) return false
      await abattreLeCoeur(j, combat)
      return true
    }
    return combat.seDefendre(ordre.sorte === 'abattre' ? ordre.id : undefined, rebours.on ? PRESSE : Infinity)
  }

  private tete() {
    return this.j.P.dada.bones.head.getWorldPosition(this.j.ici.clone())
  }

  private surLeCoeur() {
    const { core } = this.j.jeu.crane!
    return core.clone().lerp(this.tete(), 0.5)
  }

  private async suivre(chemin: Point[]): Promise<Issue> {
    const { j } = this
    const { ici, jeu } = j
    const devant = jeu.map.kind === 'interieur' ? MARCHE.dedans : MARCHE.dehors
    const faits = Object.keys(jeu.p.faits).length
    const marge = MARCHE.perdu + aPlat(ici, chemin[0])
    const bout = chemin.at(-1)!
    // Only his own steps count: while something holds him, he isn't stuck.
    for (let [i, bloque] = [0, 0]; !this.accompli(); bloque += PAS) {
      if (await this.seBattre()) return 'derange'
      for (; i < chemin.length - 1 && aPlat(ici, chemin[i]) < devant; i++) bloque = 0
      if (i === chemin.length - 1 && (aPlat(ici, bout) < MARCHE.arrive || bloque > PATIENCE.ecart)) break
      if (chemin.length - i < 6 && this.offert(jeu.target)) break
      if (aPlat(ici, chemin[i]) > marge || Object.keys(jeu.p.faits).length !== faits) return 'derange'
      if (bloque > PATIENCE.chemin) return this.renoncer()
      // To one side of whoever stands there, then to the other.
      const ecart =
        bloque < PATIENCE.ecart ? 0 : [1.2, 0, -1.2, 0][Math.floor(bloque / PATIENCE.ecart - 1) % 4]
      this.marcher(capVers(ici, chemin[i]), ecart, chemin.length - i > 8 || aPlat(ici, bout) > MARCHE.auPas)
      await j.pas()
    }
    j.mains.tenir()
    return 'fait'
  }

  /** An enemy in the way is shot, whatever he was saving his rounds for. */
  private async renoncer(): Promise<Issue> {
    const { j, combat } = this
    const [ennemi] = combat.ennemis()
    if (ennemi && combat.distance(ennemi) < GENE && (await combat.seDefendre(ennemi.groupe, 0)))
      return 'derange'
    const genants = j.jeu.people().filter(({ c }) => aPlat(j.ici, c.root.position) < GENE)
    await j.dire(`in the way: ${genants.map(({ o }) => o.name).join(', ') || 'nobody'}`)
    return 'coince'
  }

  private marcher(cap: number, ecart: number, courir: boolean): void {
    const { mains, P, jeu } = this.j
    // With nothing on offer, the action key stows the gun.
    if (P.state.mode !== 'holster' && !jeu.target && !jeu.busy && !P.moves.act) mains.touche('e')
    if (!P.torch?.on) mains.touche('f')
    mains.regarder(cap)
    mains.aller(cap + ecart, courir && Math.abs(angleDelta(P.state.camYaw, cap)) < 1)
  }

  private offert(cible: InteractionTarget | null): boolean {
    if (!cible?.prompt || cible.prompt.non) return false
    const { sorte, id, but } = this.ordre
    const { item, npc, trigger, lock, door } = cible
    if (sorte === 'detoner') return !!cible.detonate
    if (sorte === 'franchir') {
      const [x, z] = door ? battantDe(door) : [Infinity, 0]
      return Math.hypot(but.x - x, but.z - z) < 0.1
    }
    return (item ?? npc?.o ?? trigger ?? lock?.d)?.id === id
  }

  /** Closer, and round it, until the game offers the thing. What lies in the way is picked up. */
  private async trouverInvite(): Promise<boolean> {
    const { j, ordre } = this
    const { jeu, ici } = j
    for (const debut = j.temps; j.temps - debut < PATIENCE.invite && !this.accompli(); await j.pas()) {
      if (this.offert(jeu.target)) return true
      if (jeu.target?.item && !jeu.target.prompt?.non) await j.agir()
      const qui = jeu.people().find(({ o }) => o.id === ordre.id)
      const but = qui ? qui.c.root.position : ordre.but
      const ecart = [0, 1.2, 0, -1.2][Math.floor(j.temps - debut) % 4]
      this.marcher(capVers(ici, but), ecart, false)
    }
    j.mains.tenir()
    if (!this.accompli())
      await j.dire(`${ordre.nom} isn't offered, but: ${jeu.target?.prompt?.texte ?? 'nothing'}`)
    return false
  }

  /** He stays by a group until it is finished for good, or the Heart has taken his rounds. */
  private async abattre(): Promise<Issue> {
    const { j, combat, ordre } = this
    const groupe = j.jeu.spawners.find(({ o }) => o.id === ordre.id)
    for (let depuis = j.temps; !this.accompli(); await j.pas()) {
      if (await this.seBattre()) {
        if (groupe?.crane) return 'derange'
        depuis = j.temps
      }
      if (j.temps - depuis > PATIENCE.groupe) return 'refuse'
      const debout = combat.ennemis().find(({ groupe }) => groupe === ordre.id)?.corps
      const feint = groupe?.mons.find(m => 'feint' in m && m.feint)
      const corps = debout ?? (feint && 'c' in feint ? feint.c : null)
      const but = corps?.root.position ?? (groupe?.crane ? j.jeu.crane!.core : null)
      // With empty guns he leaves it to whoever is with him.
      if (!but || !cartouches(j.jeu)) j.mains.tenir()
      else {
        const { x, z } = j.P.world.chemins.vers(this.nav, j.ici, but, j.P.world.floor ?? '*')
        this.marcher(capVers(j.ici, { x, y: 0, z }), 0, false)
      }
    }
    return 'fait'
  }
}
