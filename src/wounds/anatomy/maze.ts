// One closed way through every cell of a region: how a gut finds room in a belly.
import type { Generator } from '../../shared/random'

export type Cell = [x: number, y: number]

/**
 * Walks round a random tree over blocks of 2 × 2 open cells, so that each cell is met once and the next one is
 * always a neighbour. Null when no block is open.
 */
export function mazeLoop(
  width: number,
  height: number,
  open: (x: number, y: number) => boolean,
  rand: Generator,
): Cell[] | null {
  const W = Math.floor(width / 2)
  const H = Math.floor(height / 2)
  const free = Array.from({ length: W * H }, (_, at) => {
    const x = 2 * (at % W)
    const y = 2 * Math.floor(at / W)
    return open(x, y) && open(x + 1, y) && open(x, y + 1) && open(x + 1, y + 1)
  })
  const start = nearestToMiddle(free, W, H)
  if (start < 0) return null

  const links = new Map<number, number[]>()
  const id = (x: number, y: number) => x + y * width
  const join = (a: number, b: number) => {
    for (const [from, to] of [
      [a, b],
      [b, a],
    ] as const) {
      const known = links.get(from)
      if (known) known.push(to)
      else links.set(from, [to])
    }
  }
  const part = (a: number, b: number) => {
    links.set(
      a,
      links.get(a)!.filter(n => n !== b),
    )
    links.set(
      b,
      links.get(b)!.filter(n => n !== a),
    )
  }

  const { visited, edges } = randomTree(free, W, H, start, rand)
  for (const at of visited) {
    const x = 2 * (at % W)
    const y = 2 * Math.floor(at / W)
    join(id(x, y), id(x + 1, y))
    join(id(x + 1, y), id(x + 1, y + 1))
    join(id(x + 1, y + 1), id(x, y + 1))
    join(id(x, y + 1), id(x, y))
  }
  // Where the tree runs from one block to the next, their rings open towards each other and become one.
  for (const [from, to] of edges) {
    const first = Math.min(from, to)
    const x = 2 * (first % W)
    const y = 2 * Math.floor(first / W)
    const across = Math.abs(to - from) === 1 && W > 1
    const [a, b, c, d] = across
      ? [id(x + 1, y), id(x + 1, y + 1), id(x + 2, y), id(x + 2, y + 1)]
      : [id(x, y + 1), id(x + 1, y + 1), id(x, y + 2), id(x + 1, y + 2)]
    part(a, b)
    part(c, d)
    join(a, c)
    join(b, d)
  }

  const first = id(2 * (start % W), 2 * Math.floor(start / W))
  const path: Cell[] = []
  let before = -1
  let here = first
  do {
    path.push([here % width, Math.floor(here / width)])
    const next = links.get(here)!.find(n => n !== before)!
    before = here
    here = next
  } while (here !== first && path.length < links.size)
  return path
}

function nearestToMiddle(free: boolean[], W: number, H: number): number {
  let [best, least] = [-1, Infinity]
  free.forEach((isFree, at) => {
    const distance = ((at % W) - (W - 1) / 2) ** 2 + (Math.floor(at / W) - (H - 1) / 2) ** 2
    if (isFree && distance < least) [best, least] = [at, distance]
  })
  return best
}

function randomTree(free: boolean[], W: number, H: number, start: number, rand: Generator) {
  const visited = new Set([start])
  const edges: [number, number][] = []
  const stack = [start]
  while (stack.length) {
    const at = stack.at(-1)!
    const [x, y] = [at % W, Math.floor(at / W)]
    const ways = [
      x + 1 < W ? at + 1 : -1,
      x > 0 ? at - 1 : -1,
      y + 1 < H ? at + W : -1,
      y > 0 ? at - W : -1,
    ].filter(to => to >= 0 && free[to] && !visited.has(to))
    if (!ways.length) {
      stack.pop()
      continue
    }
    const to = ways[Math.floor(rand() * ways.length)]!
    visited.add(to)
    edges.push([at, to])
    stack.push(to)
  }
  return { visited, edges }
}
