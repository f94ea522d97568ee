// Guns in the scene, and what a shot shows.
export { BulletHoles } from './bullet-holes'
export { Gun, LongGun, PISTOL_CYCLE, Pistol } from './gun'
export { LaserSight } from './laser'
export { ShellCasings } from './shells'
