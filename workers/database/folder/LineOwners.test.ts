import { expect, test } from 'vitest'
import { LineOwners } from './LineOwners'

test.each([2, 3])('a line of the template from which %i pages were made belongs to none of them', count => {
  const owners = new LineOwners()
  for (let page = 1; page <= count; page++) owners.add(`${page}`, ['Hours:', `${page}0 hours`, 'Hours:'])
  expect(Object.fromEntries(owners.measure(['Hours:', '10 hours']))).toEqual({ 1: '10 hours'.length })
})
