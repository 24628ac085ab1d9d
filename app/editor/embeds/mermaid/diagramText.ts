/**
 * The source of a diagram as it is edited. In the page it is stored in one line, with "\n" written out for each line
 * break.
 */
export function toDiagramText(expression: string | null | undefined): string {
  return (expression ?? '').replaceAll('\\n', '\n')
}

export function toExpression(text: string): string {
  return text.replaceAll('\n', '\\n')
}

/** The assistant's diagram without the ``` around it, below the question as a comment. */
export function toGeneratedText(prompt: string, answer: string): string {
  const comments = prompt.split('\n').map(line => `%% ${line}`)
  return `${comments.join('\n')}\n\n${answer.replace(/```(?:mermaid)?/g, '')}`
}
