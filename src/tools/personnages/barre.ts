// The toolbar under the character editor's stage: how the person is shown, and the shooting demo.
import { isMixamo, loadMixamo, MIXAMO_MENU } from '../../characters/motion/mixamo'
import type { DetailName } from '../../characters/types'
import type { ReferenceMode } from '../../world/render/viewport'
import { raison } from '../client'
import { choix, coche, el, remplir } from '../elements'
import { radios } from './controles'
import type { Editeur } from './editeur'
import type { EditorPrefs } from './memoire'
import { showToast } from './message'

type Options = readonly (string | readonly [string, string])[]

const ANIMATIONS = [
  { value: 'rest', label: 'Pose' },
  { value: 'idleAuto', label: 'Attente' },
  { value: 'idle', label: 'Attente 1' },
  { value: 'idle2', label: 'Attente 2' },
  { value: 'walk', label: 'Marche' },
  { value: 'run', label: 'Course' },
  { value: 'tpose', label: 'Pose T' },
]
const DETAILS = Object.entries({ ps1: 'PS1', normal: 'Normal', high: 'Élevé' })
const TEXTURES = ['128', '256', '512', '1024']
const REFERENCES = Object.entries({ none: 'Aucune', orlan: 'Orlan (original)', maevy: 'Maevy (original)' })
const MODES = Object.entries({ side: 'À côté', overlay: 'Superposée' })
const VISAGES = Object.entries({ off: 'Généré', orlan: 'Texture de Orlan', mix: 'Superposé 50 %' })
const CALIBRES = Object.entries({ 1: '1×', 2: '2×', 3: '3×', 4: '4×' })
const TEMPS = Object.entries({ 1: '1× (réel)', 5: '5×', 10: '10×', 30: '30×' })
const PASSANTS = 20

const BULLES = new Map([
  [
    'Mixamo — joueur',
    "Animations du joueur, propres au jeu, reciblées sur ce squelette (chargées à la demande). Jouées en place, la hauteur gardée (saut, accroupi, chute). Un clip joué une fois tient sa dernière image une seconde, revient au début et recommence. Toutes sont dans l'export .glb avec animations.",
  ],
  [
    'Visage',
    "Affiche la texture d'origine du visage de Orlan sur la tête, pour vérifier le placement (jamais exportée)",
  ],
  ['Spot 360°', 'Lumière forte qui tourne autour du personnage (ombres portées)'],
  [
    'Tir (clic)',
    "Clique sur le personnage pour lui tirer dessus : la partie touchée devient molle (poupée de chiffon) puis se replace, le corps encaisse le coup, et un impact reste imprimé sur la peau (jusqu'à la prochaine régénération). Un clic à côté du personnage fait toujours tourner la caméra.",
  ],
  [
    'Calibre',
    "Taille des trous des prochains tirs : plus le trou est gros, plus le sang gicle tout autour de l'anneau et plus il coule",
  ],
  [
    'Temps',
    "Horloge du saignement : en temps réel, une cuisse arrachée tue en 5 à 6 minutes ; 5× (par défaut), 10× ou 30× pour voir l'hémorragie aller jusqu'au bout plus vite (l'animation n'est pas accélérée)",
  ],
  [
    'Mur',
    "Mur de béton d'essai derrière le personnage (du côté opposé à la caméra quand on le coche) : le sang qui jaillit par le trou de sortie y laisse ses taches. Le tir ne le vise pas ; il s'efface quand la caméra passe derrière.",
  ],
])

const signaler = (erreur: unknown) => showToast(raison(erreur), true)

function nomme<E extends HTMLElement>(libelle: string, controle: E, ...suite: HTMLElement[]) {
  const ligne = el(
    'label',
    { className: 'coche', title: BULLES.get(libelle) ?? '' },
    libelle,
    controle,
    ...suite,
  )
  return { ligne, controle }
}

const liste = (libelle: string, options: Options, surChoix: (valeur: string) => unknown) =>
  nomme(libelle, choix(options, '', surChoix))

function boite(libelle: string, surChoix: (cochee: boolean) => unknown) {
  const ligne = coche(libelle, false, surChoix)
  ligne.title = BULLES.get(libelle) ?? ''
  return { ligne, controle: ligne.querySelector('input')! }
}

/** A group of the toolbar, with what writes the preferences into it. */
interface Groupe {
  elements: HTMLElement[]
  sync(): void
}
type Regler = (changements: Partial<EditorPrefs>) => void

export function monterBarre(container: HTMLElement, editeur: Editeur): void {
  const regler: Regler = changements => {
    editeur.apercu.regler(changements)
    syncToolbar()
  }
  const groupes = [animation, fabrication, reference, vue, tir].map(groupe => groupe(editeur, regler))
  remplir(container, ...groupes.map(({ elements }) => el('div', 'rangee', ...elements)))
  syncToolbar()

  function syncToolbar(): void {
    for (const groupe of groupes) groupe.sync()
  }
}

function animation({ apercu: { prefs }, state }: Editeur, regler: Regler): Groupe {
  const boutons = radios(ANIMATIONS, anim => regler({ anim, animChosen: true }))
  boutons.el.ariaLabel = 'Animation'
  const clips = liste('Mixamo — joueur', [['', '— (procédurale)']], id => {
    if (isMixamo(id)) loadMixamo(id).catch(signaler)
    state.animTime = 0
    regler({ anim: id || 'idleAuto', animChosen: true })
  })
  for (const [label, entrees] of MIXAMO_MENU) {
    clips.controle.append(el('optgroup', { label }, ...entrees.map(([id, nom]) => new Option(nom, id))))
  }
  return {
    elements: [boutons.el, clips.ligne],
    sync() {
      boutons.update(prefs.anim)
      clips.controle.value = isMixamo(prefs.anim) ? prefs.anim : ''
    },
  }
}

function fabrication(editeur: Editeur, regler: Regler): Groupe {
  const { prefs } = editeur.apercu
  const refaire = (changements: Partial<EditorPrefs>) => {
    regler(changements)
    editeur.rebuild()
  }
  const detail = liste('Détail', DETAILS, valeur => refaire({ detail: valeur as DetailName }))
  const texture = liste('Texture', TEXTURES, valeur => refaire({ texSize: Number(valeur) }))
  return {
    elements: [detail.ligne, texture.ligne],
    sync() {
      detail.controle.value = prefs.detail
      texture.controle.value = `${prefs.texSize}`
    },
  }
}

function reference(editeur: Editeur, regler: Regler): Groupe {
  const { apercu } = editeur
  const figure = nomme('Référence', choix(REFERENCES, 'none', updateReference))
  const mode = Object.assign(choix(MODES, 'side', updateReference), {
    ariaLabel: 'Affichage de la référence',
    hidden: true,
  })
  const visage = liste('Visage', VISAGES, async faceRef => {
    regler({ faceRef })
    if (faceRef !== 'off') await apercu.loadFaceReference().catch(signaler)
    editeur.rebuild()
  })

  function updateReference(): void {
    mode.hidden = figure.controle.value === 'none'
    apercu.vp
      .showReference(figure.controle.value, mode.value as ReferenceMode)
      .catch(erreur => showToast(`Référence introuvable : ${raison(erreur)}`, true))
  }

  return {
    elements: [figure.ligne, visage.ligne, mode],
    sync: () => (visage.controle.value = apercu.prefs.faceRef ?? 'off'),
  }
}

function vue(editeur: Editeur, regler: Regler): Groupe {
  const { apercu, state } = editeur
  const { prefs, vp, vues } = apercu
  const rotation = boite('Rotation', rotate => {
    regler({ rotate })
    if (!rotate && state.character) state.character.root.rotation.y = 0
  })
  const spot = boite('Spot 360°', cochee => regler({ spot: cochee }))
  const tours = el('output')
  const vitesse = nomme('Vitesse', el('input', { type: 'range', min: '0', max: '40', step: '1' }), tours)
  vitesse.controle.oninput = () => regler({ spotSpeed: vitesse.controle.valueAsNumber })
  const retro = boite('Rendu rétro', cochee => regler({ retro: cochee }))
  const montrer = (nom: keyof typeof vues) => (cochee: boolean) => {
    vues[nom] = cochee
    apercu.applyViewMode()
  }
  const lignes = [
    rotation,
    spot,
    vitesse,
    retro,
    boite('Découpage', montrer('decoupage')),
    boite('Squelette', montrer('squelette')),
    boite('Foule (aperçu)', cochee => basculerFoule(editeur, cochee)),
  ]
  return {
    elements: lignes.map(({ ligne }) => ligne),
    sync() {
      rotation.controle.checked = prefs.rotate
      retro.controle.checked = prefs.retro
      spot.controle.checked = prefs.spot
      vitesse.ligne.hidden = !prefs.spot
      vitesse.controle.value = `${prefs.spotSpeed}`
      tours.textContent = prefs.spotSpeed ? `${prefs.spotSpeed} tr/min` : 'arrêt'
      vp.setSpot(prefs.spot, prefs.spotSpeed)
      if (vp.retro !== prefs.retro) vp.setRetro(prefs.retro)
    },
  }
}

function tir({ apercu: { prefs, tir: demo } }: Editeur, regler: Regler): Groupe {
  const actif = boite('Tir (clic)', shoot => regler({ shoot }))
  const calibre = liste('Calibre', CALIBRES, valeur => regler({ shootSize: Number(valeur) }))
  const temps = liste('Temps', TEMPS, valeur => regler({ bleedSpeed: Number(valeur) }))
  const mur = boite('Mur', shootWall => regler({ shootWall }))
  return {
    elements: [actif.ligne, calibre.ligne, temps.ligne, mur.ligne],
    sync() {
      const { shoot = false, shootSize = 1, bleedSpeed = 5, shootWall = false } = prefs
      demo.setEnabled(shoot)
      demo.setSize(shootSize)
      demo.setBleedSpeed(bleedSpeed)
      demo.setWall(shoot && shootWall)
      actif.controle.checked = shoot
      calibre.controle.value = `${demo.size}`
      temps.controle.value = `${demo.bleedSpeed}`
      mur.controle.checked = shootWall
      for (const { ligne } of [calibre, temps, mur]) ligne.hidden = !shoot
    },
  }
}

function basculerFoule({ apercu: { foule, vp }, state }: Editeur, presente: boolean): void {
  state.crowd = presente
  if (!presente) {
    foule.clear()
    vp.camera.position.set(0.9, 1.35, 3.6)
    vp.controls!.target.set(0, 0.95, 0)
    return
  }
  const debut = performance.now()
  const triangles = foule.spawn(PASSANTS, Math.floor(Math.random() * 1000), {
    detail: 'ps1',
    textureSize: 256,
  })
  const duree = (performance.now() - debut).toFixed(0)
  vp.camera.position.set(0, 5.5, 12)
  vp.controls!.target.set(0, 0.8, 0)
  showToast(
    `Foule : ${PASSANTS} passants (conversations, saluts, bousculades, collisions), ${triangles} triangles, générés en ${duree} ms`,
  )
}
