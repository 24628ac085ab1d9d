/** Items of lists keep their blanks too, and so do poems, in letters of different widths. */
function isText(part: HTMLElement): boolean {
  return part.matches('li, pre *, code *') || /serif|system-ui/.test(part.style.fontFamily)
}

/**
 * Joins the lines of code that only looks like code, by `white-space: pre`, as browsers copy a part of it. What is a
 * single line stays within its text.
 */
export function joinDrawnCode(body: HTMLElement): void {
  const drawn: Element[] = []
  for (const part of body.querySelectorAll<HTMLElement>('[style*="white-space"]')) {
    if (part.style.whiteSpace !== 'pre' || isText(part)) continue
    if (!drawn.length || part.previousSibling !== drawn.at(-1)) {
      drawn.push(body.ownerDocument.createElement('pre'))
      part.before(drawn.at(-1)!)
    }
    drawn.at(-1)!.append(part)
  }
  for (const code of drawn) {
    const hasLines = code.textContent.trim().includes('\n') || code.querySelector('br, div + div, p + p') !== null
    if (!hasLines) code.replaceWith(...code.childNodes)
  }
}
