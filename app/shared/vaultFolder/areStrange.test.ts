import { expect, test } from 'vitest'
import { areStrange } from './areStrange'

test.each([
  {
    world: 'a copy in which somebody has gone on',
    page: '<p>milk</p><p>eggs</p>',
    file: 'milk\neggs\nbread',
    is: false,
  },
  { world: 'a copy from before anybody wrote in the page', page: '<p>milk</p>', file: '', is: false },
  { world: 'a file beside which somebody has begun a page', page: '<p></p>', file: 'milk', is: true },
  { world: 'two without a word', page: '<p></p>', file: '', is: false },
  { world: 'another list', page: '<p>rope</p><p>milk</p><p>tent</p>', file: 'milk\neggs\nbread', is: true },
])('$world: strange is $is', ({ page, file, is }) => {
  expect(areStrange(page, file)).toBe(is)
})
