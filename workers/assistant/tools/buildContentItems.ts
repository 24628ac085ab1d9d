import { sumBy } from 'lodash-es'
import { PROVIDED_RESULTS } from '@/shared/assistant/limits'
import { dayOf, personOf, statusWordsOf, typeOf } from '@/shared/assistant/readProperties'
import { withReadableDates, writeDates } from '@/shared/assistant/writeDates'
import { firstText, kindOf, type VaultItem } from '@/shared/assistant/VaultItem'
import type { ToolContentItem } from '@/shared/bus/requests/assistant'
import { toDailyDocTitle } from '@/shared/dates'
import { asWrittenIn, foldLetters, spellOut } from '@/shared/names/foldLetters'
import { plainWords } from '@/shared/pageHtml/plainWords'
import type { StoredEvent } from '@/shared/records'

/** Characters of all that the model gets for one look-up: people pay for them. */
const LONGEST_RESULT = 33_000
/** The same for a long list, of which hardly every text is needed. */
const LONGEST_WITH_LIST = 16_000
/** Of one record. */
const LONGEST_TEXT = 6000
const BEGINNING = 1500
/** In characters: by how much further apart the words of two lines are. */
const LINE = 300
const LONGEST_LINE = 200
const MOST_TASKS = 50

/** What the model gets to read of the records that it found with these words: what each one is, and the first texts. */
export function buildContentItems(items: VaultItem[], words: string): ToolContentItem[] {
  let room = items.length > PROVIDED_RESULTS ? LONGEST_WITH_LIST : LONGEST_RESULT
  const list: ToolContentItem[] = []
  for (const item of items) {
    const described = describeItem(item)
    room -= JSON.stringify(described).length
    if (room < 0) return list
    list.push(described)
  }
  for (const [place, described] of list.entries()) {
    if (room <= 0) break
    const text = cut(shorten(textOf(items[place]!), words), room)
    room -= JSON.stringify(text).length
    if (text) described.text = text
  }
  return list
}

function textOf(item: VaultItem): string {
  if (kindOf(item) === 'event') return plainWords(firstText(item, 'description') ?? '')
  return withReadableDates(firstText(item, 'mdContent', 'content', 'body', 'body_html', 'description') ?? '')
}

function describeItem(item: VaultItem): ToolContentItem {
  if (kindOf(item) === 'event') return describeEvent(item)
  const described = kindOf(item) === 'page' ? describePage(item) : describeIssue(item)
  return { ...described, status: statusWordsOf(item)[0], date: dayOf(item, 'start_date') }
}

function describeEvent(event: VaultItem): ToolContentItem {
  const { start, end, recurrence } = event as unknown as StoredEvent
  const rule = recurrence?.find(line => /^rrule:/i.test(line))
  return {
    title: beginningOf(firstText(event, 'summary')) ?? 'Untitled',
    source: 'velnor',
    type: 'event',
    date: writeDates(start, end, rule),
    location: beginningOf(firstText(event, 'location')),
  }
}

function describePage(page: VaultItem): ToolContentItem {
  const day = firstText(page, 'dailyDoc')
  return {
    title: day ? toDailyDocTitle(day) : (beginningOf(firstText(page, 'title')) ?? 'Untitled'),
    source: 'velnor',
    type: day ? 'My Day' : 'page',
    updated: dayOf(page, 'updated_at'),
    archived: page.archived || undefined,
    matchingTasks: page.matchingTasks?.slice(0, MOST_TASKS).map(({ text, completed, start, end, rrule }) => ({
      text: beginningOf(text),
      completed,
      date: writeDates(start, end, rrule),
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

/** Of what is mostly short. Tasks and events can hold whole letters. */
function beginningOf(words: string | undefined): string | undefined {
  return words && cut(words, LONGEST_LINE)
}

function cut(text: string, length: number): string {
  return text.length > length ? `${text.slice(0, length)}…` : text
}

/** Shortens a long text to its beginning, and the part in which the words stand together. */
function shorten(given: string, words: string): string {
  if (given.length <= LONGEST_TEXT) return given
  const text = given.normalize()
  const start = placeOfWords(text, words) - BEGINNING
  if (start <= BEGINNING) return cut(text, LONGEST_TEXT)
  return `${text.slice(0, BEGINNING)}\n…\n${cut(text.slice(start), LONGEST_TEXT - BEGINNING)}`
}

/** Where most of the words stand closest together. An empty line parts them more than a new one, and a heading most. */
function placeOfWords(text: string, words: string): number {
  const foldedText = foldLetters(text)
  const pieces = spellOut(foldLetters(words)).match(/[\p{L}\p{M}\p{N}]+/gu) ?? []
  if (pieces.length === 0) return 0
  const written = pieces.map(piece => asWrittenIn(foldedText, piece)).join('|')
  // Scripts without small letters put no blanks between words.
  const marks = new RegExp(`(?<![\\p{Ll}\\p{N}])(?:${written})|\\n+(?:(?:[-*+]|#+) )?`, 'gu')
  const latest = new Map<string, number>()
  let best = { place: 0, closeness: 0 }
  let apart = 0
  for (const { 0: found, index } of foldedText.matchAll(marks)) {
    if (found.startsWith('\n')) apart += found.length ** 2 * LINE
    else {
      const place = index + apart
      latest.set(found, place)
      const closeness = sumBy([...latest.values()], before => 1 / (LINE + place - before))
      if (closeness > best.closeness) best = { place: index, closeness }
    }
  }
  return best.place
}
