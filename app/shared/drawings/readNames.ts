import { decodeXML } from 'entities/decode'

/** Characters for which names may stand in one drawing. */
const longest = 10_000_000

/**
 * The names that a drawing gives to texts (`&ns;`), as a function that puts the texts in their place. Null where a name,
 * or a value that is given to elements unseen, can hide elements or what they refer to. In real drawings names stand for
 * addresses and colours.
 */
export function readNames(declarations: readonly string[]): ((text: string) => string) | null {
  const names = new Map<string, string>()
  for (const declaration of declarations) {
    const values = (declaration.match(/"[^"]*"|'[^']*'/g) ?? []).map(value => decodeXML(value.slice(1, -1)))
    if (/^\s*<!ATTLIST\b/.test(declaration) && values.some(value => /[#&<]|url/i.test(value))) return null
    const [, isParameter, name] = /^\s*<!ENTITY\s+(%\s*)?([^\s"'%]+)/.exec(declaration) ?? []
    if (isParameter || (name && values.some(value => value.includes('<') || value.startsWith('#')))) return null
    if (name && values[0] !== undefined && !names.has(name)) names.set(name, values[0])
  }
  if (names.size === 0) return text => text

  let length = 0
  const expand = (text: string, depth = 0): string =>
    text.replace(/&([^\s&;]+);/g, (reference, name: string) => {
      const value = names.get(name)
      if (value === undefined || depth > 5) return reference
      length += value.length
      if (length > longest) throw new RangeError('The names of a drawing stand for too much')
      return expand(value, depth + 1)
    })
  return text => (text.includes('&') ? expand(text) : text)
}
