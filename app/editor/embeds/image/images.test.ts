import { expect, test } from 'vitest'
import { acceptFiles, extensionOf } from './acceptFiles'
import { pathAtBackend, writtenImageAddress } from './imageAddresses'
import { nameImage } from './nameImage'

test('a cloud vault refuses large files of any kind, a local one takes every image', () => {
  const largest = { size: 8_178_892, type: 'image/png' }
  const tooLarge = { size: 8_178_893, type: 'image/png' }
  const archive = { size: 9_000_000, type: 'application/zip' }
  const files = [largest, tooLarge, archive]
  expect(acceptFiles(files, false)).toEqual({ accepted: [largest], refused: [tooLarge, archive] })
  expect(acceptFiles(files, true)).toEqual({ accepted: [largest, tooLarge], refused: [] })
})

test.each([
  ['logo.svg', 'image/svg+xml', 'svg'],
  ['IMG_1.JPG', 'image/jpeg', 'JPG'],
  ['scan', 'image/jpeg', 'jpeg'],
])('%s of the type %s ends in %s', (name, type, ext) => {
  expect(extensionOf({ name, type })).toBe(ext)
})

test.each([
  ['image.png', 'image/png', /^image [-\d]{10} 4f9c2a1b\.png$/],
  ['Image.JPG', 'image/jpeg', /^image [-\d]{10} 4f9c2a1b\.JPG$/],
  ['image', 'image/svg+xml', /^image [-\d]{10} 4f9c2a1b\.svg$/],
  ['', '', /^image [-\d]{10} 4f9c2a1b\.png$/],
  ['image of a cat.png', 'image/png', /^image of a cat\.png$/],
])('only a file without a name of its own gets one that nobody else chooses: "%s"', (name, type, expected) => {
  expect(nameImage({ name, type }, '4f9c2a1b-5a3b-4c6d-8e7f-0123456789ab')).toMatch(expected)
})

const cloudPicture = '/api/v1/0b3ce1f4-5a3b-4c6d-8e7f-0123456789ab/images/i'

test.each([
  ['https://cloud.example/api/images/1', '/api/images/1'],
  [`http://old.example:1${cloudPicture}?at=5`, cloudPicture],
  [`${cloudPicture}?at=5`, cloudPicture],
  ['https://cloud.example.evil.test/1', null],
  ['http://cloud.example/1', null],
])('the login goes to the backend only: %s', (address, path) => {
  expect(pathAtBackend(address, 'https://cloud.example')).toBe(path)
})

test.each([
  ['https://example.com/a.png', 'https://example.com/a.png'],
  ['file:///vault/100% %231.png', '/files/%2Fvault%2F100%25%20%25231.png'],
  ['file:///C:/vault/a%20b.png', '/files/C%3A%2Fvault%2Fa%20b.png'],
  ['art/#1.svg', '/files/%2Fvault%2Fnotes%2Fart%2F%231.svg'],
])('the written address %s is read at %s', (src, address) => {
  expect(writtenImageAddress(src, '/vault/notes/Page.md', { vaultFilesUrl: '/files/', sep: '/' })).toBe(address)
})
