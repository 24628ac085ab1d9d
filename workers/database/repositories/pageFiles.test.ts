import { expect, test } from 'vitest'
import type { StoredDocument } from '@/shared/records'
import type { FileMetadata } from '@/shared/vaultFolder'
import { readPageFile, toPageMetadata } from './pageFiles'

/** What a page's file gets, after the page was read from a file with this header. */
function rewritten(yamlHeader: FileMetadata, change: Partial<StoredDocument> = {}): FileMetadata {
  const metadata = { ...yamlHeader, yamlHeader }
  const page = readPageFile({ id: 'a', name: 'A', content: '', filepath: '/vault/A.md', metadata })
  return toPageMetadata({ ...page, ...change } as StoredDocument)
}

const start = { date: '2026-03-05', dateTime: null, timeZone: null }

test('what another program keeps under a key of ours stays in the file', () => {
  const header = { start: 'someday', end: '5', pinned: false, pageStatus: 'draft', icon: 5, template: 'Meeting' }
  expect(rewritten(header)).toMatchObject(header)
  expect(rewritten(header, { start, icon: 'Star' })).toMatchObject({ ...header, start, icon: 'Star' })
})

test('what the page drops leaves the file', () => {
  const header = { start, pinned: true, icon: 'Star' }
  expect(rewritten(header)).toMatchObject(header)
  const dropped = { start: null, pinned: null, icon: null }
  expect(rewritten(header, { start: null, pinned: false, icon: null })).toMatchObject(dropped)
})
