import { describe, expect, test } from 'vitest'
import { readPageFields, toPageKeys, type FileMetadata } from '@/shared/vaultFolder'
import { parseFileContent } from './frontMatter'
import { mergeVaultFile, type CurrentFile } from './mergeVaultFile'
import { deserializeMetadata } from './readHeader'

/** As note-taking programs, site generators and people write them. */
const headers = {
  'long numbers and versions': 'uid: 12345678901234567890\nversion: 1.10\nphone: 0123456\nprice: 1e3\n',
  'dates and times': 'date: 2021-03-04\ncreated: 2021-03-04 16:00\nupdated: 2021-03-04T16:00:00+02:00\nat: 16:00\n',
  'links and lists':
    'related: [[Home]]\nup: "[[Index]]"\ntags: [a, b]\naliases:\n- A\n-   "B"\ncssclasses:\n  - wide\n',
  comments: '# mine\ntitle: Plan # short\n\n# the order in the menu\nweight: 10\n',
  'quotes and folded texts': `title: 'It''s "mine"'\nsummary: >-\n  One\n  two\n\n  three\ncode: |\n  # no comment\n  a: b\nempty:\nnothing: ~\n`,
  'nested values':
    'menu:\n  main:\n    name: About\n    weight: -90\nparams: {author: Ann, draft: no}\nsidebar_label: "1. Start"\n',
  'keys of ours with other values':
    'start: someday\nend: 5\npinned: false\npageStatus: draft\nicon: 5\ntemplate: post.html\n',
  'a template': 'date: {{date:YYYY-MM-DD}}\ntitle: "{{title}}"\n',
  'a mistake': 'good: 1.10\nkey: [unclosed\nlast: "x"\n',
  'keys that refer to others': 'a: &x 1.10\nb: *x\n',
  'spaces and letters': 'Érstellt am: gestern\n📅 due: 1.0\n"a: b": c\nhttp://x.y: 1\n',
  'no last line end': 'a: 1.10',
} satisfies Record<string, string>

const updatedAt = '2022-05-06T07:08:09.000Z'

/** A page as the application keeps it after it has read the file. */
function pageOf(header: string): FileMetadata {
  const { metadata } = parseFileContent(`---\n${header}\n---\n`)
  return { ...toPageKeys(readPageFields(deserializeMetadata(metadata, updatedAt))), yamlHeader: header, updatedAt }
}

function headerAfter(metadata: FileMetadata, before?: FileMetadata, file?: string): string {
  const write = (metadata: FileMetadata) => ({ vaultId: 'v', content: 'Text', metadata })
  const text = file === undefined ? '' : `---\n${file}---\nText`
  const current = { ...parseFileContent(text), text, isReported: true } as CurrentFile
  const merged = mergeVaultFile(write(metadata), before && write(before), file === undefined ? null : current)
  return parseFileContent(merged.text).header
}

function changedLines(before: string, after: string): string[] {
  const [old, now] = [before, after].map(text => text.trimEnd().split('\n'))
  return [
    ...old!.filter(line => !now!.includes(line)).map(line => `-${line}`),
    ...now!.filter(line => !old!.includes(line)).map(line => `+${line}`),
  ]
}

describe.each(Object.entries(headers))('a header with %s', (name, header) => {
  const file = header.endsWith('\n') ? header : `${header}\n`
  const page = pageOf(header)

  test('is the same in a file that is made from the record', () => {
    expect(headerAfter(page)).toBe(file)
  })

  test('one changed property changes one line, and changed back, none', () => {
    const changed = { ...page, pageStatus: 'todo', updatedAt: '2026-01-01T00:00:00.000Z' }
    const lines =
      name === 'keys of ours with other values' ? ['-pageStatus: draft', '+pageStatus: todo'] : ['+pageStatus: todo']
    const written = headerAfter(changed, page, file)
    expect(changedLines(file, written)).toEqual(lines)
    expect(changedLines(file, headerAfter(changed))).toEqual(lines)
    expect(headerAfter({ ...page }, changed, written)).toBe(file)
  })
})

test.each([
  {
    name: 'a day in one line',
    change: { start: { date: '2026-02-03', timeZone: 'Europe/Berlin' } },
    line: 'start: 2026-02-03 # ours',
  },
  { name: 'a status', change: { pageStatus: 'done' }, line: 'pageStatus: done # theirs' },
  { name: 'no date any more', change: { start: null }, line: '' },
])('$name keeps what stands around it', ({ change, line }) => {
  const header = '# one\nstart: 2021-03-04 # ours\n# two\npageStatus: todo # theirs\n'
  const page = pageOf(header)
  const former = new RegExp(`^${Object.keys(change)[0]}.*\n`, 'm')
  expect(headerAfter({ ...page, ...change }, page, header)).toBe(header.replace(former, line && `${line}\n`))
})

test('a page that was read when such a header counted as text does not write it twice', () => {
  const text = '---\nkey: [unclosed\n---\nText'
  const current = { ...parseFileContent(text), text, isReported: true } as CurrentFile
  const write = (content: string) => ({ vaultId: 'v', content, metadata: { updatedAt, pageStatus: null } })
  expect(mergeVaultFile(write(`${text} and more`), write(text), current)).toEqual({
    text: `${text} and more`,
    isUnread: false,
    holdsNews: true,
  })
})
