import { closingFenceOf, fencePattern } from '@/shared/markdown/blockStarts'
import { readDefinition } from '@/shared/pageHtml/patterns'
import type { LinkDefinitions } from './inline/lexInline'

/**
 * Finds the lines that give an address a name, such as `[p]: Plan.md`. Links refer to it: `[my plan][p]`. In the page
 * these lines are text like any other.
 */
export function findDefinitions(lines: readonly string[]): LinkDefinitions {
  const definitions = Object.create(null) as LinkDefinitions
  let codeEnd: RegExp | null = null
  for (const line of lines) {
    const isFence = codeEnd ? codeEnd.test(line) : fencePattern.test(line)
    if (isFence) codeEnd = codeEnd ? null : closingFenceOf(line)
    if (isFence || codeEnd) continue

    const definition = readDefinition(line)
    if (definition) definitions[definition.name.toLowerCase()] ??= definition
  }
  return definitions
}
