// The furniture kit, which every family of furniture imports. Never `index.ts`: the catalogue imports them.

export * from './assemblage'
export * from './bibelots'
export * from './matieres'
