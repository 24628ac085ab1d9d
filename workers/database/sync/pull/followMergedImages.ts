import { htmlOf, readElements, type PageNode } from '@/shared/pageHtml/merge/elements'
import { changeReferences, collectContentIds, referencePatterns } from '@/shared/pageHtml/patterns'
import { TOLD_TO_ALL } from '@/shared/records'
import { bodyOf } from '../../base/Fields'
import type { Database } from '../../layer/Database'
import { readMerged } from '../protocol/cloudStates'
import type { Arrival, Pull } from './Arrival'

/** Tells the window, and sets no time: nobody has written in these pages. */
const options = { clientId: TOLD_TO_ALL, updatedAt: false }

/** Lets the pages that are here show images under the ids of those into which they were merged. */
export async function followMergedImages(
  { context, vaultId }: Pull,
  mergedInto: ReadonlyMap<string, string>,
): Promise<void> {
  const { Documents } = context.$deviceService
  const pageIds = new Set([...mergedInto.keys()].flatMap(id => Documents.links.listShowing(vaultId, id)))
  for (const { id, content: basedOn } of await Documents.listByIds(vaultId, [...pageIds])) {
    await Documents.save(vaultId, { id, basedOn, content: showMerged(basedOn, mergedInto) }, options)
  }
}

/** The same for texts that arrive from a device that had not heard of it. */
export async function showMergedImages({ database }: Pull, arrivals: Arrival[]): Promise<void> {
  const changed = arrivals.filter(({ record, stored }) => record && record !== stored)
  const texts = changed.map(({ record }) => bodyOf(record!, 'content'))
  for (const [index, content] of (await withMergedImages(database, texts)).entries()) {
    const arrival = changed[index]!
    if (content === texts[index]) continue
    arrival.record = { ...arrival.record!, content }
    arrival.state = { ...arrival.state, owed: [...(arrival.state.owed ?? []), 'content'] }
  }
}

/** And for those of files, which other programs may bring from there. */
export async function withMergedImages(database: Database, texts: readonly string[]): Promise<string[]> {
  const shown = texts.map(text => collectContentIds(text, referencePatterns.images))
  const mergedInto = await readMerged(database, 'images', shown.flat())
  return texts.map((text, index) =>
    shown[index]!.some(id => mergedInto.has(id)) ? showMerged(text, mergedInto) : text,
  )
}

/** A page that shows both has joined the texts of two devices. */
function showMerged(html: string, mergedInto: ReadonlyMap<string, string>): string {
  const shown = collectContentIds(html, referencePatterns.images)
  const isCopy = (node: PageNode) =>
    typeof node === 'object' &&
    node.name === 'image-component' &&
    collectContentIds(htmlOf(node), referencePatterns.images).some(id => shown.includes(mergedInto.get(id) ?? ''))
  const blocks = readElements(html).filter(node => !isCopy(node))
  const content = blocks.map(htmlOf).join('') || '<p></p>'
  return changeReferences(content, ({ by, target }) => (by === 'id' && mergedInto.get(target)) || undefined)
}
