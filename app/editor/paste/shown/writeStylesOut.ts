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
