import { toDailyDocTitle } from '@/shared/dates'
import { plainWords, readWords, type NameOf, type WordPart } from '@/shared/pageHtml/plainWords'
import type { Document } from '@/shared/records'
import { useDocumentStore, useEventStore, useIntegrationDataStore } from '@/store'

/** Each tracker has words of its own for the key and the title of an issue. */
interface IssueNames {
  identifier?: string
  key?: string
  number?: number
  title?: string
  text?: string
}

export function titleOfPage(page: Partial<Document> | null | undefined): string {
  if (page?.dailyDoc) return toDailyDocTitle(page.dailyDoc)
  return page?.title || (page?.template ? 'Untitled template' : 'Untitled')
}

/**
 * The plain words of a page or of a part of it. Pages, issues and events that it mentions have the names that they have
 * now.
 */
export function plainPageWords(html: string): string {
  return plainWords(html, nameOf)
}

/** The same, cut where links begin and end. */
export function readPageWords(html: string): WordPart[] {
  return readWords(html, nameOf)
}

export const nameOf: NameOf = (element, id) => {
  if (element === 'inline-event') return useEventStore().byId(id)?.summary
  const page = useDocumentStore().byId(id)
  if (page) return titleOfPage(page)

  const items = useIntegrationDataStore()
  const { identifier, key, number, title, text } = (items.byId(id) ?? items.byKey(id) ?? {}) as IssueNames
  const name = title ?? text
  return name && `${identifier ?? key ?? `#${number}`} ${name}`
}
