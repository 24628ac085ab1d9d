/**
 * Makes an element from HTML of our own, never from a page. It is cloned for pieces that occur by the hundred, such as
 * tasks.
 */
export function createElement(html: string): HTMLElement {
  const template = document.createElement('template')
  template.innerHTML = html.replace(/>\s+</g, '><').trim()
  return template.content.firstElementChild as HTMLElement
}
