/**
 * The event that asks open editors to report at once what was typed: those of the page with the given id, or without an
 * id all of them. They call `update` before `emit` returns, so the page can be rewritten or closed right after it.
 */
export const FLUSH_EDITORS = 'editor:flush'
