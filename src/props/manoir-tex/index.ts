// The textures of the interiors, and the cache of pictures drawn on a canvas.

export * from './cache'
export * from './couleurs'
export * from './garnitures'
export * from './parois'
export * from './relief'
export * from './sols'
