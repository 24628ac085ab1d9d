import { dayOf, personOf, statusWordsOf, typeOf } from '@/shared/assistant/readProperties'
import { withReadableDates, writeDates } from '@/shared/assistant/writeDates'
import { firstText, kindOf, type VaultItem } from '@/shared/assistant/VaultItem'
import type { ToolContentItem } from '@/shared/bus/requests/assistant'
import { toDailyDocTitle } from '@/shared/dates'
import { plainWords } from '@/shared/pageHtml/plainWords'
import type { StoredEvent } from '@/shared/records'

/** The most characters that the model gets of one record. */
const LONGEST_TEXT = 6000
const BEGINNING = 1500
const MOST_TASKS = 50

/** What the model gets to read of the records that it found with these words. */
export function buildContentItems(items: VaultItem[], words: string): ToolContentItem[] {
  return items.map(item => {
    const text = firstText(item, 'mdContent', 'content', 'body', 'body_html', 'description') ?? ''
    const details = {
      status: statusWordsOf(item)[0],
      date: dayOf(item, 'start_date'),
      text: shorten(withReadableDates(text), words),
    }
    if (kindOf(item) === 'event') return { ...details, ...describeEvent(item) }
    return { ...(kindOf(item) === 'page' ? describePage(item) : describeIssue(item)), ...details }
  })
}

function describeEvent(event: VaultItem): ToolContentItem {
  const { start, end, recurrence, description } = event as unknown as StoredEvent
  const rule = recurrence?.find(line => /^rrule:/i.test(line))
  return {
    title: firstText(event, 'summary') ?? 'Untitled',
    source: 'velnor',
    type: 'event',
    date: writeDates(start, end, rule),
    location: firstText(event, 'location'),
    text: plainWords(description ?? '').slice(0, LONGEST_TEXT),
  }
}

function describePage(page: VaultItem): ToolContentItem {
  const day = firstText(page, 'dailyDoc')
  return {
    title: day ? toDailyDocTitle(day) : (firstText(page, 'title') ?? 'Untitled'),
    source: 'velnor',
    type: day ? 'My Day' : 'page',
    updated: dayOf(page, 'updated_at'),
    archived: page.archived || undefined,
    matchingTasks: page.matchingTasks?.slice(0, MOST_TASKS).map(({ text, completed, start, end }) => ({
      text,
      completed,
      date: writeDates(start, end),
    })),
  }
}

function describeIssue(issue: VaultItem): ToolContentItem {
  const kind = kindOf(issue)
  const key =
    typeof issue.number === 'number' && kind === 'github' ? `#${issue.number}` : firstText(issue, 'key', 'identifier')
  return {
    title: [key, firstText(issue, 'title', 'properties.summary', 'text', 'name')].filter(Boolean).join(' '),
    source: kind === 'github' || kind === 'jira' ? kind : 'linear',
    type: String(typeOf(issue)),
    assignee: personOf(issue, 'assignee'),
    creator: personOf(issue, 'creator'),
    repository: firstText(issue, 'repository.full_name'),
  }
}

/** Shortens a long text to its beginning, and the part in which the words were found. */
function shorten(text: string, words: string): string {
  if (text.length <= LONGEST_TEXT) return text
  const [longestWord = ''] = words.split(/\s+/).sort((first, second) => second.length - first.length)
  const start = Math.max(text.toLowerCase().indexOf(longestWord.toLowerCase()) - BEGINNING, 0)
  if (start <= BEGINNING) return `${text.slice(0, LONGEST_TEXT)}…`
  return `${text.slice(0, BEGINNING)}\n…\n${text.slice(start, start + LONGEST_TEXT - BEGINNING)}…`
}
