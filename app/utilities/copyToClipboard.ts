export interface CopyOptions {
  /** Of the text, such as "text/html". */
  format?: string
  /** Puts further formats of the same on the clipboard. */
  onCopy?: (clipboardData: DataTransfer) => void
}

/** Only the browser's own copy command lets several formats through at once, and it asks no permission. */
export function copyToClipboard(text: string, { format = 'text/plain', onCopy }: CopyOptions = {}): boolean {
  let isCopied = false

  function fillClipboard(event: ClipboardEvent): void {
    if (!event.clipboardData) return
    event.preventDefault()
    // The editor would add its own selection.
    event.stopImmediatePropagation()
    event.clipboardData.setData(format, text)
    onCopy?.(event.clipboardData)
    isCopied = true
  }
  /** Otherwise there is nothing to copy while nothing is selected. */
  const allowCopying = (event: Event) => event.preventDefault()

  window.addEventListener('beforecopy', allowCopying, true)
  window.addEventListener('copy', fillClipboard, true)
  try {
    return document.execCommand('copy') && isCopied
  } finally {
    window.removeEventListener('beforecopy', allowCopying, true)
    window.removeEventListener('copy', fillClipboard, true)
  }
}
