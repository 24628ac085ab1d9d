import { readStatements, type Reference, type Statement } from './readStatements'

export type Styles = ReadonlyMap<string, readonly Reference[]>

/** Stands for all elements. */
const ANY = '*'
const mayMatter = /url|data:|path|\\/i

/** What the declarations of a style refer to, each with its property. */
export function listReferences(declarations: string): Reference[] {
  return mayMatter.test(declarations) ? [...readStatements(declarations)].flatMap(referencesOf) : []
}

/**
 * The references in the `<style>` of a drawing, by the class, id or name of the elements that they are for. Where a rule
 * picks them otherwise, it counts for all. Null where it takes in other styles, which could have any element drawn with
 * any other.
 */
export function readStyles(sheets: readonly string[]): Styles | null {
  const styles = new Map<string, Reference[]>()
  for (const sheet of sheets) {
    const around: string[][] = [[ANY]]
    for (const statement of mayMatter.test(sheet) ? readStatements(sheet) : []) {
      const references = referencesOf(statement)
      if (/^\s*@import/i.test(statement.text) && references.some(({ target }) => /^data:/i.test(target))) return null
      add(references, around.at(-1)!)
      if (statement.end === '}' && around.length > 1) around.pop()
      if (statement.end === '{') around.push(keysOf(statement.text, around.at(-1)!))
    }
  }
  return styles

  function add(references: Reference[], around: string[]): void {
    if (references.length === 0) return
    for (const key of references.some(({ property }) => property.startsWith('--')) ? [ANY] : around) {
      const known = styles.get(key) ?? []
      known.push(...references)
      styles.set(key, known)
    }
  }
}

/** A shape that a style gives to a path is no address, but tells how many corners it has. */
function referencesOf({ property, references }: Statement): Reference[] {
  return property === 'd' ? [...references, { property, target: '' }] : references
}

/** Of `g .a, #b`: `.a` and `#b`. */
function keysOf(selectors: string, around: string[]): string[] {
  if (/^\s*@font-face/i.test(selectors)) return []
  if (/^\s*@(?:media|supports|layer)/i.test(selectors)) return around
  if (selectors.includes('@')) return [ANY]
  return selectors.split(',').map(selector => {
    const last = selector
      .trim()
      .split(/[\s>+~]+/)
      .at(-1)!
    // The steps of an animation have names of their own.
    const isPlain = /^[\w-]*(?:[.#][\w-]+)*$/.test(last) && last && !/^(?:from|to)$/i.test(last)
    return isPlain ? (/[.#][\w-]+/.exec(last)?.[0] ?? last) : ANY
  })
}
