// Starts the character editor.
import { syncProjectCharacters } from '../../characters/library'
import { parId } from '../elements'
import { monterBarre } from './barre'
import { brancherCommandes } from './commandes'
import { Editeur } from './editeur'
import { defautsDe } from './fiche'
import { renderLibraryPage } from './galerie'
import { buildSettingsPanel } from './panneau'

const editeur = new Editeur()
/**
 * Read off once, so the code below counts on `editeur` keeping these same two objects. The sheet
 * is reached through `state.spec` at each call, and may be replaced.
 */
const { state, apercu } = editeur

brancherCommandes(editeur)
// The panel calls back while it is being built: if the library was the tab remembered,
// `renderLibrary` runs before `editeur.panneau` is set.
editeur.panneau = buildSettingsPanel(parId('panneau'), {
  getSpec: () => state.spec,
  getDefaults: () => defautsDe(state.spec),
  onChange: (path, valeur, commit) => editeur.applyChange(path, valeur, commit),
  renderLibrary: page => renderLibraryPage(page, editeur),
})
void syncProjectCharacters().then(compte => compte > 0 && editeur.projetLu())
monterBarre(parId('outils'), editeur)
addEventListener('beforeunload', depart => {
  if (!editeur.peutPartir()) depart.preventDefault()
})
editeur.pushUndo()
editeur.refreshEditor(true)

if ((apercu.prefs.faceRef ?? 'off') !== 'off') {
  // Nobody has asked for it in this visit: a missing picture is not worth a message.
  apercu.loadFaceReference().then(
    () => editeur.rebuild(),
    () => {},
  )
}

Object.assign(window, {
  __editor: {
    state,
    vp: apercu.vp,
    rebuild: () => editeur.rebuild(),
    setSpec: editeur.setSpec.bind(editeur),
    makeThumb: () => apercu.makeThumb(),
  },
})
// Marks the end of the synchronous start; the project's sheets and the face picture may still be
// loading.
document.documentElement.dataset.pret = ''
