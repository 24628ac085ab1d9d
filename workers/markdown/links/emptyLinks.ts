/** How a link without a text begins, or a picture without an address; or an escaped sign, which opens neither. */
const pattern = /\\.|(?<!!)\[\]\([^)[!\n]*|!\[[^[\]\n]*\]\([ \t]*\)/g

export function replaceEmptyLinks(markdown: string, replace: (link: string) => string): string {
  if (!markdown.includes('](')) return markdown
  return markdown.replace(pattern, found => (found.startsWith('\\') ? found : replace(found)))
}
