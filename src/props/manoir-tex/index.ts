// The textures of the interiors, and the cache of pictures drawn on a canvas.

export * from './cache'
export * from './couleurs'
export * from './esquisses'
export * from './garnitures'
export * from './parois'
export * from './pinceau'
export * from './relief'
export * from './sols'
export * from './toiles'
