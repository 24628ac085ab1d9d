/** Elements within a line of text. All others begin a new one. */
const inline =
  /^(?:a|abbr|b|bdi|bdo|big|cite|code|del|em|font|i|ins|kbd|label|mark|o:p|q|s|samp|small|span|strike|strong|sub|sup|time|tt|u|var|inline-katex-component)$/
const block = 'address, article, blockquote, div, dl, h1, h2, h3, h4, h5, h6, hr, ol, p, pre, section, table, ul'
/** Their line breaks are read with them. */
const others = 'li, td, th, pre, table'

/**
 * Makes a paragraph of each line of text that ends with `<br>`, as mails and messages have them, also of the empty ones.
 * The engine would drop these, and an empty line would end the quote around it.
 */
export function readForeignLines(body: HTMLElement): void {
  for (const mark of body.querySelectorAll('br.Apple-interchange-newline')) mark.remove()
  for (const lineBreak of body.querySelectorAll('br')) {
    if (!lineBreak.parentElement!.closest(others)) liftBreak(lineBreak)
  }
  const boxes = new Set([...body.querySelectorAll('br')].map(({ parentElement }) => parentElement!))
  for (const box of boxes) if (!box.closest(others)) partLines(box)
}

/** Some programs put bold type around everything that they copy. */
function isInline(element: Element): boolean {
  return inline.test(element.localName) && !element.querySelector(block)
}

/** Moves the break out of bold words, links and the like, which are divided by it. */
function liftBreak(lineBreak: Element): void {
  for (let around = lineBreak.parentElement!; isInline(around); around = lineBreak.parentElement!) {
    const rest = around.cloneNode() as Element
    while (lineBreak.nextSibling) rest.append(lineBreak.nextSibling)
    around.after(lineBreak)
    if (rest.hasChildNodes()) lineBreak.after(rest)
  }
}

function partLines(box: Element): void {
  const isLine = /^(?:p|h\d)$/.test(box.localName)
  const createLine = () => (isLine ? (box.cloneNode() as Element) : document.createElement('p'))
  const parts: Node[] = []
  let line: Element | null = null
  for (const node of [...box.childNodes]) {
    if (node.nodeName === 'BR') {
      parts.push(line ?? createLine())
      line = null
    } else if (node instanceof Element && !isInline(node)) {
      if (line) parts.push(line)
      parts.push(node)
      line = null
    } else if (line || node.textContent?.trim()) {
      line ??= createLine()
      line.append(node)
    }
  }
  if (line) parts.push(line)
  const isEndOfLine = box.localName === 'body' && box.lastChild?.nodeName === 'BR' && parts.length > 1
  if (isEndOfLine && !parts.at(-1)!.hasChildNodes()) parts.pop()
  if (isLine) box.replaceWith(...parts)
  else box.replaceChildren(...parts)
}
