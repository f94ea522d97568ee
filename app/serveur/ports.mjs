// Where the game and its tools are served. Plain JavaScript: the bundler's settings read it too.
// What a browser keeps, saved games or unsaved maps, belongs to the address: these stay as they are.

export const PORT = 41573

/** The development server's, which `npm run dev` starts. */
export const PORT_ATELIER = 41574
