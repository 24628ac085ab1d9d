import { sortBy } from 'lodash-es'
import { readFileIdTime } from '../../vaultFolder/fileIds'
import type { PageElement, PageNode } from './elements'

/**
 * The picture that two pages have at one place. Another program may mirror the folders of two devices. Then each makes a
 * record of its own from one file, and the records are joined later. Or one of them has only the address of a file that
 * is yet to come, or has another name by now. The answer does not depend on the device: of two records that which stays,
 * the one that was made in velnor or else the earlier one.
 */
export function samePicture(one: PageNode, other: PageNode): PageElement | null {
  if (typeof one === 'string' || typeof other === 'string') return null
  if (one.attributes.get('alt') !== other.attributes.get('alt')) return null
  const records = [one, other].filter(({ name }) => name === 'image-component')
  if (records.length < 2) return [one, other].some(isAddressed) ? (records[0] ?? null) : null
  const idOf = (node: PageElement) => valueOf(node, 'id')
  const [kept, copy] = sortBy(records, [node => readFileIdTime(idOf(node)) ?? 0, idOf]) as [PageElement, PageElement]
  return readFileIdTime(idOf(copy)) === null ? null : kept
}

function isAddressed(node: PageElement): boolean {
  return node.name === 'img' && valueOf(node, 'alt') !== '' && !/^[a-z][a-z\d+.-]*:/i.test(valueOf(node, 'src'))
}

function valueOf({ attributes }: PageElement, name: string): string {
  return (attributes.get(name) ?? '').slice(1, -1)
}
