import { Fragment, type Node } from '@tiptap/pm/model'
import { EntityType } from '@/shared/constants'
import { withoutTitle } from '@/shared/pageHtml/linkWords'
import { withSlashes, type ConversionContext } from '../ConversionContext'

/**
 * The page with its links as they are read now. Earlier versions kept the title of a page among the words that an author
 * gave to a link. Compared with its file, such a link would look changed.
 */
export function withoutTitles(node: Node, context: ConversionContext): Node {
  const { storage, vaultId } = context
  const { id, oc } = node.attrs
  if (node.type.name === 'inlineDocumentLink' && oc) {
    const page = storage.getById(vaultId, EntityType.DOCUMENT, String(id))
    const own = withoutTitle(String(oc), withSlashes(page?.filepath ?? '', storage.sep), page?.title ?? '')
    return own === oc ? node : node.type.create({ ...node.attrs, oc: own }, null, node.marks)
  }
  if (node.isLeaf) return node
  return node.copy(Fragment.fromArray(node.content.content.map(child => withoutTitles(child, context))))
}
