import { expect, test } from 'vitest'
import { withoutTitle, wordsOfLink } from './linkWords'

test.each([
  { name: 'the title that the page has now', link: { title: 'Old' }, shown: 'New' },
  { name: 'the words of its author', link: { title: 'Old', oc: '|my plan' }, shown: 'my plan' },
  { name: 'not the heading to which it leads', link: { title: 'Old', oc: '#Goals' }, shown: 'New' },
  { name: 'the words behind that', link: { title: 'Old', oc: '#Goals|the goals' }, shown: 'the goals' },
])('a link shows $name', ({ link, shown }) => {
  expect(wordsOfLink(link, 'New')).toBe(shown)
})

test.each([
  { oc: '|Plan', title: 'Plan', target: '/Work/Plan.md', kept: null, reason: 'the title' },
  { oc: '#Goals|Plan', title: 'Plan', target: '/Plan.md', kept: '#Goals', reason: 'the title behind a heading' },
  { oc: '|Now?', title: 'Now', target: '/Now.md', kept: null, reason: 'a title that the file cannot be called' },
  { oc: '|Now', title: 'Now?', target: '/Now.md', kept: null, reason: 'the name of the file' },
  { oc: '|now and then', title: 'Now', target: '/Now.md', kept: '|now and then', reason: 'own words' },
  { oc: '|Trip', title: 'Trip 1', target: '/Trip 1.md', kept: '|Trip', reason: 'the title of another page' },
])('of a file, $reason: $oc is read as $kept', ({ oc, title, target, kept }) => {
  expect(withoutTitle(oc, target, title)).toBe(kept)
})
