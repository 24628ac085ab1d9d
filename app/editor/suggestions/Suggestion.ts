import type { VNode } from 'vue'

/** One row in a list of suggestions. */
export interface Suggestion {
  /** Tells it from others with the same label, and is still the same when the label changes. */
  id?: string | null
  label: string
  icon?: () => VNode
  /** Distinguishes rows with the same label, such as the folder of a page. */
  detail?: string | null
  /** Shown behind the label. */
  sign?: () => VNode
  /** Choosing it leads to another place in the application. It is shown in another colour. */
  isRedirect?: boolean
  choose(event?: KeyboardEvent): unknown
}

export function suggestionKey({ id, label }: Suggestion): string {
  return id ?? label
}
