// The program of a background worker: builds people for the workshop of a page, one after the other.
import { workerBootstrap } from './construction'

workerBootstrap()
