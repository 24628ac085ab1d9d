// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { outsideAddresses } from '@/shared/pageHtml/fixtures/outsideAddresses'
import { AnswerDrawing } from './AnswerDrawing'
import { renderAnswer } from './renderAnswer'

const htmlOf = (text: string) => {
  const host = document.createElement('div')
  host.append(renderAnswer(text))
  return host.innerHTML
}

test('an answer that grows keeps its finished blocks, and looks at the end as if it was drawn in one go', () => {
  const answer = [
    '# Plan\n\nSee [the site][1] and\nmore.\n',
    'Title\n===\n\n1. one\n\n   still one\n2. two\n\n',
    '- [ ] open\n- [x] done\n\n| a | b |\n|---|---|\n| c | d |\n\n',
    '```js\nconst a = 1\n\nconst b = 2\n```\n\n> quote\ngoes on\n\n<blockquote>\n\nraw\n\n</blockquote>\n\n',
    '[1]: https://a.example',
  ].join('')
  const host = document.createElement('div')
  const drawing = new AnswerDrawing(host)
  drawing.grow(answer.slice(0, 60))
  const heading = host.firstElementChild
  for (let length = 61; length <= answer.length; length++) drawing.grow(answer.slice(0, length))
  expect(host.firstElementChild).toBe(heading)
  drawing.complete(answer)
  expect(host.firstElementChild).toBe(heading)
  expect(host.innerHTML).toBe(htmlOf(answer))
  expect(host.textContent).toMatch(/☐ open\s+☑ done/)
})

test.each(Object.entries(outsideAddresses))('%s in an answer shows nothing that is fetched', (_name, write) => {
  const host = document.createElement('div')
  host.append(renderAnswer(write('https://spy.test/a')))
  expect(host.querySelectorAll('[src], [srcset], [style], [data], [poster], img, svg, style, iframe')).toHaveLength(0)
})
