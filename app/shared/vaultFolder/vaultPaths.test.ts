import { expect, test } from 'vitest'
import {
  attachmentPathBase,
  dayOfFile,
  folderPathBase,
  isInsideFolder,
  pagePathBase,
  pathCandidates,
  ReservedPaths,
  resolveFileType,
} from '.'

const location = { vaultPath: '/v', sep: '/' } as const

test.each([
  { name: 'page in its folder', base: pagePathBase({ title: 'Trip' }, '/v/Notes', location), path: '/v/Notes/Trip' },
  { name: 'page without title', base: pagePathBase({ title: '' }, null, location), path: '/v/Untitled' },
  { name: 'nothing left of the title', base: pagePathBase({ title: '???' }, null, location), path: '/v/Untitled' },
  { name: 'a title cut inside an emoji', base: pagePathBase({ title: 'Sun \uD83C' }, null, location), path: '/v/Sun' },
  { name: 'a title that is a path', base: pagePathBase({ title: '../../etc/x' }, null, location), path: '/v/....etcx' },
  {
    name: 'daily before archived and folder',
    base: pagePathBase({ title: 'x', dailyDoc: '2024-03-05', archived: true }, '/v/Notes', location),
    path: '/v/My Day/2024-03-05',
  },
  {
    name: 'archived before folder',
    base: pagePathBase({ title: 'Old', archived: true }, '/v/Notes', location),
    path: '/v/.trash/Old',
  },
  {
    name: 'unnamed project',
    base: folderPathBase({ name: '', type: 'project' }, null, location),
    path: '/v/New Project',
  },
  {
    name: 'attachment beside its page, name cleaned',
    base: attachmentPathBase({ name: '../photo.png', ext: 'png' }, '/v/Notes/Trip.md', location),
    path: '/v/Notes/..photo',
  },
  {
    name: 'xpng is no ending',
    base: attachmentPathBase({ name: 'xpng', ext: 'png' }, null, location),
    path: '/v/xpng',
  },
])('places a $name', ({ base, path }) => {
  expect(base).toBe(path)
})

test.each([
  { name: 'numbers pages', base: '/v/Plan', extension: '.md', paths: ['/v/Plan.md', '/v/Plan 1.md', '/v/Plan 2.md'] },
  { name: 'numbers folders', base: '/v/New Folder', extension: '', paths: ['/v/New Folder', '/v/New Folder 1'] },
  { name: 'keeps the name of the daily pages free', base: '/v/my day', extension: '', paths: ['/v/my day 1'] },
  { name: 'lets a page be called so', base: '/v/My Day', extension: '.md', paths: ['/v/My Day.md'] },
])('$name', ({ base, extension, paths }) => {
  const candidates = pathCandidates(base, extension, '/')
  expect(paths.map(() => candidates.next().value)).toEqual(paths)
})

test('cuts long names between characters so that number and extension fit', () => {
  const candidates = pathCandidates(`/v/${'日'.repeat(100)}`, '.md', '/')
  const [plain, numbered] = [candidates.next().value, candidates.next().value]
  expect(plain).toBe(`/v/${'日'.repeat(84)}.md`)
  expect(numbered).toBe(`/v/${'日'.repeat(83)} 1.md`)
})

test('sees names that one file system takes for the same as the same', () => {
  const reserved = new ReservedPaths(['/v/Ideas.md'])
  expect(reserved.reserve('/v/ideas.md')).toBe(false)
  expect(reserved.reserve('/v/caf\u00e9.md')).toBe(true)
  expect(reserved.reserve('/v/cafe\u0301.md')).toBe(false)
})

test.each([
  ['2024-03-05 Weekly notes', 'My Day', '2024-03-05'],
  ['2024.03.05', 'My Day', '2024-03-05'],
  ['2024-03-05', 'Plan My Day', null],
  ['2024-19-39', 'My Day', null],
  ['Notes 2024-03-05', 'My Day', null],
])('"%s" in "%s" is the page of %s', (name, folder, day) => {
  expect(dayOfFile(name, folder)).toBe(day)
})

test.each([
  ['/v/Notes/a.md', true],
  ['/v', false],
  ['/vault/a.md', false],
  ['/v/../etc/passwd', false],
  ['/v/a..b.md', true],
])('tells whether %s lies in the vault', (path, expected) => {
  expect(isInsideFolder(path, '/v', '/')).toBe(expected)
})

test.each([
  ['.md', 'markdown'],
  ['png', 'attachment'],
  ['.PNG', 'attachment'],
  ['.svg', 'attachment'],
  ['.MD', 'markdown'],
  ['.yml', 'config'],
  ['.txt', 'unsupported'],
  ['', 'unsupported'],
])('takes "%s" for %s', (extension, type) => {
  expect(resolveFileType(extension)).toBe(type)
})
