/** The `type` of a recurring task's exception record that cancels one occurrence. */
export const EXCEPTION_CANCELLED = 'exception_cancelled'

/** Below this width in pixels a tab shows its side panel detached from the content. */
export const PANEL_DETACH_WIDTH = 768

export const HASH_SEED = 257
