// All that an item builder makes its pieces and paints its atlas with.

export * from './assembly'
export * from './atlas'
export * from './cartridges'
export * from './colours'
export * from './geometry'
export * from './keykit'
export * from './outlines'
export * from './papers'
export * from './pen'
export * from './sweeps'
