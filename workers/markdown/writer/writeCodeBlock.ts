import type { Node } from '@tiptap/pm/model'

export function writeCodeBlock(block: Node): string[] {
  const { language, info } = block.attrs as Record<string, string | null>
  const description = [language, language && info].filter(Boolean).join(' ').replaceAll('`', '')
  return writeFenced(block.textContent.split('\n'), description)
}

export function writeDiagram(block: Node): string[] {
  const source = sourceOfDiagram(block)
  return writeFenced(source ? source.split('\n') : [], 'mermaid')
}

export function sourceOfDiagram({ attrs }: Node): string {
  return String(attrs.expression).replaceAll('\\n', '\n')
}

/** Lines that hold "```" themselves stand between longer fences. */
function writeFenced(lines: readonly string[], description: string): string[] {
  const fences = lines.flatMap(line => /^[ \t]*(`{3,})/.exec(line)?.[1] ?? [])
  const fence = '`'.repeat(Math.max(2, ...fences.map(({ length }) => length)) + 1)
  return [fence + description, ...lines, fence]
}

/** Two dollars that follow each other would end the formula; in TeX a blank between them means nothing. */
export function writeFormula(block: Node): string[] {
  const source = String(block.attrs.expression)
    .trim()
    .replace(/\$(?=\$)/g, '$ ')
  return source ? ['$$', ...source.split('\n'), '$$'] : ['']
}
