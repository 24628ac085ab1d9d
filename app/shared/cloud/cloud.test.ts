import { expect, test } from 'vitest'
import { sharingLink, validEmail } from '.'

test.each([
  ['a@b.cc', true],
  [`o'neil+x@${'b'.repeat(63)}.cc`, true],
  [`a@${'b'.repeat(64)}.cc`, false],
  ['a@localhost', false],
  ['a b@c.dd', false],
  ['a@b-.cc', false],
  ['a@b.cc\nBcc: x@y.zz', false],
])('%j as an address: %s', (text, isValid) => {
  expect(validEmail(text)).toBe(isValid)
})

test.each([
  ['https://api.example.org', 'https://sharing.example.org/d/id'],
  ['https://euapi-1.example.org', 'https://sharing.example.org/d/id'],
  ['https://stage-api.example.org', 'https://stagesharing.example.org/d/id'],
  ['http://127.0.0.1:4870', 'http://127.0.0.1:4870/d/id'],
])('%s publishes at %s', (baseUrl, link) => {
  expect(sharingLink(baseUrl, 'd', 'id')).toBe(link)
})
