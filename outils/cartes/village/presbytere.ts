// The deacon's house: the first place with a bed, a stove and a clock that goes, and nothing comes into it. He
// went out for wood and meant to be back. His diary lies open in the kitchen; it leads to the chest in the study.
import type { MapDocument } from '../../../src/world/types'
import { Chantier } from '../chantier'
import { Etage, type Piece } from '../interieur'
import { ENTAME, ecrit, montrer, TROUSSE } from '../manoir/noms'
import { PRESBYTERE } from './lieux'
import * as N from './noms'

/**
 * The rooms are laid out first, then walled, then given doors and windows, and furnished last; all
 * of it ends up in the one Chantier whose map is returned. Rooms are [left, top, right, bottom] in
 * metres of the map and fill 2 to 14 by 2 to 12, while places inside a room count from its own top
 * left corner.
 */
export function presbytere(): MapDocument {
  const lieu = new Chantier('interieur', {
    id: N.PRESBYTERE,
    name: "Deacon's House",
    description: 'La maison d’Amos Pike, derrière le cimetière.',
    building: PRESBYTERE.id,
    parent: N.VILLAGE,
    lumiere: N.LUMIERE,
    size: [PRESBYTERE.w + 4, PRESBYTERE.d + 4],
    floors: [{ id: 'f0', name: 'Rez-de-chaussée', elevation: 0, height: 3.6 }],
  })
  const f0 = new Etage(lieu, 'f0')
  const salon = f0.piece('Parlour', [2, 7, 9.5, 12], { kind: 'couloir', light: 'éclairée' })
  const cuisine = f0.piece("Pike's Kitchen", [9.5, 7, 14, 12], { kind: 'grenier', light: 'éclairée' })
  const bureau = f0.piece("Pike's Study", [2, 2, 8, 7], { kind: 'bureau' })
  const chambre = f0.piece("Pike's Bedroom", [8, 2, 14, 7], { kind: 'couloir' })
  f0.murer()
  // From inside nobody needs a key.
  salon.porte('S', 6, { ...N.PORTE_DU_DIACRE, key: 'aucune', to: N.VILLAGE })
  // Each inner door is set from one of its two rooms only. Together the four make a ring, from
  // parlour to kitchen, bedroom, study and back, so no room is a dead end.
  salon.porte('E', 2.5, { kind: 'arche', width: 1.6 })
  salon.porte('N', 4.6)
  cuisine.porte('N', 1.2)
  chambre.porte('O', 2.8)
  salon.fenetre('S', 2.4)
  cuisine.fenetre('S', 2.2)
  bureau.fenetre('N', 3, { kind: 'fenêtre barricadée' })
  chambre.fenetre('N', 2.2)
  auSalon(salon)
  aLaCuisine(cuisine)
  auBureau(bureau)
  aLaChambre(chambre)
  return lieu.map
}

function auSalon(p: Piece): void {
  // The same 6 as the front door in the south wall, and 1.6 m in from it, as the room is 5 m deep.
  p.pose('spawn', 6, 3.4)
  // beside each other: they are spoken of together
  p.paroi('O', [2.5, 'cheminée:2'], [0.55, 'horloge'])
  p.paroi('S', [4.35, 'tableau:5'])
  p.meubler(['tapis:1', 2.8, 2.5, 90], ['fauteuil', 2.8, 3.5, 290], ['plante:1', 4.2, 4.3])
  p.contre('N', 2.4, 'table:1').radio('Radio du diacre')
  // The point to look at, 0.4 by 1.7, lies by the west wall between the clock at 0.55 and the
  // stove at 2.5. Move those and it has to follow.
  p.dire(
    'A Clock That Goes',
    { ...N.CH3, montre: montrer(p, 0.4, 1.7, 0.9, 2.6) },
    'Dada : Il y a quelqu’un ? Shérif du comté.',
    'Dada : Du feu, une pendule à l’heure. Je m’assoirais bien cinq minutes.',
  )
}

function aLaCuisine(p: Piece): void {
  p.paroi('E', [1, 'poêle'], [3.8, 'évier'])
  p.paroi('N', [2.9, 'bocaux:0'])
  // The diary sends the reader to the chest in the study for the seal, so its text holds only as
  // long as auBureau() puts the seal there.
  p.meuble('table:5', 2.3, 3.9)
    .avec('bougies', 0.2, -0.15)
    .avec('chaise:2', -0.9, -0.2, 100)
    .objet(
      ecrit(
        'Journal du diacre',
        '21 octobre. Vingt-deux ans que je tends la coupe sans y boire, et personne n’avait remarqué. Hier ils ont amené un enfant qui disait non. J’ai rendu ma clé.',
        'J’ai gardé le sceau. Il est dans le coffre du bureau, avec le Livre : sans lui, ni grille ni manoir. Demain j’irai trouver le shérif. On frappe à la remise. Ce doit être Wendell, pour la hache.',
      ),
      -0.1,
      0.1,
    )
}

function auBureau(p: Piece): void {
  p.paroi('O', [2.6, 'bibliothèque'])
  p.paroi('S', [2.8, 'tableau:4'])
  p.meuble('globe', 1.6, 4.2)
  p.contre('N', 3.4, 'bureau').avec('chaise', 0.1, 1, 200).avec('bougies', 0.6).objet(ENTAME, -0.4)
  p.meubler(['candélabre', 5.4, 0.6], ['bougies', 1.9, 0.5])
  // Seal and book lie side by side, a quarter of a metre to either side of the middle. The seal
  // takes its name from N.SCEAU because both gates in plan.ts name their key by that constant; a
  // name typed here could drift from theirs.
  p.contre('N', 1, 'coffre')
    .objet(
      {
        kind: 'clé',
        name: N.SCEAU,
        texte:
          'Une étoile de fer à huit branches, un œil d’ivoire au milieu. Elle ouvre les grilles des Ashford, et leur porte. Elle est tiède.',
      },
      -0.25,
    )
    .objet(
      ecrit(
        'The Book of Wormwood',
        '« Et le nom de l’étoile est Absinthe. Elle a laissé son cœur chez nous en gage, et elle reviendra le prendre. Ce qui blesse l’un blesse l’autre, car ils ne sont qu’une bête. »',
        'Dans la marge, au crayon, de la main de Pike : « Donc elle peut mourir. »',
      ),
      0.25,
    )
}

/** Pike gave up his bed to Eli, the last nights before his baptism. */
function aLaChambre(p: Piece): void {
  p.contre('N', 4.6, 'lit:0')
  p.paroi('N', [0.9, 'armoire:1'])
  p.paroi('S', [4.3, 'tableau:12'])
  p.meubler(['tapis:1', 2.6, 2.6], ['chevalet', 2.2, 0.9, 170])
  p.contre('E', 3.3, 'commode')
    .avec('bougies', 0.35)
    .objet(
      ecrit(
        "A Follower's Diary",
        '24 octobre 1992. J’ai encore peint l’étoile. M. Pike me prête sa chambre et me dit de rentrer chez mon père. Papa n’a pas dit dix mots depuis l’enterrement de maman. Ici, on m’entend avant que je parle.',
        'C’est pour demain. Si ça tourne mal, je voudrais que ce soit papa qui. Il ne rate jamais. Eli.',
      ),
      -0.15,
    )
  // Clear of the kitchen door in the same wall: that one is 1.2 from the kitchen's corner at x
  // 9.5, so at 10.7, which is 2.7 in this room.
  p.contre('S', 4.3, 'coffre').objet(TROUSSE)
}
