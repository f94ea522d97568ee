// Guns in the scene, and what a shot shows.
export { BulletHoles } from '../fx/bullet-holes'
export { ShellCasings } from '../fx/shells'
export { LongGun, Pistol } from './gun'
export { LaserSight } from './laser'
