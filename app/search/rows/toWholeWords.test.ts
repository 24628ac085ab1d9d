import { expect, test } from 'vitest'
import { toWholeWords } from './toWholeWords'

test.each([
  {
    name: 'from the middle of a text',
    excerpt: [' oads/month A ', 'regular', ' expression parser for ECMAScr'],
    shown: '… A regular expression parser for …',
  },
  {
    name: 'of matches that are far apart',
    excerpt: [
      'a ',
      'map',
      ' of styles, but the styles are a pport and maintenance for the open ',
      'source',
      ' it needs',
    ],
    shown: 'a map of styles, but the styles are … and maintenance for the open source it needs',
  },
  { name: 'of a whole text', excerpt: ['The ', 'cat', ' sleeps'], shown: 'The cat sleeps' },
  {
    name: 'in Japanese',
    excerpt: [
      ' 達と昨日の夜に新宿の駅の近くで美味しい',
      'ラーメン',
      '店に行きました。そのあと映画館でとても長い映画を見て、家に帰って寝た',
    ],
    shown:
      '… 達と昨日の夜に新宿の駅の近くで美味しいラーメン店に行きました。そのあと映画館でとても長い映画を見て、家に帰って寝た …',
  },
])('an excerpt $name', ({ excerpt, shown }) => {
  const segments = excerpt.map((text, place) => ({ text, highlight: place % 2 === 1 }))
  expect(
    toWholeWords(segments)
      .map(({ text }) => text)
      .join(''),
  ).toBe(shown)
})
