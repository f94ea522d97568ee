// A list that is filled anew in every frame. Setting an array's length to 0 throws its storage away, and a long one
// grows back through a dozen copies; here the old entries are written over.

export class Refill<T> {
  private count = 0

  constructor(readonly list: T[] = []) {}

  add(item: T): void {
    this.list[this.count++] = item
  }

  addAll(items?: readonly T[] | null): void {
    if (items) for (let i = 0; i < items.length; i++) this.add(items[i])
  }

  /** The list now holds what was added since the last call, and nothing else. */
  done(): T[] {
    this.list.length = this.count
    this.count = 0
    return this.list
  }
}
