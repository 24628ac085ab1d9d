/**
 * Finds the beginning of `[](Plan.md)`, and `![photo]()`. Escaped signs are matched first, so that `\[](Plan.md)` is
 * not found.
 */
const pattern = /\\.|(?<!!)\[\]\([^)[!\n]*|!\[[^[\]\n]*\]\([ \t]*\)/g

export function replaceEmptyLinks(markdown: string, replace: (link: string) => string): string {
  if (!markdown.includes('](')) return markdown
  return markdown.replace(pattern, found => (found.startsWith('\\') ? found : replace(found)))
}
