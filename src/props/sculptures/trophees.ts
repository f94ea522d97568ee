// The manor's four mounted heads and its standing bear.

import { TROPHY_MESHES } from './data/trophees'
import { base64Bytes, base64Int16, base64Uint16, decodedOnce } from './format'

/** The stored record with arrays in place of its texts; shared by the page. */
export const decodeTrophyMesh = decodedOnce(TROPHY_MESHES, mesh => ({
  ...mesh,
  v: base64Int16(mesh.v),
  i: base64Uint16(mesh.i),
  c: base64Bytes(mesh.c),
  ao: base64Bytes(mesh.ao),
  r: base64Bytes(mesh.r),
  f: base64Bytes(mesh.f),
  sv: base64Int16(mesh.sv),
  si: base64Uint16(mesh.si),
  sf: base64Bytes(mesh.sf),
  sc: base64Bytes(mesh.sc),
}))

export type DecodedTrophy = ReturnType<typeof decodeTrophyMesh>
