/**
 * What has left the window forgets how far it was scrolled. Answers a function that scrolls the wide tables and the code
 * of a page back to where they are now.
 */
export function noteSideways(text: Element): () => void {
  const scrolled = Array.from(text.querySelectorAll('.tableWrapper, pre'), element => ({
    element,
    left: element.scrollLeft,
  })).filter(({ left }) => left !== 0)
  return () => scrolled.forEach(({ element, left }) => (element.scrollLeft = left))
}
