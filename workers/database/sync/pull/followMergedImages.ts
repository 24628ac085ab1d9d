import { htmlOf, readElements, type PageNode } from '@/shared/pageHtml/merge/elements'
import { changeReferences, collectContentIds, referencePatterns } from '@/shared/pageHtml/patterns'
import { bodyOf } from '../../base/Fields'
import { readCloudStates } from '../protocol/cloudStates'
import type { SyncableService } from '../services/SyncableService'
import type { Arrival, Pull } from './Arrival'

/** Tells the window, and sets no time: nobody has written in these pages. */
const options = { clientId: '*', updatedAt: false }

/** By the id of an image that has gone: that of the one into which it was merged. */
type MergedImages = ReadonlyMap<string, string>

/** Lets the pages that are here show images under the ids of those into which they were merged. */
export async function followMergedImages({ context, vaultId }: Pull, mergedInto: MergedImages): Promise<void> {
  const { Documents } = context.$deviceService
  const pageIds = new Set([...mergedInto.keys()].flatMap(id => Documents.links.listShowing(vaultId, id)))
  for (const { id, content: basedOn } of await Documents.listByIds(vaultId, [...pageIds])) {
    await Documents.save(vaultId, { id, basedOn, content: showMerged(basedOn, mergedInto) }, options)
  }
}

/** The same for texts that arrive from a device that had not heard of it. */
export async function showMergedImages(
  { database }: Pull,
  { tableName }: SyncableService,
  arrivals: Arrival[],
): Promise<void> {
  if (tableName !== 'documents') return
  const idsIn = ({ record, stored }: Arrival) =>
    record && record !== stored ? collectContentIds(bodyOf(record, 'content'), referencePatterns.images) : []
  const shown = new Map(arrivals.map(arrival => [arrival, idsIn(arrival)]))
  const states = await readCloudStates(database, 'images', [...new Set([...shown.values()].flat())])
  const mergedInto = new Map(
    [...states.values()].flatMap(state => (state.mergedInto ? [[state.key, state.mergedInto]] : [])),
  )
  for (const [arrival, ids] of shown) {
    if (!ids.some(id => mergedInto.has(id))) continue
    const content = showMerged(bodyOf(arrival.record!, 'content'), mergedInto)
    arrival.record = { ...arrival.record!, content, mdContent: undefined }
    arrival.state = { ...arrival.state, owed: [...(arrival.state.owed ?? []), 'content'] }
  }
}

/** A page that shows both has joined the texts of two devices. */
function showMerged(html: string, mergedInto: MergedImages): string {
  const shown = collectContentIds(html, referencePatterns.images)
  const isCopy = (node: PageNode) =>
    typeof node === 'object' &&
    node.name === 'image-component' &&
    collectContentIds(htmlOf(node), referencePatterns.images).some(id => shown.includes(mergedInto.get(id) ?? ''))
  const blocks = readElements(html).filter(node => !isCopy(node))
  const content = blocks.map(htmlOf).join('') || '<p></p>'
  return changeReferences(content, ({ by, target }) => (by === 'id' && mergedInto.get(target)) || undefined)
}
