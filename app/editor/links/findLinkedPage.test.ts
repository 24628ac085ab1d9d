import { expect, test } from 'vitest'
import type { Document } from '@/shared/records'
import { findLinkedPage } from './findLinkedPage'

const pages = ['/v/Docs/My guide.md', '/v/Docs/Deep/a.md', 'C:\\v\\b.md'].map(filepath => ({ filepath }) as Document)

test.each([
  ['../My%20guide.md#end', '/v/Docs/Deep/a.md', '/v/Docs/My guide.md'],
  ['./Deep/a', '/v/Docs/My guide.md', '/v/Docs/Deep/a.md'],
  ['../b.md', 'C:\\v\\x\\c.md', 'C:\\v\\b.md'],
  ['#end', '/v/Docs/Deep/a.md', undefined],
  ['https://example.org/a.md', '/v/Docs/Deep/a.md', undefined],
])('%s on the page %s leads to %s', (address, filepath, found) => {
  expect(findLinkedPage(address, { filepath }, pages)?.filepath).toBe(found)
})
