import { renameElement } from '../../paste/readCopiedHtml'
import { copyForOthers } from '../image/copyForOthers'

/**
 * Gives copied pictures their bytes. The addresses at which the window shows them mean nothing elsewhere, or tell where
 * this person's files are.
 */
export function copyPictures(event: ClipboardEvent | DragEvent): void {
  // A picture that is dragged by itself would leave as its address.
  if (event.type === 'dragstart' && event.target instanceof HTMLImageElement) return event.preventDefault()
  const page = event.currentTarget as HTMLElement
  const selection = getSelection()
  const target = 'clipboardData' in event ? event.clipboardData : event.dataTransfer
  if (!target || !selection?.rangeCount) return
  const range = selection.getRangeAt(0)
  const shown = [...page.querySelectorAll('img')].filter(picture => range.intersectsNode(picture))
  if (shown.length === 0) return

  const copy = document.implementation.createHTMLDocument().body
  copy.append(copyWithBlocks(range, page))
  const copies = copyForOthers(shown)
  for (const [index, picture] of copy.querySelectorAll('img').entries()) {
    const address = copies[index]
    picture.src = address ?? ''
    if (!address) renameElement(picture, 'span').textContent = picture.alt || 'Image'
  }
  target.setData('text/html', copy.innerHTML)
  target.setData('text/plain', selection.toString())
  if (event.type === 'copy') event.preventDefault()
}

/** With the list or table around them, without which items and cells would lose their form. */
function copyWithBlocks(range: Range, page: HTMLElement): Node {
  let copy: Node = range.cloneContents()
  for (let around: Node | null = range.commonAncestorContainer; around && around !== page; around = around.parentNode) {
    if (!(around instanceof Element) || !page.contains(around)) continue
    const block = around.cloneNode()
    block.appendChild(copy)
    copy = block
  }
  return copy
}
