import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { QueryOptions } from '@/shared/bus/requests/search'
import type { Document } from '@/shared/records'
import { SearchEngine } from './SearchEngine'

const inTexts: Partial<QueryOptions> = { fields: ['title', 'content'] }
let engine: SearchEngine

function page(id: string, fields: Partial<Document> = {}): Document {
  return { id, vaultId: 'home', title: id, content: '', createdAt: '', updatedAt: '', ...fields }
}
function search(query: string, options: Partial<QueryOptions> = {}) {
  return engine.search(query, { activeVault: { id: 'home', type: 'local' }, ...options })
}
const found = (query: string, options?: Partial<QueryOptions>) => search(query, options).documents.map(({ id }) => id)

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2024, 0, 15, 10) })
  engine = new SearchEngine(error => expect.unreachable(String(error)))
})
afterEach(() => void vi.useRealTimers())

test.each([
  { name: 'in backticks', content: 'call `restart` now', query: 'restart' },
  { name: 'in a cell', content: '|one|lantern|', query: 'lant' },
  { name: 'after a tab', content: 'one\tlantern', query: 'lantern' },
  { name: 'in HTML', content: '<p>lan<em>tern</em></p><p>Tom &amp; co</p>', query: 'lantern tom' },
  { name: 'half in the title', content: 'lantern', query: 'wanted lantern' },
  { name: 'in Japanese', content: '明日は東京都庁でReactの会議', query: '都庁 react 議' },
  { name: 'that is half in bold type in Japanese', content: '前年比で**増加**した', query: '増加した' },
  { name: 'of which a part is in bold type', content: 'be **S**pecific about H~2~O', query: 'specific h2o' },
  { name: 'of which a part is set lower or underlined', content: 'H<sub>2</sub>O is <u>w</u>et', query: 'h2o wet' },
  { name: 'between signs in code', content: 'width**height', query: 'height' },
  { name: 'in Thai', content: 'วันนี้ไปตลาดน้ำ', query: 'ตลาด' },
  { name: 'that objects have too', content: 'the constructor', query: 'constructor' },
  { name: 'whose accents stand apart, or are not typed', content: 'Cre\u0300me bru\u0302lée', query: 'crème brulee' },
  { name: 'with letters that not every keyboard has', content: 'Straße und œuvre', query: 'strasse oeuvre' },
  { name: 'that is an emoji', content: 'off we go 👍🏽❤️', query: '❤️ 👍' },
  { name: 'of a long text that was pasted', content: 'lantern, lost', query: `lantern ${'lost '.repeat(80)}and found` },
])('finds a word $name', ({ content, query }) => {
  engine.index('document', [page('wanted', { content }), page('other', { content: '京の都 amp ☀️' })])
  expect(found(query, inTexts)).toEqual(['wanted'])
  expect(found(query)).toEqual([])
})

test('a text full of links that never close does not hold up the search', () => {
  engine.index('document', [page('wanted', { content: `lantern ${'![a](('.repeat(60_000)}` })])
  expect(found('lantern', inTexts)).toEqual(['wanted'])
})

test.each<{ query: string; options?: Partial<QueryOptions>; ids: string[] }>([
  { query: '#wor', ids: ['job', 'shop'] },
  { query: '#WORK plan', ids: ['job'] },
  { query: '#7 idea', ids: ['issue'] },
  { query: 'plan', options: { excludeInactive: true, thisVaultOnly: true }, ids: ['code', 'job', 'new', 'shop'] },
  { query: '>plan', options: { entity: 'commands' }, ids: ['new'] },
  { query: 'plan', options: { excludeTypes: ['document', 'commands'] }, ids: [] },
  { query: 'plen work', options: { fuzzy: 0.3, fields: ['title'] }, ids: ['code'] },
  { query: 'github', ids: [] },
  { query: 'github', options: { activeVault: { id: 'home', type: 'remote' } }, ids: ['github'] },
])('"$query" with $options finds $ids', ({ query, options, ids }) => {
  engine.index('document', [
    page('job', { title: 'Plan', content: 'for #work' }),
    page('shop', { title: 'Plan', content: '#workshop' }),
    page('code', { title: 'Plan work', content: '`a #work`' }),
    page('old', { title: 'Plan', archived: true }),
    page('issue', { title: '#7 Idea' }),
    page('away', { title: 'Plan', vaultId: 'office' }),
  ])
  const [command, setting] = [
    { id: 'new', vaultId: 'commands', title: 'New plan', entityType: 'commands' },
    { id: 'github', vaultId: 'settings', title: 'Github', entityType: 'settings' },
  ]
  engine.index('commands', command)
  engine.index('settings', setting)
  expect(found(query, options).sort()).toEqual(ids)
})

test('the very word comes before a rarer one that begins like it, and a limit keeps the best', () => {
  const titles = ['mitten', 'mit and many more words', 'mit and more', 'mit', 'mit too']
  engine.index(
    'document',
    titles.map(title => page(title)),
  )
  expect(found('mit', { limit: 2 })).toEqual(['mit', 'mit too'])
  expect(search('mit', { limit: 2, countsAll: true }).total).toBe(5)
})

test.each([
  { typed: 'Standup 2026-02-01', first: 'Standup 2026-02-01' },
  { typed: 'v1.5.3', first: 'v1.5.3' },
  { typed: '1.5.3', first: 'v1.5.3' },
  { typed: 'templates', first: 'Templates' },
  { typed: 'resume', first: 'resume' },
  { typed: 'Résumé', first: 'Résumé' },
  { typed: 'c++', first: 'C++' },
  { typed: '???', first: '???' },
  { typed: 'Tomorrow', first: 'Tomorrow' },
  { typed: 'notes on release', first: 'My notes on releases' },
  { typed: 'MOON-2', first: 'MOON-2 Land softly on the far side' },
  { typed: '#12', first: '#12 Land softly on the far side' },
])('"$typed" finds "$first" first', ({ typed, first }) => {
  const setting = { id: 'templates', vaultId: 'settings', title: 'Templates', entityType: 'settings' }
  engine.index('settings', setting)
  const titles = ['Standup 2026-01-02', 'Standup 2026-02-01', 'v1.3.5', 'v1.5.3', 'v1.5.3.5', 'Templates', 'Résumé']
  titles.push('resume', 'C', 'C#', 'C++', '???', 'Tomorrow', 'Release on notes', 'My notes on releases', 'MOON-2x')
  engine.index(
    'document',
    titles.map(title => page(title)),
  )
  const issues = [1278, 293, 12, 2].flatMap(number => {
    const title = number === 12 || number === 2 ? 'Land softly on the far side' : 'Land'
    return [
      { id: `github_Issue/a/b/issues/${number}`, number, title },
      { id: `jira_BIssue/c/${number}`, key: `MOON-${number}`, properties: { summary: title } },
    ]
  })
  engine.index('integration-data', issues)
  expect(search(typed).documents[0]).toMatchObject({
    title: first,
    isNamed: typed !== '1.5.3' && !typed.includes('notes'),
  })
})

test('pages of one title are told apart by their folders, also after these changed', () => {
  const folder = (id: string, name: string, parentId?: string) => ({
    id,
    vaultId: 'home',
    type: 'folder',
    name,
    parentId,
  })
  engine.index('project', [folder('a', 'Garden'), folder('b', 'Beds', 'a'), folder('c', 'House')])
  engine.index(
    'document',
    ['a', 'b', 'c'].map(projectId => page(projectId, { title: 'Plan', projectId })),
  )
  expect([found('House/Plan'), found('plan beds'), found('garden')]).toEqual([['c'], ['b'], []])
  expect(found('Garden/Plan')).toEqual(['a', 'b'])

  engine.index('project', folder('a', 'Allotment'))
  expect([found('Allotment/Beds/Plan'), found('garden plan')]).toEqual([['b'], []])
})

test('a page is found by the present names of the events and pages in it', async () => {
  const event = (summary: string) => ({ id: 'lunch', vaultId: 'home', summary }) as never
  engine.index('document', [
    page('stored', { content: '<p><inline-event id="lunch"></inline-event> before</p>' }),
    page('file', { content: 'at <inline-event id="lunch">Snack</inline-event>' }),
    page('weekly', { content: 'at <inline-event id="lunch_20240105T090000Z"></inline-event>' }),
    page('link', { content: '<p><inline-document-link id="plan" title="Idea"></inline-document-link></p>' }),
  ])
  expect([found('snack', inTexts), found('idea', inTexts)]).toEqual([['file'], ['link']])

  const isSettled = () => vi.waitFor(() => expect(search('x', inTexts).isIndexing).toBe(false))
  engine.index('event', event('Lunch with Bo'))
  engine.index('document', page('plan', { title: 'Voyage' }))
  await isSettled()
  expect(found('bo', inTexts).sort()).toEqual(['file', 'lunch', 'stored', 'weekly'])
  expect([found('snack', inTexts), found('idea', inTexts), found('voyage', inTexts)]).toEqual([
    [],
    [],
    ['plan', 'link'],
  ])

  engine.index('event', event('Dinner'))
  await isSettled()
  expect([found('bo', inTexts), found('dinner', inTexts).length]).toEqual([[], 4])
  const shown = search('dinner', inTexts).documents.find(({ id }) => id === 'stored')?.highlights?.content
  expect(shown?.map(({ text }) => text).join('')).toBe('Dinner before')

  engine.remove('event', event('Dinner'))
  await isSettled()
  expect([found('dinner', inTexts), found('snack', inTexts)]).toEqual([[], ['file']])
})

test('archived pages come after the others, and say what they are', () => {
  engine.index('document', [page('old', { title: 'Plan', archived: true }), page('new', { title: 'Plan' })])
  engine.index('event', [{ id: 'off', vaultId: 'home', status: 'cancelled', summary: 'Plan' } as never])
  const { documents } = search('plan', { excludeInactive: true, includeArchived: true })
  expect(documents).toMatchObject([
    { id: 'new', isArchived: false },
    { id: 'old', isArchived: true },
  ])
})

test('a day is offered before it has a page, and its page once it has one', () => {
  engine.index('document', page('talk', { title: 'Meeting tomorrow' }))
  expect(search('tomorrow').documents).toMatchObject([
    { id: '', dailyDoc: '2024-01-16', title: 'Tuesday, Jan 16, 2024', searchIndexType: 'my-day' },
    { id: 'talk' },
  ])
  expect(found('tomorrow', { limit: 1 })).toEqual([''])
  expect(found('meeting tomorrow')).toEqual(['talk'])

  engine.index('document', page('day', { title: '', dailyDoc: '2024-01-16' }))
  expect(found('tomorrow')).toEqual(['day', 'talk'])
  expect(search('16 jan').documents[0]?.highlights?.title?.[1]).toEqual({
    highlight: true,
    text: 'Tuesday, Jan 16, 2024',
  })
})

test.each([
  ['1.2.', ['2024-02-01']],
  ['24. 12.', ['2023-12-24']],
  ['1.2', []],
  ['version 1.2.', []],
  ['friday next week', ['2024-01-26']],
])('"%s" leads to the days %j', (query, days) => {
  expect(search(query).documents.map(({ dailyDoc }) => dailyDoc)).toEqual(days)
})

test('"next week" leads to its Monday', () => {
  vi.setSystemTime(new Date(2024, 0, 19))
  expect(search('next week').documents).toMatchObject([{ dailyDoc: '2024-01-22' }])
})

test('the digits in which a date is kept are found and shown nowhere', () => {
  const mdContent = '- [ ] call Ann  start:date:1705312800000 rrule:a-task:RRULE:FREQ=DAILY\n- [ ] sleep'
  engine.index('document', page('tasks', { mdContent }))
  engine.index('event', [{ id: 'party', vaultId: 'home', start: { date: '2024-01-19' }, summary: 'Party' } as never])
  expect([found('2'), found('start', inTexts)]).toEqual([[], []])

  const { highlights } = search('ann', inTexts).documents[0]!
  expect(highlights?.content?.map(({ text }) => text).join('')).toBe('call Ann\nsleep')
  expect(search('friday').documents.at(-1)?.highlights?.date?.[1]?.text).toBe('19 Jan')
})

test.each([
  { query: '#12', item: { id: 'github_Issue/a/b/issues/12', number: 12, title: 'Crash' } },
  {
    query: 'ada broken',
    item: { id: 'github_Issue/a/b/issues/1', user: { login: 'ada' }, body_html: '<p>Broken</p>' },
  },
  { query: 'ops-7 #urgent', item: { id: 'jira_BIssue/c/7', key: 'OPS-7', properties: { labels: ['urgent'] } } },
  { query: 'eng-3 #bug', item: { id: 'linear_BIssue/3', identifier: 'ENG-3', labels: ['linear_ALabel/1'] } },
])('finds an issue by "$query"', ({ query, item }) => {
  const label = { id: 'linear_ALabel/1', name: 'Bug' }
  engine.index('integration-data', [label, item])
  expect(found(query, { fields: ['title', 'labels', 'content'], entity: item.id.split('/')[0] })).toEqual([item.id])
})

test.each([
  { tracker: 'Linear', issue: { id: 'linear_BIssue/3', title: 'Crash', archivedAt: '2024-01-01' } },
  { tracker: 'Jira', issue: { id: 'jira_BIssue/c/7', properties: { summary: 'Crash' }, isGone: true } },
])('an issue that $tracker no longer has is as inactive as an archived page', ({ issue }) => {
  engine.index('integration-data', issue)
  expect([found('crash'), found('crash', { excludeInactive: true })]).toEqual([[issue.id], []])
})

test('what changes while a vault loads is found as it is now', async () => {
  const pages = Array.from({ length: 350 }, (_, number) => page(`page${number}`, { content: 'before' }))
  const loading = engine.indexInitial('document', pages)
  engine.index('document', [page('page3', { content: 'after' }), page('page150', { content: 'after', template: true })])
  engine.remove('document', [page('page4'), page('page250')])
  expect(search('before', inTexts).isIndexing).toBe(true)
  await loading
  await vi.waitFor(() => expect(search('before', inTexts).isIndexing).toBe(false))

  expect(found('page')).toHaveLength(348)
  expect(found('before', inTexts)).toHaveLength(346)
  expect(found('after', inTexts).sort()).toEqual(['page150', 'page3'])
})

test('a vault that leaves takes no room from the others, and is read anew when it returns', async () => {
  engine.index('document', [
    page('here', { title: 'Plan and more' }),
    page('away', { title: 'Plan', vaultId: 'office' }),
  ])
  engine.remove('document', { id: 'back', vaultId: 'office' })
  engine.removeVault('office')
  expect(found('plan', { limit: 1 })).toEqual(['here'])

  const returned = ['away', 'back'].map(id => page(id, { title: 'Other plan', vaultId: 'office' }))
  await engine.indexInitial('document', returned)
  expect(found('other plan').sort()).toEqual(['away', 'back'])
})

test('a page that becomes a template or goes leaves no second hit', () => {
  engine.index('document', page('plan'))
  engine.index('document', page('plan', { template: true }))
  expect(search('plan').documents).toMatchObject([{ searchIndexType: 'template' }])
  engine.remove('document', { id: 'plan', vaultId: 'home' })
  expect(found('plan')).toEqual([])
})

test('a text that is rewritten many times keeps only its last words, and its neighbours theirs', () => {
  engine.index('document', page('quiet', { content: 'round0word0' }))
  for (let round = 0; round < 30; round += 1) {
    const words = Array.from({ length: 1000 }, (_, number) => `round${round}word${number}`)
    engine.index('document', page('busy', { content: words.join(' ') }))
  }
  expect(found('round0word', inTexts)).toEqual(['quiet'])
  expect(found('round29word999', inTexts)).toEqual(['busy'])
})

test('of equally good hits, those changed last are listed, the latest first', () => {
  const changed = (day: string, minute: number) =>
    page(day, {
      title: `Team 2024-${day}`,
      content: 'A word to the team. '.repeat(8 - minute),
      updatedAt: new Date(2024, 0, 10, 10, minute).toISOString(),
    })
  const minutes = { '01-05': 1, '02-02': 3, '01-12': 5, '01-19': 6, '01-26': 2, '03-03': 0, '02-09': 4 }
  engine.index(
    'document',
    Object.entries(minutes).map(([day, minute]) => changed(day, minute)),
  )
  expect(found('team', { limit: 2 })).toEqual(['01-19', '01-12'])
  expect(found('team 2024-02')).toEqual(['02-09', '02-02'])

  engine.index('document', changed('01-05', 7))
  expect(found('team', { ...inTexts, countsAll: true, limit: 3 })).toEqual(['01-05', '01-19', '01-12'])
})

test('opened pages are listed newest first, each once, and rank higher', () => {
  const pages = ['first', 'second', 'third'].map(id => page(id, { title: 'Plan' }))
  engine.index('document', pages)
  for (const place of [2, 1, 0, 2]) engine.indexInteraction(pages[place]!)
  engine.remove('document', pages[0]!)

  expect(engine.getInteractions('home').documents?.map(({ id }) => id)).toEqual(['third', 'second'])
  expect(found('plan')).toEqual(['third', 'second'])
  expect(engine.getInteractions('office')).toEqual({})
})
