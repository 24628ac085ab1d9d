import type { Document, Folder, StoredEvent } from '../records'

type SharedPageLink = Pick<Document, 'id' | 'title' | 'icon' | 'sharingUuid'>
type SharedFolderLink = Pick<Folder, 'id' | 'name' | 'icon' | 'sharingUuid'>

/** All that anybody may know of a published page. Of the pages that it links to, only the published ones are named. */
export interface SharedPage extends SharedPageLink {
  content: string
  documents: SharedPageLink[]
  events: Pick<StoredEvent, 'id' | 'summary' | 'start' | 'end'>[]
}

export interface SharedFolder extends SharedFolderLink {
  documents: SharedPageLink[]
  folders: SharedFolderLink[]
}

/** The public address of a page ("d") or a folder ("p"). A backend at "api.…" publishes at "sharing.…". */
export function sharingLink(baseUrl: string, kind: 'd' | 'p', sharingUuid: string): string {
  return `${baseUrl.replace(/(?<!\w)\w*api-1\.|-api\.?|api\.|-1-api\.?/i, 'sharing.')}/${kind}/${sharingUuid}`
}
