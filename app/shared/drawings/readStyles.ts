/** What a style has drawn with an element: the name of another one, or the address of a drawing in the drawing. */
export interface Reference {
  property: string
  target: string
}

export type Styles = ReadonlyMap<string, readonly Reference[]>

/** Stands for all elements. */
const ANY = '*'
const comment = /\/\*[^]*?(?:\*\/|$)/g
const reference = /(?<![\w-])([\w-]+)\s*:|url\(\s*(?:"([^"]*)"|'([^']*)'|([^"')\s]*))/gi

/** What the declarations of a style refer to, each with its property. */
export function listReferences(declarations: string): Reference[] {
  if (!/url|\\/i.test(declarations)) return []
  const found: Reference[] = []
  let property = ''
  for (const [, name, ...targets] of withoutEscapes(declarations).matchAll(reference)) {
    if (name !== undefined) property = name.toLowerCase()
    else found.push({ property, target: targets.find(target => target !== undefined)! })
  }
  return found
}

/**
 * The references in the `<style>` of a drawing, by the class, id or name of the elements that they are for. Where a rule
 * picks them otherwise, it counts for all.
 */
export function readStyles(css: string): Styles {
  const styles = new Map<string, Reference[]>()
  if (!/url|\\/i.test(css)) return styles
  // A name could be written with signs that look like the end of a rule.
  const isPlain = !css.includes('\\')
  const around: string[][] = [[ANY]]
  let position = 0
  const text = css.replace(comment, ' ')
  for (const { 0: sign, index } of text.matchAll(/[{}]/g)) {
    const before = text.slice(position, index)
    position = index + 1
    const selectorStart = sign === '{' ? before.lastIndexOf(';') + 1 : before.length
    add(before.slice(0, selectorStart))
    if (sign === '}' && around.length > 1) around.pop()
    if (sign === '{') around.push(isPlain ? keysOf(before.slice(selectorStart), around.at(-1)!) : [ANY])
  }
  add(text.slice(position))
  return styles

  function add(declarations: string): void {
    const references = listReferences(declarations)
    if (references.length === 0) return
    const keys = references.some(({ property }) => property.startsWith('--')) ? [ANY] : around.at(-1)!
    for (const key of keys) {
      const known = styles.get(key) ?? []
      known.push(...references)
      styles.set(key, known)
    }
  }
}

/** Of `g .a, #b`: `.a` and `#b`. */
function keysOf(selectors: string, around: string[]): string[] {
  if (/^\s*@(?:media|supports|layer)/i.test(selectors)) return around
  if (selectors.includes('@')) return [ANY]
  return selectors.split(',').map(selector => {
    const last = selector
      .trim()
      .split(/[\s>+~]+/)
      .at(-1)!
    return /^[\w-]*(?:[.#][\w-]+)*$/.test(last) && last ? (/[.#][\w-]+/.exec(last)?.[0] ?? last) : ANY
  })
}

function withoutEscapes(css: string): string {
  if (!css.includes('\\')) return css
  return css.replace(/\\(?:([\da-f]{1,6})\s?|([^]))/gi, (_all, code?: string, sign?: string) => {
    return code ? String.fromCodePoint(Math.min(parseInt(code, 16), 0x10ffff)) : sign!
  })
}
