const lists = 'ul, ol'
const ownBlocks = 'pre, table, blockquote, hr, img, iframe, h1, h2, h3, h4, h5, h6'
const line = 'p, div, h1, h2, h3, h4, h5, h6'

/**
 * Splits the lists of pasted HTML where an item contains more than one line and nested lists, since items cannot hold
 * that here. The numbers continue behind it.
 *
 * Example: a code block within step 2 of a guide comes to stand between "2." and "3.".
 */
export function partLists(body: HTMLElement): void {
  for (const nested of body.querySelectorAll(':is(ul, ol) > :is(ul, ol)')) nested.previousElementSibling?.append(nested)
  const outermost = [...body.querySelectorAll(lists)].filter(list => !list.parentElement!.closest(lists))
  for (const list of outermost) {
    if (list.querySelector(`li :is(${ownBlocks}), li p ~ p`)) list.replaceWith(...partList(list))
  }
}

function partList(list: Element): Element[] {
  const parts: Element[] = []
  let number = Number(list.getAttribute('start') ?? 1)
  let open: Element | null = null
  for (const item of [...list.children]) {
    if (!open) {
      open = list.cloneNode() as Element
      if (list.localName === 'ol') open.setAttribute('start', String(number))
      parts.push(open)
    }
    open.append(item)
    number++
    const behind = takeBlocks(item)
    parts.push(...behind)
    if (behind.length) open = null
  }
  return parts
}

/** Takes out of the item what it cannot hold, and everything behind that. */
function takeBlocks(item: Element): Element[] {
  freeBlocks(item)
  wrapWords(item)
  const [first, ...others] = item.children
  const hasLine = first?.matches(line)
  if (hasLine && /^H\d$/.test(first!.nodeName)) first!.replaceWith(...first!.childNodes)

  const behind: Element[] = []
  for (const element of first && !hasLine ? [first, ...others] : others) {
    const parts = element.matches(lists) ? partList(element) : [element]
    const staysInItem = element.matches(lists) && !behind.length
    element.remove()
    if (staysInItem) item.append(...parts.splice(0, 1))
    behind.push(...parts)
  }
  return behind
}

/** Puts text that stands beside blocks into a paragraph of its own. */
function wrapWords(item: Element): void {
  let words: Element | null = null
  for (const node of [...item.childNodes]) {
    const isBlock = node instanceof Element && node.matches(`${lists}, ${line}, ${ownBlocks}`)
    if (isBlock) words = null
    else if (words) words.append(node)
    else if (node.textContent?.trim()) {
      words = document.createElement('p')
      node.before(words)
      words.append(node)
    } else node.remove()
  }
}

/** Moves images, code and the like up to the level of the item. Web pages put them into paragraphs and boxes. */
function freeBlocks(item: Element): void {
  for (const block of item.querySelectorAll(ownBlocks)) {
    if (block.closest('li') !== item || block.parentElement!.closest('pre, table, blockquote')) continue
    while (block.parentElement !== item) {
      const around = block.parentElement!
      // The text behind it in the same paragraph goes on below.
      const rest = around.cloneNode() as Element
      while (block.nextSibling) rest.append(block.nextSibling)
      around.after(block)
      if (rest.textContent.trim() || rest.querySelector(ownBlocks)) block.after(rest)
      if (!around.textContent.trim() && !around.children.length) around.remove()
    }
  }
}
