import type { Slice } from '@tiptap/pm/model'

/** The engine puts this attribute on what it copies. Such content is already formatted and is not read as markdown. */
export const copiedHere = /\bdata-pm-slice\b/

/** Marks what was copied in velnor. Other programs are built on the same engine. */
export const ownCopy = 'data-copied-here'

/** Leaves the text to the engine, which accepts null for this although its types do not say so. */
export const leaveToEngine = null as unknown as Slice
