import { closingFenceOf, definitionPattern, fencePattern } from '../blockStarts'
import type { LinkDefinitions } from './inline/lexInline'

/** Addresses that links elsewhere refer to by name. The lines stay in the page: they are text like any other. */
export function findDefinitions(lines: readonly string[]): LinkDefinitions {
  const definitions = Object.create(null) as LinkDefinitions
  let codeEnd: RegExp | null = null
  for (const line of lines) {
    const isFence = codeEnd ? codeEnd.test(line) : fencePattern.test(line)
    if (isFence) codeEnd = codeEnd ? null : closingFenceOf(line)
    if (isFence || codeEnd) continue

    const match = line.includes(']:') ? definitionPattern.exec(line) : null
    if (!match) continue
    const [, text = '', address = '', title] = match
    const name = text.trim().replace(/\s+/g, ' ')
    definitions[name.toLowerCase()] ??= { name, href: address.replace(/\\([()_*~])/g, '$1'), title }
  }
  return definitions
}
