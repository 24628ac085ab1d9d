/*
 * Holds `toMarkdownLines` to exact output for four texts, newlines included: a plain line gains an
 * empty one after it, a list item does not.
 */
import { expect, test } from 'vitest'
import { toMarkdownLines } from './toMarkdownLines'

test.each([
  { typed: 'one\ntwo', markdown: 'one\n\ntwo\n' },
  { typed: '[] call Ann\nbring the map\n\nwords', markdown: '- [ ] call Ann\n- [ ] bring the map\n\nwords\n' },
  { typed: '- [x] done\nmore', markdown: '- [x] done\n- [ ] more' },
  { typed: '- salt\npepper', markdown: '- salt\n- pepper' },
])('$typed becomes what an editor would have made of it', ({ typed, markdown }) => {
  expect(toMarkdownLines(typed)).toBe(markdown)
})
