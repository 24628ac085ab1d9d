// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { descriptionText } from './descriptionHtml'

// An empty paragraph gives one blank line, since its break already ends the line. An address is
// added only where the link's text differs from it. The last case has no closing tag, so it comes
// back unchanged.
test.each([
  { html: 'Bring:<ul><li>Cups</li><li>Tea</li></ul>Thanks', text: 'Bring:\nCups\nTea\nThanks' },
  { html: '<b>Bring:</b><ol><li><p>Cups</p></li></ol><p>Thanks</p>', text: 'Bring:\nCups\nThanks' },
  { html: 'One<br>two<blockquote>three</blockquote>four', text: 'One\ntwo\nthree\nfour' },
  { html: '<p>One</p><p><br></p><p>two</p>', text: 'One\n\ntwo' },
  { html: '<p>See <a href="https://a.example/">this</a></p>', text: 'See this (https://a.example/)' },
  { html: 'x < y\n  and so on', text: 'x < y\n  and so on' },
])('the text of $html has its lines', ({ html, text }) => {
  expect(descriptionText(html)).toBe(text)
})
