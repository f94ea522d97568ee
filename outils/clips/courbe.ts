// The curve that every channel of the keyframe tool draws through its keys.

export type Key = [frame: number, value: number]

/** Never swings past its keys, and comes to rest at each extreme. With a `period` it comes round. */
export function curve(keys: readonly Key[], period = 0): (frame: number) => number {
  const list = (period ? [-period, 0, period] : [0])
    .flatMap(by => keys.map(([f, v]): Key => [f + by, v]))
    .sort((a, b) => a[0] - b[0])
  const n = list.length
  if (n === 1) return () => list[0][1]
  const slopes = list.map(([f, v], i) => {
    if (i === 0 || i === n - 1) return 0
    const h0 = f - list[i - 1][0]
    const h1 = list[i + 1][0] - f
    const d0 = (v - list[i - 1][1]) / h0
    const d1 = (list[i + 1][1] - v) / h1
    if (d0 * d1 <= 0) return 0
    const w0 = 2 * h1 + h0
    const w1 = h1 + 2 * h0
    return (w0 + w1) / (w0 / d0 + w1 / d1)
  })
  return frame => {
    const f = Math.min(Math.max(frame, list[0][0]), list[n - 1][0])
    let i = 0
    while (i < n - 2 && f > list[i + 1][0]) i++
    const h = list[i + 1][0] - list[i][0]
    return hermite(list[i][1], slopes[i] * h, list[i + 1][1], slopes[i + 1] * h, (f - list[i][0]) / h)
  }
}

/** From `a` to `b` as `s` goes from 0 to 1, leaving and arriving at the given rates. */
export function hermite(a: number, leaves: number, b: number, arrives: number, s: number): number {
  return a + (b - a) * s * s * (3 - 2 * s) + s * (1 - s) * (leaves * (1 - s) - arrives * s)
}
