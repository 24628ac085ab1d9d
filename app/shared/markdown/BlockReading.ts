import type { Node } from '@tiptap/pm/model'

/**
 * Where a text stands. "page": pictures are answered among the text, and become blocks. "cell": so are line breaks
 * (`<br>`). "line": a heading or a list item can hold neither, so they stay text.
 */
export type TextPlace = 'page' | 'cell' | 'line'

/**
 * What the reader of blocks leaves to those who ask it. A file names pages and pictures in its text, which only the vault
 * knows. Pasted text is read by the rules of the editor.
 */
export interface BlockReading {
  /** Those that the page has so far. A copied line must not make a second task with the same id. */
  taskIds: Set<string>
  /** How many more blocks are read. See `takeRoom`. */
  room?: { blocks: number }
  readText: (text: string, place: TextPlace) => Node[]
  /** A line in which markdown means nothing. */
  readLiteral: (line: string) => Node[]
  /** A table that markdown cannot express. */
  readHtmlTable?: (line: string) => Node | null
  /** The id under which the page keeps a task. */
  idOnPage: (taskId: string) => string
}
