/** Writes the rules of the page's own style sheets into the elements that follow them. */
export function writeStylesOut(page: Document): void {
  for (const sheet of page.styleSheets) {
    for (const rule of sheet.cssRules) {
      if (!(rule instanceof CSSStyleRule) || !rule.style.length) continue
      for (const element of page.body.querySelectorAll(rule.selectorText)) {
        element.setAttribute('style', `${rule.style.cssText} ${element.getAttribute('style') ?? ''}`)
      }
    }
  }
}

/** Takes away what a style hides though it has its place, and the lines below links, which they have anyway. */
export function tidyStyles(body: HTMLElement): void {
  for (const part of body.querySelectorAll<HTMLElement>('[style*="visibility"]')) {
    const isHidden = part.style.visibility === 'hidden' && !part.querySelector('[style*="visible"]')
    if (isHidden) part.replaceChildren()
  }
  for (const { style } of body.querySelectorAll<HTMLElement>('a[href][style], a[href] [style]')) {
    if (style.textDecorationLine === 'underline') style.textDecoration = ''
  }
}
