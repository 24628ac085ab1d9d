/** What a style has drawn with an element: the name of another one, or the address of a drawing in the drawing. */
export interface Reference {
  property: string
  target: string
}

/** A part of a style up to the next sign that ends one. */
export interface Statement {
  /** What stands before its first colon, as the browser reads it. */
  property: string
  /** All of it, where texts and addresses are only `""`: the selector of a rule. */
  text: string
  references: Reference[]
  end: string
}

const name = /(?:[\w\u0080-\uffff-]|\\[\da-f]{1,6}\s?|\\[^\n\f\r])+/iy
const quoted = /"(?:[^"\\\n\f\r]|\\[^])*|'(?:[^'\\\n\f\r]|\\[^])*/y
const address = /\s*(?!["'\s])(?:[^)\\]|\\[^])*/y

/** Takes a style apart as a browser does it: a brace in a text, or an address in a comment, is none. */
export function* readStatements(css: string): Generator<Statement> {
  let position = 0
  let statement: Statement = { property: '', text: '', references: [], end: '' }
  let lastName = ''
  const take = (pattern: RegExp): string | null => {
    pattern.lastIndex = position
    const found = pattern.exec(css)?.[0]
    if (!found) return null
    position += found.length
    return withoutEscapes(found)
  }
  const refer = (target: string) => {
    statement.references.push({ property: statement.property, target: target.trim() })
    statement.text += '""'
  }

  while (position < css.length) {
    const sign = css[position]!
    if (css.startsWith('/*', position)) {
      const end = css.indexOf('*/', position + 2)
      position = end < 0 ? css.length : end + 2
      continue
    }
    const word = take(name)
    if (word !== null) {
      lastName = word
      statement.text += /^[\w-]*$/.test(word) ? word : '""'
      if (word.toLowerCase() !== 'url' || css[position] !== '(') continue
      position++
      const target = take(address)
      if (target !== null) refer(target)
      else lastName = 'url('
      continue
    }
    const text = take(quoted)
    if (text !== null) {
      if (css[position] === sign) position++
      // Some functions take an address without saying so.
      if (lastName === 'url(' || /^.\s*data:/i.test(text)) refer(text.slice(1))
      else statement.text += '""'
      lastName = ''
      continue
    }
    position++
    if (sign === ':' && !statement.property) statement.property = lastName.toLowerCase()
    if (sign === '{' || sign === '}' || sign === ';') {
      yield { ...statement, end: sign }
      statement = { property: '', text: '', references: [], end: '' }
    } else statement.text += sign
    if (!/\s/.test(sign)) lastName = ''
  }
  yield statement
}

function withoutEscapes(css: string): string {
  if (!css.includes('\\')) return css
  return css.replace(/\\(?:([\da-f]{1,6})\s?|\n|([^]))/gi, (_all, code?: string, sign = '') => {
    return code ? String.fromCodePoint(Math.min(parseInt(code, 16), 0x10ffff)) : String(sign)
  })
}
