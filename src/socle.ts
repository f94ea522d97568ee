// The one import of every page that shows people or worlds, before all others: canvases that are quick to
// read back, the workers that build people, and the families of props.
import './world/render/canvas-readback'
import './ouvriers/embauche'
import './props/registres'
