import { readFileIdTime } from '../../vaultFolder/fileIds'
import type { PageElement, PageNode } from './elements'

/**
 * The picture that two pages have at one place. Another program may mirror the folders of two devices. Then each makes a
 * record of its own from one file, and the records are joined later. The answer does not depend on the device.
 */
export function samePicture(one: PageNode, other: PageNode): PageElement | null {
  if (typeof one === 'string' || typeof other === 'string') return null
  if (one.name !== 'image-component' || other.name !== one.name) return null
  const [id, otherId] = [one, other].map(({ attributes }) => (attributes.get('id') ?? '').slice(1, -1)) as [
    string,
    string,
  ]
  const isFromFile = [id, otherId].some(id => readFileIdTime(id) !== null)
  if (!isFromFile || one.attributes.get('alt') !== other.attributes.get('alt')) return null
  return id < otherId ? one : other
}
