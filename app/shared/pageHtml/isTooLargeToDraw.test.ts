import { expect, test } from 'vitest'
import { isTooLargeToDraw } from './isTooLargeToDraw'

test.each([
  ['50,000 labels in a paragraph', `<p>${'#a '.repeat(50_000)}</p>`, true],
  ['50,000 accents on one letter', `<p>a</p><p>a${'\u0301'.repeat(50_000)}</p>`, true],
  ['8,000 pictures in a paragraph', `<p>![${'&lt;img src=x&gt;'.repeat(8000)}</p>`, true],
  ['a novel in one paragraph', `<p>${'It was the best of times. '.repeat(40_000)}</p>`, false],
  ['a long text of accented letters', `<p>${'a\u0301 '.repeat(50_000)}</p>`, false],
  ['thousands of lines with labels', '<p>See #a and #b</p>'.repeat(20_000), false],
  ['a picture that a line defines', `<p>[image1]: &lt;data:image/png;base64,${'A'.repeat(5_000_000)}&gt;</p>`, false],
  ['code with many comments', `<p>a</p><pre><code>${'a() # b\n'.repeat(20_000)}</code></pre>`, false],
])('%s', (_name, content, isTooLarge) => {
  expect(isTooLargeToDraw(content)).toBe(isTooLarge)
})
