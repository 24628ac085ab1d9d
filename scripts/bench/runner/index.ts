import type { Figure } from '../Figure'

export { measure } from './measure'

/** Imported together, so that they can share what takes long to prepare. */
const files = import.meta.glob<Figure | Figure[]>(['../*.ts', '!../Figure.ts'], { eager: true, import: 'default' })

export const figures = Object.values(files).flat()
