import { get } from 'lodash-es'
import { SearchIndex } from '@/shared/constants'
import { deserializeTaskDateObject, extractDate } from '@/shared/dates'
import { detached } from '@/shared/detached'
import type { StoredDocument, StoredEvent } from '@/shared/records'
import { labelsOf } from '@/shared/vaultFolder/headerLabels'
import type { IndexFields, KindFields, SourceRecord } from './IndexFields'
import type { LinearLabels } from './LinearLabels'
import { parseContent } from './parseContent'
import { parseIntegrationDataField } from './parseIntegrationDataField'
import { listAt, textAt, toIndexDay, toLabels } from './readValues'

const inlineCode = /`[^`\n]+`/g
/**
 * Dates and repetitions as they stand behind the text of a task in markdown, for example " start:date:1709596800000".
 */
const taskDates = /(?<! ) +(?:(?:start|end):date(?:time)?:-?\d+|rrule:[\w-]+:RRULE:\S*)/gi

/** What the index knows of a record. */
export function extractFields(kind: SearchIndex, record: SourceRecord, linearLabels: LinearLabels): IndexFields {
  const { id, vaultId = '' } = record
  const inactive = Boolean(get(record, 'inactive') ?? get(record, 'archived'))
  const { title, content, updatedAt, ...fields } = fieldsOfKind(kind, record, linearLabels)
  const changed = new Date(updatedAt || NaN)
  const times = { updatedAt: toIndexDay(changed), changedAt: Math.floor(changed.getTime() / 60_000) || 0 }
  // In names of files, an accent can be a character of its own behind the letter.
  const texts = { title: title.normalize(), content: content?.normalize() }
  return { id, vaultId, searchIndexType: kind, inactive, ...fields, ...times, ...texts }
}

function fieldsOfKind(kind: SearchIndex, record: SourceRecord, linearLabels: LinearLabels): KindFields {
  switch (kind) {
    case SearchIndex.DOCUMENT:
    case SearchIndex.TEMPLATE:
      return parseDocument(record)
    case SearchIndex.EVENT:
      return parseEvent(record)
    case SearchIndex.INTEGRATION_DATA:
      return parseIntegrationDataField(record, linearLabels)
    case SearchIndex.PROJECT:
    case SearchIndex.VIEW:
      return { entityType: kind, title: textAt(record, 'name') }
    default:
      return {
        entityType: textAt(record, 'entityType'),
        title: textAt(record, 'title'),
        prefix: textAt(record, 'prefix'),
      }
  }
}

function parseDocument(page: SourceRecord & Partial<StoredDocument>): KindFields {
  const body = page.content ?? ''
  return {
    entityType: typeInId(page.id) ?? 'document',
    title: page.title ?? '',
    content: withoutTaskDates(parseContent(page.mdContent ?? body)),
    date: page.dailyDoc?.replaceAll('-', '') ?? '',
    updatedAt: page.updatedAt,
    folderId: page.projectId,
    labels: labelsOf({
      content: body.includes('#') ? body.replace(inlineCode, '') : '',
      yamlHeader: page.yamlHeader,
    }).map(detached),
  }
}

/** Leaves out the dates of tasks, which are written in milliseconds. Nobody looks for those. */
function withoutTaskDates(text: string): string {
  return text.includes(' start:date') ? text.replace(taskDates, '') : text
}

function parseEvent(event: SourceRecord & Partial<StoredEvent>): KindFields {
  const start = deserializeTaskDateObject(event.start)
  return {
    entityType: typeInId(event.id) ?? 'event',
    title: event.summary ?? '',
    content: parseContent(textAt(event, 'html_description') || event.description),
    date: toIndexDay(extractDate(start)),
    updatedAt: event.updatedAt,
    labels: toLabels(listAt(event, 'labels')),
    start,
    end: deserializeTaskDateObject(event.end),
    ...(event.status === 'cancelled' && { inactive: true }),
  }
}

/** Records that were brought by an integration have ids such as "github_Issue/12", which begin with their type. */
function typeInId(id: string): string | undefined {
  return id.includes('/') ? id.slice(0, id.indexOf('/')) : undefined
}
