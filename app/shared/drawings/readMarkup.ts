/** What ends a part of a drawing that holds no elements. */
const ends: Record<string, string> = { '<!--': '-->', '<![CDATA[': ']]>', '<?': '?>', '"': '"', "'": "'" }

export interface Markup {
  /** Elements and texts alone: no comments, instructions and declarations. */
  text: string
  /** What the drawing declares for itself, such as `<!ENTITY ns "http://…">`. */
  declarations: string[]
  /** Such as `<?xml-stylesheet …?>`. */
  instructions: string[]
}

/**
 * Takes a drawing apart as a browser does it, which stops at the first part without an end: a sign in a comment is not
 * an element.
 */
export function readMarkup(svg: string): Markup {
  const markup: Markup = { text: '', declarations: [], instructions: [] }
  const start = /<!--|<!\[CDATA\[|<\?|<!DOCTYPE/g
  let position = 0
  for (let found = start.exec(svg); found; found = start.exec(svg)) {
    const [sign] = found
    markup.text += svg.slice(position, found.index)
    const from = start.lastIndex
    const end = sign in ends ? behind(svg, ends[sign]!, from) : readDeclarations(svg, from, markup.declarations)
    if (end < 0) return markup
    const content = svg.slice(from, end - (ends[sign]?.length ?? 0))
    if (sign === '<?') markup.instructions.push(content)
    if (sign === '<![CDATA[') markup.text += content.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
    position = start.lastIndex = end
  }
  markup.text += svg.slice(position)
  return markup
}

/** Answers where it ends, or -1. */
function readDeclarations(svg: string, from: number, declarations: string[]): number {
  const part = /<!--|<\?|["'[\]>]/g
  part.lastIndex = from
  let position = from
  let text = ''
  let isInside = false
  for (let found = part.exec(svg); found; found = part.exec(svg)) {
    const [sign] = found
    if (sign === '>' && !isInside) return part.lastIndex
    if (sign === '[') isInside = true
    if (sign === ']') isInside = false
    const end = sign in ends ? behind(svg, ends[sign]!, part.lastIndex) : part.lastIndex
    if (end < 0) return -1
    const isRead = !sign.startsWith('<')
    text += svg.slice(position, isRead ? end : found.index)
    position = part.lastIndex = end
    if (sign !== '>' && sign !== '[') continue
    if (sign === '>') declarations.push(text)
    text = ''
  }
  return -1
}

function behind(text: string, end: string, from: number): number {
  const index = text.indexOf(end, from)
  return index < 0 ? -1 : index + end.length
}
