// The program of a background worker: builds people for the workshop of a page, one after the other.
import { brancherInterieur, workerBootstrap } from './construction'
import { prepareInterior } from './interieur'

brancherInterieur(prepareInterior)
workerBootstrap()
