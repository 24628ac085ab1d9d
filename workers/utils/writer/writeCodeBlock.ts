/*
 * Puts code, diagrams and formulas between fences, one array entry for each line.
 */
import type { Node } from '@tiptap/pm/model'

export function writeCodeBlock(block: Node): string[] {
  const code = block.textContent
  // A fence within the code must not end it.
  const longestFence = Math.max(2, ...[...code.matchAll(/^[ \t]*(`{3,})/gm)].map(match => match[1]!.length))
  // A line of four backticks in the code makes the fence five long; without any it is three.
  const fence = '`'.repeat(longestFence + 1)
  const { language, info } = block.attrs as Record<string, string | null>
  // Info without a language is left out, or its first word would be read as the language.
  const description = [language, language && info].filter(Boolean).join(' ').replaceAll('`', '')
  return [fence + description, ...code.split('\n'), fence]
}

export function writeDiagram(block: Node): string[] {
  const source = String(block.attrs.expression)
  return ['```mermaid', ...(source ? source.replaceAll('\\n', '\n').split('\n') : []), '```']
}

export function writeFormula(block: Node): string[] {
  const source = String(block.attrs.expression).trim()
  return source ? ['$$', ...source.split('\n'), '$$'] : ['']
}
