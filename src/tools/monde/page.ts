// The page of the 3D map viewer.
import { demarrer } from './demarrage'

const { monde, pret } = demarrer(new URLSearchParams(location.search))
Object.assign(window, { __monde: monde })

addEventListener('beforeunload', depart => {
  if (monde.notes.enCours) depart.preventDefault()
})

// Ready with the frame that follows: it is the first to show the map.
void pret.then(() => requestAnimationFrame(() => (document.documentElement.dataset.pret = '')))
