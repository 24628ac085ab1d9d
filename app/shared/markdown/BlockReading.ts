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
  /**
   * Pasted lines may also be a letter, a poem, a log or a part of something, in which signs and blanks mean less:
   *
   * - Indented lines are no code. Code that nothing closes is text.
   * - An item is nested by one blank or two, also below "1.". A line further out than its list is none of it.
   * - The line right below a quote is an answer to it. The one below a table is text, unless it has a "|".
   * - An empty line between a text and a list was seen, and stays one.
   * - A line below an item goes on with it only if it was wrapped. Otherwise it is an item below that one.
   * - `markText` keeps lines text that only look like markdown.
   */
  pasted?: {
    markText: (lines: readonly string[]) => readonly string[]
    isWrapped: (above: string, line: string) => boolean
  }
  readText: (text: string, place: TextPlace) => Node[]
  /** A line in which markdown means nothing. */
  readLiteral: (line: string) => Node[]
  /** A table that markdown cannot express. */
  readHtmlTable?: (line: string) => Node | null
  /** The id under which the page keeps a task. */
  idOnPage: (taskId: string) => string
}
