/** For pieces of the page that are drawn by the hundred: made once of our own text, then cloned. */
export function createElement(html: string): HTMLElement {
  const template = document.createElement('template')
  template.innerHTML = html.replace(/>\s+</g, '><').trim()
  return template.content.firstElementChild as HTMLElement
}
