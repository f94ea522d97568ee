// Which bones move a point of the skin, and by how much: blended where a cut makes new points.

export type SkinShare = [bone: number, share: number]

export function addShare(shares: SkinShare[], bone: number, share: number): void {
  if (share <= 0) return
  const known = shares.find(s => s[0] === bone)
  if (known) known[1] += share
  else shares.push([bone, share])
}

/** The four that matter most, together 1. */
export function strongest(shares: SkinShare[]): SkinShare[] {
  const four = shares.sort((a, b) => b[1] - a[1]).slice(0, 4)
  const sum = four.reduce((total, s) => total + s[1], 0) || 1
  for (const s of four) s[1] /= sum
  while (four.length < 4) four.push([0, 0])
  return four
}
