import { memoize, pick } from 'lodash-es'
import type { SharedPage } from '@/shared/cloud/sharing'
import { publicationOf } from '@/shared/publication'
import { findAddressedFile, findPublicPicture, plainPath } from '@/shared/pageHtml/patterns'
import type { Document, Image } from '@/shared/records'
import { withoutTokens } from '@/shared/pageHtml/withoutTokens'
import { pagePathOf } from '@/shared/vaultFolder/recordPaths'
import { safeFileName } from '@/shared/vaultFolder/fileNames'
import { withoutPageEnding } from '@/shared/vaultFolder/resolveFileType'
import type { Tokens } from '../accounts/Tokens'
import type { Records, Scope, StoredRecord } from '../records/Records'
import type { Storage } from '../storage/Storage'
import { ShownPictures } from './ShownPictures'
import { toPublicContent, type PublicContent } from './toPublicContent'

export type SharedKind = 'documents' | 'projects'
/** What strangers get to know of a published page or folder: its name, its icon and its address. */
export type PublicLink = Pick<StoredRecord, 'id'> & Record<string, unknown>

export interface Publication extends Scope {
  sharingUuid: string
  id: string
  parentId: string | null
  /** The path of a page's file, from the folder in which the page lies. */
  file: string | null
  link: PublicLink
}

type PublicRecord = StoredRecord & { sharingUuid: string }

interface PublishedContent extends PublicContent {
  /** The events that the page shows, as it remembers them. */
  events?: SharedPage['events'] | null
}

const deepestFolder = 200

/** When something is no longer public, only its address is kept, so that nobody else can take it. */
const withdrawn = 'parentId = NULL, place = NULL, link = NULL, content = NULL, file = NULL'

/**
 * What strangers may see of pages and folders. It is worked out when a record is written and not when it is visited. So
 * no visit costs much, and no answer can hold anything else.
 */
export class Publications {
  private readonly pictures = new ShownPictures()

  constructor(
    private readonly storage: Storage,
    private readonly tokens: Pick<Tokens, 'revokeAccess'>,
  ) {}

  /** Called whenever a record of the vault is written. */
  forgetPictures(scope: Scope): void {
    this.pictures.forget(scope)
  }

  /** Called in the transaction that writes a record: what strangers see follows it. */
  follow({ userId, vaultId }: Scope, kind: SharedKind, record: StoredRecord): void {
    const where = 'WHERE userId = ? AND vaultId = ? AND kind = ? AND id = ?'
    const ofRecord = [userId, vaultId, kind, record.id]
    const wasPublicFolder =
      kind === 'projects' && this.storage.one(`SELECT 1 FROM shares ${where} AND link <> ''`, ...ofRecord)
    this.storage.run(`UPDATE shares SET ${withdrawn} ${where}`, ...ofRecord)
    if (!isPublic(record)) {
      if (wasPublicFolder) this.withdrawWithin({ userId, vaultId }, record.id)
      return
    }

    const isPage = kind === 'documents'
    const { id, sharingUuid, order, content } = record
    const link = pick(record, 'id', isPage ? 'title' : 'name', 'icon', 'sharingUuid')
    // Older pages hold access tokens in the addresses of their pictures, and strangers may have read them. Such a token
    // ends, and its device gets another one.
    const html = withoutTokens(isPage && typeof content === 'string' ? content : '', token =>
      this.tokens.revokeAccess(token),
    )
    // An address stays with the record that first had it. Otherwise anybody who has seen the address could put a page
    // of their own there.
    this.storage.run(
      `INSERT INTO shares VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?) ON CONFLICT DO UPDATE
       SET vaultId = excluded.vaultId, parentId = excluded.parentId, place = excluded.place, link = excluded.link,
         content = excluded.content, file = excluded.file
       WHERE userId = excluded.userId AND id = excluded.id`,
      ...[sharingUuid, userId, vaultId, kind, id, placeOf(kind, record)],
      ...[typeof order === 'number' ? order : null, JSON.stringify(link)],
      ...[JSON.stringify({ ...toPublicContent(html), events: record['shownEvents'] }), isPage ? fileOf(record) : null],
    )
  }

  /**
   * Whoever unpublishes a folder means all that lies in it. Its pages say so themselves when their records come: a thousand
   * of them take a minute, or until their device is on again.
   */
  private withdrawWithin({ userId, vaultId }: Scope, folderId: string): void {
    this.storage.run(
      `WITH RECURSIVE
         folders AS MATERIALIZED (
           SELECT id, json_extract(body, '$.parentId') AS parentId FROM records
           WHERE userId = ? AND vaultId = ? AND kind = 'projects'),
         inside (id) AS (SELECT ? UNION SELECT folders.id FROM inside JOIN folders ON parentId = inside.id)
       UPDATE shares SET ${withdrawn} WHERE userId = ? AND vaultId = ? AND parentId IN inside`,
      ...[userId, vaultId, folderId, userId, vaultId],
    )
  }

  /** A record whose address belongs to another one, or to a deleted account, is not published, and must not say that it is. */
  hasForeignAddress({ userId }: Scope, kind: SharedKind, record: StoredRecord): boolean {
    if (!isPublic(record)) return false
    const owner = this.find(kind, record.sharingUuid)
    return owner?.userId !== userId || owner.id !== record.id
  }

  withdrawVault(userId: string, vaultId: string): void {
    this.forgetPictures({ userId, vaultId })
    this.storage.run(`UPDATE shares SET ${withdrawn} WHERE userId = ? AND vaultId = ?`, userId, vaultId)
  }

  /** Works out what strangers see of records that were published before a new version of the backend. */
  catchUp(records: Records): void {
    const shares = this.storage.all<Scope & { kind: SharedKind; id: string }>("SELECT * FROM shares WHERE link = ''")
    for (const share of shares) {
      const record = records.find(share, share.kind, share.id) ?? { id: share.id }
      this.storage.together(() => this.follow(share, share.kind, record))
    }
  }

  find(kind: SharedKind, sharingUuid: string): Publication | undefined {
    const row = this.storage.one<Omit<Publication, 'link'> & { link: string }>(
      `SELECT sharingUuid, userId, vaultId, id, parentId, file, link FROM shares
       WHERE sharingUuid = ? AND kind = ? AND link IS NOT NULL`,
      ...[sharingUuid, kind],
    )
    return row && { ...row, link: JSON.parse(row.link) as PublicLink }
  }

  contentOf(sharingUuid: string): PublishedContent {
    const row = this.storage.one<{ content: string }>('SELECT content FROM shares WHERE sharingUuid = ?', sharingUuid)
    return JSON.parse(row!.content) as PublishedContent
  }

  /** The ids of the images that a published page shows. */
  picturesOf(page: Publication): ReadonlySet<string> {
    return this.pictures.of(page, page.sharingUuid, () => {
      const { images, references } = this.contentOf(page.sharingUuid)
      const files = references.flatMap(({ kind, name }) => (kind === 'imageFile' ? name : []))
      return [...images, ...this.imagesAt(page, files).values()]
    })
  }

  /** The public links of those records that are published. */
  linksTo({ userId, vaultId }: Scope, kind: SharedKind, ids: string[]): PublicLink[] {
    return this.links(
      `WHERE userId = ? AND vaultId = ? AND kind = ? AND id IN (SELECT value FROM json_each(?))`,
      ...[userId, vaultId, kind, JSON.stringify(ids)],
    )
  }

  pagesIn({ userId, vaultId, id }: Publication): PublicLink[] {
    return this.links("WHERE userId = ? AND vaultId = ? AND kind = 'documents' AND parentId = ?", userId, vaultId, id)
  }

  /** Those that lead to a page. In a folder of pictures there is nothing to read. */
  foldersIn({ userId, vaultId, id }: Publication): PublicLink[] {
    return this.links(
      `WHERE userId = ? AND vaultId = ? AND kind = 'projects' AND parentId = ? AND id IN (
         WITH RECURSIVE
           public AS MATERIALIZED (
             SELECT kind, id, parentId FROM shares WHERE userId = ? AND vaultId = ? AND link IS NOT NULL),
           filled (id) AS (
             SELECT parentId FROM public WHERE kind = 'documents'
             UNION SELECT parentId FROM filled JOIN public USING (id) WHERE kind = 'projects')
         SELECT id FROM filled)`,
      ...[userId, vaultId, id, userId, vaultId],
    )
  }

  /** A page can link others by the paths of their files. Answers the public address of each that is published. */
  pagesAt({ userId, vaultId, parentId, file }: Publication, addresses: string[]): Map<string, string> {
    if (addresses.length === 0) return new Map()
    const pathOfFolder = this.folderPaths({ userId, vaultId })
    const pathOf = (folderId: string | null, name: string | null) => `${pathOfFolder(folderId)}${name}`
    const ownPath = pathOf(parentId, file)
    // The file of a page can have another ending on some device. Here every path gets the one that new files have.
    const paths = addresses.map(address => {
      const path = findAddressedFile(address, ownPath, '')
      return path && `${withoutPageEnding(path)}.md`
    })
    const names = paths.flatMap(path => (path ? [path, path.split('/').at(-1)] : []))
    const rows = this.storage.all<Pick<Publication, 'sharingUuid' | 'parentId' | 'file'>>(
      `SELECT sharingUuid, parentId, file FROM shares WHERE userId = ? AND vaultId = ? AND kind = 'documents'
       AND link IS NOT NULL AND file IN (SELECT value FROM json_each(?))`,
      ...[userId, vaultId, JSON.stringify(names)],
    )
    const found = new Map(rows.map(row => [pathOf(row.parentId, row.file), row.sharingUuid]))
    return new Map(
      addresses.flatMap((address, index) => {
        const sharingUuid = found.get(paths[index] ?? '')
        return sharingUuid ? [[address, sharingUuid]] : []
      }),
    )
  }

  /** A page can name images by the paths of their files. Answers the id of each that visitors may see. */
  imagesAt({ userId, vaultId, id, parentId, file }: Publication, addresses: string[]): Map<string, string> {
    if (addresses.length === 0) return new Map()
    const paths = addresses.flatMap(target => [target, plainPath({ by: 'address', target })])
    const names = paths.map(path => path.split('/').at(-1)!)
    const plainNames = names.map(name => name.replace(/\.[^.]*$/, ''))
    const rows = this.storage.all<{ body: string }>(
      `SELECT body FROM records WHERE userId = ? AND vaultId = ? AND kind = 'images'
       AND json_extract(body, '$.name') IN (SELECT value FROM json_each(?))`,
      ...[userId, vaultId, JSON.stringify([...new Set([...names, ...plainNames])])],
    )
    const pathOf = this.folderPaths({ userId, vaultId })
    const images = rows.map(({ body }) => JSON.parse(body) as Image)
    const folderOf = memoize(
      (image: Image) => this.folderOf({ userId, vaultId }, image, pathOf),
      ({ folderId, entityId }) => folderId || `beside ${entityId}`,
    )
    const files = images.map(image => {
      const folder = folderOf(image)
      return { ...image, filepath: folder === null ? null : folder + fileNameOf(image) }
    })
    const page = { id, filepath: `${pathOf(parentId)}${file}` }
    const isOwn = ({ entityId, sharedBy }: Image) => entityId === id || [sharedBy].flat().includes(id)
    return new Map(
      [...new Set(addresses)].flatMap(address => {
        const image = findPublicPicture(address, files, page, '', isOwn)
        return image ? [[address, image.id]] : []
      }),
    )
  }

  /**
   * The folder in which an image lies; null where nobody can tell. Without a folder of its own, the image lies beside
   * its page, which must not have one either.
   */
  private folderOf(
    { userId, vaultId }: Scope,
    { folderId, entityId }: Image,
    pathOf: (folderId: string) => string,
  ): string | null {
    if (folderId) return pathOf(folderId)
    const row = this.storage.one<{ body: string }>(
      `SELECT body FROM records WHERE userId = ? AND vaultId = ? AND kind = 'documents' AND id = ?`,
      ...[userId, vaultId, entityId ?? ''],
    )
    const page = row && (JSON.parse(row.body) as Partial<Document>)
    if (!page || page.projectId) return null
    const file = fileOf(page)
    return file.slice(0, file.lastIndexOf('/') + 1)
  }

  /**
   * Answers the paths of folders, with "/" at the end. The name of a private folder can be sealed, and then its id
   * stands in the path. Below very many folders a path begins anew, since nobody's folders are worth the time that a
   * longer one takes.
   */
  private folderPaths({ userId, vaultId }: Scope): (folderId: string | null) => string {
    const top = { path: '', depth: 0 }
    const known = new Map<string, typeof top>()
    return folderId => {
      const way: { id: string; name: string | null | undefined }[] = []
      let id = folderId
      while (id && !known.has(id)) {
        const folder = this.storage.one<{ name: string | null; parentId: string | null }>(
          `SELECT json_extract(body, '$.name') AS name, json_extract(body, '$.parentId') AS parentId FROM records
           WHERE userId = ? AND vaultId = ? AND kind = 'projects' AND id = ?`,
          ...[userId, vaultId, id],
        )
        way.push({ id, name: folder?.name })
        // A folder that lies in itself counts as one at the top.
        known.set(id, top)
        id = folder?.parentId ?? null
      }
      let place = (id && known.get(id)) || top
      for (const folder of way.reverse()) {
        const { path, depth } = place.depth < deepestFolder ? place : top
        const name = depth === place.depth ? safeFileName(folder.name, folder.id) : folder.id
        place = { path: `${path}${name}/`, depth: depth + 1 }
        known.set(folder.id, place)
      }
      return place.path
    }
  }

  private links(where: string, ...values: string[]): PublicLink[] {
    const rows = this.storage.all<{ link: string }>(
      `SELECT link FROM shares ${where} AND link IS NOT NULL ORDER BY place`,
      ...values,
    )
    return rows.map(({ link }) => JSON.parse(link) as PublicLink)
  }
}

function isPublic(record: StoredRecord): record is PublicRecord {
  return typeof record['sharingUuid'] === 'string' && publicationOf(record as Partial<Document>) !== null
}

function placeOf(kind: SharedKind, record: StoredRecord): string | null {
  const place = record[kind === 'documents' ? 'projectId' : 'parentId']
  return typeof place === 'string' ? place : null
}

function fileNameOf({ name, ext }: Image): string {
  return name.toLowerCase().endsWith(`.${ext.toLowerCase()}`) ? name : `${name}.${ext}`
}

function fileOf(page: Partial<Document>): string {
  return pagePathOf(page, '', { vaultPath: '', sep: '/' }).slice(1)
}
