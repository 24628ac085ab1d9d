import { readDefinition } from '@/shared/pageHtml/patterns'
import { closingFenceOf, fencePattern } from '../blockStarts'
import type { LinkDefinitions } from './inline/lexInline'

/** Addresses that links elsewhere refer to by name. The lines stay in the page: they are text like any other. */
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
