/**
 * App event that asks open editors for what they hold back, of the page with the given id or, without one, of all.
 * They answer with `update` before `emit` returns: right afterwards the page's content is rewritten or closed.
 */
export const FLUSH_EDITORS = 'editor:flush'
