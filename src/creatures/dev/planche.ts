// The creatures on the looking page: every `planche-*.ts` beside this file brings its kinds as its default export.
import type { Planche } from '../../shared/planche-types'

const genres: Planche = {}

for (const [file, load] of Object.entries(import.meta.glob<{ default: Planche }>('./planche-*.ts'))) {
  try {
    Object.assign(genres, (await load()).default)
  } catch (error) {
    console.warn(`planche : ${file} illisible`, error)
  }
}

export default genres
