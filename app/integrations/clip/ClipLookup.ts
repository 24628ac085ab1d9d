export interface ClipTexts {
  header: string
  /** The placeholder of the address field. */
  address: string
  /** Given only where there are items to choose from. */
  picker?: { title: string; placeholder: string; searchPlaceholder: string }
}

export type ClipResult = { id: string } | { error: string }

/** What a lookup can tell before it has its result. */
export interface ClipProgress {
  select: (id: string) => void
  /** Called when the service is being asked. The text is shown if that fails. */
  fetching: (failureText?: string) => void
}

/** Finds the clip for the text of the address field, which is never empty. */
export type ClipLookup = (text: string, progress: ClipProgress) => ClipResult | Promise<ClipResult>
