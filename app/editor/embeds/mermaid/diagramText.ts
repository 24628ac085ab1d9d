/** In a page, a backslash and "n" stand for a line break. */
export function toDiagramText(expression: string | null | undefined): string {
  return (expression ?? '').replaceAll('\\n', '\n')
}

export function toExpression(text: string): string {
  return text.replaceAll('\n', '\\n')
}

/** What the assistant answered, without its fence, below what it was asked as comments. */
export function toGeneratedText(prompt: string, answer: string): string {
  const comments = prompt.split('\n').map(line => `%% ${line}`)
  return `${comments.join('\n')}\n\n${answer.replace(/```(?:mermaid)?/g, '')}`
}
