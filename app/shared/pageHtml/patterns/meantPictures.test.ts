import { expect, test } from 'vitest'
import { findMeantPicture, findPublicPicture } from './meantPictures'

const picture = (filepath: string | null, entityId: string) => {
  const file = (filepath ?? 'old/lake.png').split('/').at(-1)!
  return { filepath, entityId, name: file, ext: 'png' }
}
const pictures = [
  picture('/v/img/bay.png', 'other'),
  picture('/v/Work/sea.png', 'other'),
  picture('/v/Diary/me.png', 'diary'),
  picture('/v/Diary/img/us.png', 'diary'),
  picture('/v/Diary/own.png', 'page'),
  picture('/v/Work/Deep/own.png', 'other'),
  picture('/v/Work/a #1.png', 'page'),
  picture(null, 'page'),
]

test.each([
  { address: '/img/bay.png', shown: '/v/img/bay.png', reason: 'its path begins at the top of the vault' },
  { address: '../img/bay.png', shown: '/v/img/bay.png', reason: 'its path begins at the page' },
  { address: 'img/bay.png', shown: '/v/img/bay.png', reason: 'its path is that of ![[img/bay.png]]' },
  { address: 'sea.png', shown: '/v/Work/sea.png', reason: 'it lies beside the page' },
  { address: 'bay.png', shown: '/v/img/bay.png', isPrivate: true, reason: 'only its name is given' },
  { address: 'me.png', shown: '/v/Diary/me.png', isPrivate: true, reason: 'somebody else has one of that name' },
  { address: 'img/us.png', shown: '/v/Diary/img/us.png', isPrivate: true, reason: 'only the end of its path is given' },
  { address: 'own.png', shown: '/v/Work/Deep/own.png', published: '/v/Diary/own.png', reason: 'the nearest is no own' },
  { address: 'a #1.png', shown: '/v/Work/a #1.png', reason: 'a name can hold a "#"' },
  { address: 'lake.png', shown: null, reason: 'it has no file on this device' },
  { address: 'https://a.example/bay.png', shown: undefined, reason: 'it lies on the web' },
])('$address means $shown, since $reason', ({ address, shown, isPrivate, published = shown }) => {
  const page = { id: 'page', filepath: '/v/Work/Page.md' }
  expect(findMeantPicture(address, pictures, page, '/v')?.filepath).toBe(shown)
  const isOwn = ({ entityId }: (typeof pictures)[number]) => entityId === page.id
  const visible = findPublicPicture(address, pictures, page, '/v', isOwn)
  expect(visible?.filepath).toBe(isPrivate ? undefined : published)
})
