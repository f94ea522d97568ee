// Which bones move a point of the skin, and by how much: blended where a cut makes new points.

export type SkinShare = [bone: number, share: number]

interface Values {
  [i: number]: number
}

/** The bones of up to three points of skin, and of any point between them. */
export class SkinBlend {
  private readonly bones = new Int32Array(12)
  /** For each bone, its share of each of the points. */
  private readonly shares = new Float64Array(36)
  private readonly mixed = new Float64Array(12)
  private count = 0

  clear(): void {
    this.count = 0
  }

  add(point: number, bone: number, share: number): void {
    if (share <= 0) return
    const { bones, shares } = this
    let i = 0
    while (i < this.count && bones[i] !== bone) i++
    if (i === this.count) {
      bones[this.count++] = bone
      shares[i * 3] = shares[i * 3 + 1] = shares[i * 3 + 2] = 0
    }
    shares[i * 3 + point]! += share
  }

  /** Where the second point counts `u` and the third `v`: the four bones that matter most, strongest first. */
  write(u: number, v: number, out: Values, bonesAt: number, sharesAt: number): void {
    const { bones, shares, mixed, count } = this
    let whole = 0
    for (let i = 0; i < count; i++)
      whole += mixed[i] = (1 - u - v) * shares[i * 3]! + u * shares[i * 3 + 1]! + v * shares[i * 3 + 2]!
    let kept = 0
    for (let e = 0; e < 4; e++) {
      let best = -1
      let most = 0
      for (let i = 0; i < count; i++)
        if (mixed[i]! > most) {
          best = i
          most = mixed[i]!
        }
      if (best >= 0) mixed[best] = 0
      out[bonesAt + e] = best < 0 ? 0 : bones[best]!
      out[sharesAt + e] = most
      kept += most
    }
    if (count > 4) for (let e = 0; e < 4; e++) out[sharesAt + e]! *= whole / kept
  }

  /** The same as a list, without the bones that have no share. */
  at(u: number, v = 0): SkinShare[] {
    this.write(u, v, _four, 0, 4)
    const list: SkinShare[] = []
    for (let e = 0; e < 4 && _four[4 + e]; e++) list.push([_four[e]!, _four[4 + e]!])
    return list
  }
}

const _four = new Float32Array(8)
