import { Fragment, type Mark, type Node } from '@tiptap/pm/model'

const addressOf = (node: Node) => linkOf(node)?.attrs.href as string | undefined

/**
 * Gives the links of a page the addresses that its file defines for them now. `stored` is the page before the change
 * that is being written, `read` is its file.
 *
 * Example: a page has the link `[plan][p]` and the line `[p]: Plan.md`. Somebody edits that line to `[p]: Aim.md`. The
 * file is right, but the link in the stored page still has the address "Plan.md". At the next save that would look like
 * a change of the link, and the file would get `[plan](Plan.md)`.
 */
export function followDefinitions(page: Node, stored: Node, read: Node): Node {
  const [former, present] = [stored, read].map(listLinks) as [Node[], Node[]]
  if (former.length !== present.length || former.some(({ text }, at) => text !== present[at]!.text)) return page

  const moved = new Map<string, string>()
  former.forEach((link, at) => {
    const address = addressOf(present[at]!)!
    if (addressOf(link) !== address) moved.set(keyOf(link), address)
  })
  return moved.size > 0 ? withAddresses(page, moved) : page
}

function listLinks(page: Node): Node[] {
  const links: Node[] = []
  page.descendants(node => {
    if (node.isText && linkOf(node)) links.push(node)
  })
  return links
}

function linkOf({ marks }: Node): Mark | undefined {
  return marks.find(({ type }) => type.name === 'link')
}

function keyOf(link: Node): string {
  return `${link.text}\0${addressOf(link)}`
}

function withAddresses(node: Node, moved: ReadonlyMap<string, string>): Node {
  const link = linkOf(node)
  const href = link && node.isText ? moved.get(keyOf(node)) : undefined
  if (link && href) return node.mark(link.type.create({ ...link.attrs, href }).addToSet(node.marks))
  if (node.isLeaf) return node
  return node.copy(Fragment.fromArray(node.content.content.map(child => withAddresses(child, moved))))
}
