import { decodeHTML } from 'entities/decode'
import { detached } from '../detached'
import type { Document, FoundInPage, FoundTask, PageHtml } from '../records'
import { stringHash } from '../stringHash'
import { labelsOf } from '../vaultFolder/headerLabels'
import {
  collectContentIds,
  extractLabels,
  readAttribute,
  referencePatterns,
  refersBeyondPages,
  taskElementPattern,
} from './patterns'

export const EMPTY_CONTENT = '<p></p>'

type ReadFields = Pick<Partial<Document>, 'content' | 'yamlHeader' | 'template'>

/** Shared by all tasks without labels, which are most. */
const none: readonly string[] = []
/** Matches tasks without dates, which are most. One expression for the whole is faster than reading five attributes. */
const undatedTask = /^ id="([\w-]+)" completed="(true|false)"$/

const linkAddress = /<a\s[^>]*?href="([^"]+)"/g

/** Whether there is anything in the text. */
export function isWritten(content: PageHtml): boolean {
  return content !== '' && content !== EMPTY_CONTENT
}

/** Reads out of a page's text what lists, the calendar and other pages need to know of it. */
export function findInPage({ content = '', yamlHeader, template }: ReadFields): FoundInPage {
  const beyondPages = refersBeyondPages(content) ? content : ''
  const idsOf = (html: string, pattern: RegExp) => collectContentIds(html, pattern).map(detached)
  return {
    isWritten: isWritten(content),
    // Tasks in a template do not count: each page that is made from it gets tasks of its own.
    tasks: template ? [] : findTasks(content),
    labels: labelsOf({ content, yamlHeader }).map(detached),
    links: idsOf(content, referencePatterns.links),
    addresses: content.includes('<a ') ? findFileAddresses(content).map(detached) : [],
    events: idsOf(beyondPages, referencePatterns.events),
    images: idsOf(beyondPages, referencePatterns.images),
    jiraIssues: idsOf(beyondPages, referencePatterns.jiraIssues),
    linearIssues: idsOf(beyondPages, referencePatterns.linearIssues),
    githubLinks: idsOf(beyondPages, referencePatterns.githubLinks),
  }
}

/** Where the links lead that stay in the vault. */
function findFileAddresses(html: string): string[] {
  const addresses = [...html.matchAll(linkAddress)].map(([, address = '']) => decodeHTML(address))
  return [...new Set(addresses.filter(address => !/^(?:#|[a-z][\w+.-]*:)/i.test(address)))]
}

/** The tasks of a page in the order of its text. */
export function findTasks(html: string): FoundTask[] {
  return [...html.matchAll(taskElementPattern)].map(([, attributes = '', text = '']) => readTask(attributes, text))
}

function readTask(attributes: string, text: string): FoundTask {
  const [, id, completed] = undatedTask.exec(attributes) ?? []
  const attribute = (name: string) => (id ? null : readAttribute(attributes, name))
  return {
    id: detached(id ?? attribute('id') ?? crypto.randomUUID()),
    completed: (completed ?? attribute('completed')) === 'true',
    start: attribute('start'),
    end: attribute('end'),
    text: detached(text),
    labels: text.includes('#') ? extractLabels(text).map(detached) : none,
    rrule: attribute('rrule'),
    hash: stringHash(attributes + text),
  }
}
