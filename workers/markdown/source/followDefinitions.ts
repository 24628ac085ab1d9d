import { Fragment, type Mark, type Node } from '@tiptap/pm/model'

const addressOf = (node: Node) => linkOf(node)?.attrs.href as string | undefined

/**
 * A link that refers to an address by its name leads where that line of the page says. The stored page has the address
 * that stood there when its file was read; `read` is the file as it is now.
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
