const taskPattern = /^\s*(?:[-*+] )?\[([ xX]?)\] /
const itemPattern = /^\s*([-*+]|\d{1,3}[.)]) /

/**
 * Markdown for what was typed as if into an editor: that makes a task of "[] " too, goes on with a list at the next line,
 * and ends the list at an empty one.
 */
export function toMarkdownLines(typed: string): string {
  let marker = ''
  const lines = typed.split('\n').flatMap(line => {
    const box = taskPattern.exec(line)
    const item = itemPattern.exec(line)
    if (!line.trim()) {
      marker = ''
      return ''
    }
    if (box) marker = '- [ ] '
    else if (item) marker = `${item[1]} `
    const text = line.slice((box ?? item)?.[0].length ?? 0)
    return (box && /x/i.test(box[1]!) ? '- [x] ' : marker) + text + (marker ? '' : '\n')
  })
  return lines.join('\n')
}
