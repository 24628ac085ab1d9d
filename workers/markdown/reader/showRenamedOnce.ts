import { Fragment, type Node } from '@tiptap/pm/model'
import { EntityType } from '@/shared/constants'
import type { ConversionContext } from '../ConversionContext'
import { decodeAddress, pathFromPage } from '../links/resolveImage'

/**
 * A page or a picture can get another name or place while a program mirrors the folders of two devices. Then lines of both
 * can meet in one file, `![bay](bay.png)` and `![bay](../sea.png)`, which show the same. Those are left out that name where
 * the picture was before. What stands there twice under one name was meant so.
 */
export function showRenamedOnce(page: Node, context: ConversionContext): Node {
  const { storage, vaultId, addresses = new Map<Node, string>() } = context
  const keyOf = ({ attrs }: Node) => JSON.stringify([attrs.id, attrs.alt])
  const isThere = (image: Node) => {
    const path = pathFromPage(decodeAddress(addresses.get(image)!), context)
    return storage.getById(vaultId, EntityType.IMAGE, String(image.attrs.id))?.filepath === path
  }
  const images = page.content.content.filter(block => addresses.has(block))
  const shown = new Map<string, string>()
  for (const image of [...images.filter(isThere), ...images])
    if (!shown.has(keyOf(image))) shown.set(keyOf(image), addresses.get(image)!)
  const isLeft = (block: Node) =>
    addresses.has(block) && shown.get(keyOf(block)) !== addresses.get(block) && !isThere(block)
  const blocks = page.content.content.filter(block => !isLeft(block))
  return blocks.length === page.childCount ? page : page.copy(Fragment.fromArray(blocks))
}
