import type { VNode } from 'vue'

/** One row of a list that offers something while a person types. */
export interface Suggestion {
  label: string
  icon?: () => VNode
  /** Tells apart what has the same label. */
  detail?: string | null
  /** Stands behind the text. */
  sign?: () => VNode
  /** It leads elsewhere, and looks it. */
  isRedirect?: boolean
  choose(event?: KeyboardEvent): unknown
}
