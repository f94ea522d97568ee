// Memory for the meshes that a shot makes. Touching fresh pages costs its frame many times more than what is written
// into them, so buffers are made when there is time, and come back when their geometry is disposed of.
import { BufferAttribute, BufferGeometry, type TypedArray } from 'three'

export interface ArrayKind<A = TypedArray> {
  new (buffer: ArrayBuffer, offset: number, length: number): A
  readonly BYTES_PER_ELEMENT: number
}

export interface AttributeKind {
  name: string
  size: number
  ctor: ArrayKind
  normalized: boolean
}

const KB = 1024
const SMALLEST = 4 * KB
/** What small arrays are cut from. */
const BLOCK = 256 * KB
/** Buffers that are kept ready, by size: about what a shotgun blast takes. A body's skin needs the largest. */
const STOCK = new Map([
  [SMALLEST, 16],
  [8 * KB, 24],
  [16 * KB, 16],
  [32 * KB, 12],
  [64 * KB, 12],
  [128 * KB, 20],
  [BLOCK, 24],
  [512 * KB, 2],
  [1024 * KB, 3],
  [2048 * KB, 2],
])
/** Bytes that one call stocks, unless a single buffer is larger. */
const STOCK_STEP = 512 * KB

const _free = new Map([...STOCK.keys()].map(size => [size, [] as ArrayBuffer[]]))
let _block = new ArrayBuffer(0)
let _used = 0

/** Makes some of the buffers that are missing; false when none was. */
export function stockRoom(): boolean {
  let made = 0
  for (const [size, free] of _free)
    while (made < STOCK_STEP && free.length < STOCK.get(size)!) {
      // Touched once, its pages are there.
      free.push(new Uint8Array(size).fill(0).buffer)
      made += size
    }
  return made > 0
}

/** It holds whatever was last written into it. */
function takeBuffer(bytes: number): ArrayBuffer {
  let size = SMALLEST
  while (size < bytes) size *= 2
  return _free.get(size)?.pop() ?? _free.get(2 * size)?.pop() ?? new ArrayBuffer(size)
}

function giveBack(buffer: ArrayBuffer): void {
  const free = _free.get(buffer.byteLength)
  if (free && free.length < STOCK.get(buffer.byteLength)!) free.push(buffer)
}

const bytesOf = (kind: ArrayKind<unknown>, length: number): number =>
  Math.ceil((length * kind.BYTES_PER_ELEMENT) / 8) * 8

/** A geometry of which every value is still to be written. Once it is disposed of, it must not be read any more. */
export function blankGeometry(attributes: readonly AttributeKind[], vertices: number): BufferGeometry {
  const bytes = attributes.reduce((sum, { ctor, size }) => sum + bytesOf(ctor, vertices * size), 0)
  const buffer = bytes ? takeBuffer(bytes) : new ArrayBuffer(0)
  const geometry = new BufferGeometry()
  let at = 0
  for (const { name, size, ctor, normalized } of attributes) {
    geometry.setAttribute(name, new BufferAttribute(new ctor(buffer, at, vertices * size), size, normalized))
    at += bytesOf(ctor, vertices * size)
  }
  const release = () => {
    geometry.removeEventListener('dispose', release)
    giveBack(buffer)
  }
  geometry.addEventListener('dispose', release)
  return geometry
}

/** An array of zeros. Its block is freed with the last array in it, so it isn't meant for what lasts long. */
export function smallArray<A>(kind: ArrayKind<A>, length: number): A {
  const bytes = bytesOf(kind, length)
  if (bytes > BLOCK / 4) return new kind(new ArrayBuffer(bytes), 0, length)
  if (_used + bytes > _block.byteLength) {
    _block = new Uint8Array(takeBuffer(BLOCK)).fill(0).buffer
    _used = 0
  }
  _used += bytes
  return new kind(_block, _used - bytes, length)
}
