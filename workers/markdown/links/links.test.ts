import { expect, test } from 'vitest'
import { extractWikilinks, resolveWikilink } from '@/shared/pageHtml/patterns'
import { createConversionContext } from '../ConversionContext'
import { EntityStorage } from '../entityIndex/EntityStorage'
import { findLinkedRecord } from './findLinkedRecord'
import { resolveImageLink } from './resolveImage'

test.each([
  ['Folder/Page#Top', { link: '/Folder/Page.md', oc: '#Top' }],
  ['Page | Other name ', { link: '/Page.md', oc: '| Other name' }],
  ['Page.md', { link: '/Page.md', oc: undefined }],
  ['#Top', undefined],
  [' ', undefined],
])('the link "%s" names a page', (text, address) => {
  expect(resolveWikilink(text).at(-1)).toEqual(address)
})

test('links are found with those inside them', () => {
  expect(extractWikilinks('a [[b]] ]] [[c [[d]] e]] [[f')).toEqual(['[[b]]', '[[c [[d]] e]]'])
})

const cloudPicture = '/api/v1/0b3ce1f4-5a3b-4c6d-8e7f-0123456789ab/images/cloud'

function createContext(os: 'linux' | 'windows') {
  const sep = os === 'windows' ? '\\' : '/'
  const path = (...segments: string[]) => segments.join(sep)
  const storage = new EntityStorage({ os })
  const root = os === 'windows' ? 'C:' : ''
  const images = ['a.png', path('Work', 'a.png'), path('Work', 'Old', 'b.png')]
  storage.set('v', 'vault', { id: 'v', filepath: path(root, 'v') })
  storage.set('v', 'image', [
    ...images.map(image => ({ id: image.replaceAll(sep, '/'), filepath: path(root, 'v', image) })),
    { id: 'web', remoteUri: 'https://example.org/a%b.png' },
    { id: 'cloud', remoteUri: cloudPicture },
    { id: 'escaped', remoteUri: 'https://example.org/o%2Fa.png?token=1' },
  ])
  storage.set('v', 'device_media', { id: 'media', filepath: path(root, 'v', 'Work', 'Old', 'img', 'a.png') })
  storage.set('v', 'document', [
    { id: 'deep', filepath: path(root, 'v', 'Work', 'Notes.md') },
    { id: 'high', filepath: path(root, 'v', 'Notes.md') },
    { id: 'far', filepath: path(root, 'v', 'A', 'Plan.md') },
    { id: 'near', filepath: path(root, 'v', 'Work', 'Plan.md') },
    { id: 'named', title: 'In the cloud' },
  ])
  return createConversionContext(storage, 'v', { filepath: path(root, 'v', 'Work', 'Old', 'Page.md') }, () => undefined)
}

test('a picture beside the page counts before one that other pages show', () => {
  const context = createContext('linux')
  expect(resolveImageLink('a.png', context)).toMatchObject({ image: { filepath: '/v/Work/Old/img/a.png' } })
})

test.each([
  { target: '../a.png', found: 'Work/a.png', name: 'the one beside the folder' },
  { target: '../../a.png', found: 'a.png', name: 'the one the path leads to' },
  { target: 'Old/b.png', found: 'Work/Old/b.png', name: 'by the end of its path' },
  { target: 'https://example.org/a%b.png', found: 'web', name: 'by its whole address' },
  { target: 'https://example.org/o%2Fa.png?token=1', found: 'escaped', name: 'by its address as it is written' },
  { target: cloudPicture, found: 'cloud', name: 'the one in the cloud' },
  { target: `http://old.example:1${cloudPicture}?at=1`, found: 'cloud', name: 'the same after a move' },
  { target: 'example.org/a%b.png', found: undefined, name: 'not by a part of its address' },
])('the image $target is $name', ({ target, found }) => {
  for (const os of ['linux', 'windows'] as const) {
    const result = resolveImageLink(target, createContext(os))
    expect(result && 'image' in result ? result.image.id : undefined).toBe(found)
  }
})

test.each([
  ['/Notes.md', 'high'],
  ['/Work/Notes.md', 'deep'],
  ['/Plan.md', 'near'],
  ['/In the cloud.md', 'named'],
  ['/otes.md', undefined],
  ['/work/notes.md', 'deep'],
  ['/plan.md', 'near'],
])('the link %s leads to the page %s', (link, id) => {
  for (const os of ['linux', 'windows'] as const) {
    expect(findLinkedRecord(link, createContext(os))?.record.id).toBe(id)
  }
})
