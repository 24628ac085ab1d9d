/** Whether one text was probably made from the other: both have most of their lines in common. */
export function isAlike(one: string, other: string): boolean {
  const [lines, others] = [one, other].map(text => new Set(linesOf(text))) as [Set<string>, Set<string>]
  const shared = [...lines].filter(line => others.has(line))
  return 4 * lengthOf(shared) > lengthOf(lines) + lengthOf(others)
}

/** Of markdown or of a page's HTML, without blank ones, and without the ids that each device gives to tasks and headings. */
export function linesOf(text = ''): string[] {
  const words = text.replace(/(<[^<>]*?) (?:data-)?id="[^"<>]*"/g, '$1')
  return words.split(/\n|(?<=<\/(?:p|li|h\d)>)/).flatMap(line => line.trim() || [])
}

export function lengthOf(lines: Iterable<string>): number {
  return [...lines].reduce((sum, line) => sum + line.length, 0)
}
