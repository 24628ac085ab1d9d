import { expect, test } from 'vitest'
import { isAlike } from './isAlike'

test('two devices that read one file have the same text, although each gives its own ids to tasks and headings', () => {
  const read = (id: string) =>
    `<h1 data-id="${id}">Tools</h1><ul><li><div data-type="taskItemContent" id="${id}" completed="false">saw</div></li></ul>`
  expect(isAlike(read('a'), read('b'))).toBe(true)
  expect(isAlike(read('a'), read('a').replace(/Tools|saw/g, 'Paint'))).toBe(false)
})
