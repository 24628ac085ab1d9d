import { pick, sortBy, uniq } from 'lodash-es'
import { z } from 'zod'
import {
  collectContentIds,
  collectPictureAddresses,
  findImageByName,
  referencePatterns,
} from '@/shared/pageHtml/patterns'
import type { Image } from '@/shared/records'
import type { Backend } from '../Backend'
import { forAnybody } from '../http/guardRoutes'
import { read, Refusal } from '../http/Refusal'
import type { Scope, StoredRecord } from '../records/Records'
import { sendImage } from '../records/sendImage'

type SharedKind = 'documents' | 'projects'

const addressShape = z.object({ sharingUuid: z.string(), id: z.string().default('') })

const isPublished = (record?: StoredRecord): record is StoredRecord =>
  Boolean(record?.['sharingUuid']) && !record?.['archived']
const pageLink = (page: StoredRecord) => pick(page, 'id', 'title', 'icon', 'sharingUuid')
const folderLink = (folder: StoredRecord) => pick(folder, 'id', 'name', 'icon', 'sharingUuid')
const contentOf = ({ content }: StoredRecord) => (typeof content === 'string' ? content : '')

/** What is published is there for anybody who has its address, as long as the record bears that address. */
export function sharingRoutes(backend: Backend): void {
  const { server, storage, records } = backend

  server.get('/api/sharing/documents/:sharingUuid', forAnybody, ({ params }) => {
    const { scope, record: page } = findPublished('documents', params)
    const named = (kind: 'documents' | 'events', pattern: RegExp) =>
      collectContentIds(contentOf(page), pattern).flatMap(id => records.find(scope, kind, id) ?? [])
    return {
      ...pageLink(page),
      content: contentOf(page),
      documents: named('documents', referencePatterns.links).filter(isPublished).map(pageLink),
      events: named('events', referencePatterns.events).map(event => pick(event, 'id', 'summary', 'start', 'end')),
      images: picturesOf(scope, page).map(image => pick(image, 'id', 'name', 'ext')),
    }
  })

  server.get('/api/sharing/projects/:sharingUuid', forAnybody, ({ params }) => {
    const { scope, record: folder } = findPublished('projects', params)
    return {
      ...folderLink(folder),
      folders: publishedIn(scope, 'projects', '$.parentId', folder.id).map(folderLink),
      documents: publishedIn(scope, 'documents', '$.projectId', folder.id).map(pageLink),
    }
  })

  server.get('/api/images/sharing/:sharingUuid/:id', forAnybody, ({ params }, reply) => {
    const { scope, record: page } = findPublished('documents', params)
    const { id } = read(addressShape, params)
    const isShown =
      collectContentIds(contentOf(page), referencePatterns.images).includes(id) ||
      picturesOf(scope, page).some(image => image.id === id)
    if (!isShown) throw new Refusal(404, 'not published')
    return sendImage(backend, scope, id, reply)
  })

  function findPublished(kind: SharedKind, params: unknown): { scope: Scope; record: StoredRecord } {
    const { sharingUuid } = read(addressShape, params)
    const share = storage.one<Scope & { id: string }>('SELECT * FROM shares WHERE sharingUuid = ?', sharingUuid)
    const record = share && records.find(share, kind, share.id)
    if (!share || !isPublished(record) || record['sharingUuid'] !== sharingUuid) throw new Refusal(404, 'not published')
    return { scope: share, record }
  }

  /** Images that stand in a line are text there, which names their files. */
  function picturesOf(scope: Scope, page: StoredRecord): Image[] {
    const addresses = collectPictureAddresses(contentOf(page))
    if (addresses.length === 0) return []
    const images = JSON.parse(records.list(scope, 'images', { since: 0, isDeleted: false }).json) as Image[]
    return uniq(addresses.flatMap(address => findImageByName(images, address, page.id) ?? []))
  }

  function publishedIn(
    { userId, vaultId }: Scope,
    kind: SharedKind,
    parentField: string,
    folderId: string,
  ): StoredRecord[] {
    const rows = storage.all<{ body: string }>(
      `SELECT DISTINCT body FROM shares CROSS JOIN records USING (userId, vaultId, kind, id)
       WHERE userId = ? AND vaultId = ? AND kind = ? AND json_extract(body, ?) = ?`,
      ...[userId, vaultId, kind, parentField, folderId],
    )
    return sortBy(rows.map(({ body }) => JSON.parse(body) as StoredRecord).filter(isPublished), 'order')
  }
}
