// Memory for the many small arrays that a shot makes: marks and channel walls. Asking for each of them, and touching
// fresh pages, would cost its frame more than what is written into them.

type Kind<A> = new (buffer: ArrayBuffer, offset: number, length: number) => A

const BLOCK = 1 << 18
const READY = 4

const _ready: ArrayBuffer[] = []
let _block = new ArrayBuffer(0)
let _used = 0

function newBlock(): ArrayBuffer {
  const block = new ArrayBuffer(BLOCK)
  // Touched once, its pages are there.
  new Uint8Array(block).fill(0)
  return block
}

/** Has blocks ready for the next shots; called when there is time. */
export function stockRoom(): void {
  while (_ready.length < READY) _ready.push(newBlock())
}

/** An array of zeros. Its block is freed with the last array in it, so it isn't meant for what lasts long. */
export function smallArray<A>(kind: Kind<A> & { BYTES_PER_ELEMENT: number }, length: number): A {
  const bytes = Math.ceil((length * kind.BYTES_PER_ELEMENT) / 8) * 8
  if (bytes > BLOCK / 4) return new kind(new ArrayBuffer(bytes), 0, length)
  if (_used + bytes > _block.byteLength) {
    _block = _ready.pop() ?? newBlock()
    _used = 0
  }
  _used += bytes
  return new kind(_block, _used - bytes, length)
}
