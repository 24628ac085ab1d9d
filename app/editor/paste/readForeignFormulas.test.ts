import { parseHTML } from 'linkedom'
import katex from 'katex'
import { expect, test } from 'vitest'
import { readForeignFormulas } from './readForeignFormulas'

/** As browsers copy it. */
const draw = (source: string) =>
  katex
    .renderToString(source, { output: 'mathml' })
    .replace(/<annotation.*<\/annotation>/, '')
    .replace(/^<span class="katex">|<\/span>$/g, '')

/** Its signs, and how they stand to each other. */
const formOf = (drawn: string) =>
  drawn.replace(/<\/?(?:mrow|mi|mo|mn|mtext|mspace|mstyle)\b[^>]*>| [a-z]+="[^"]*"|\s/g, '')

test.each([
  String.raw`\frac{a}{b}+\sqrt{x}`,
  String.raw`\sum_{i=1}^{n} x_i^2 \leq \sqrt[3]{y}`,
  String.raw`\int_0^\infty e^{-x}\,dx = 1`,
  String.raw`\sin(\alpha) \cdot \vec{v} + \overline{z}`,
  String.raw`\{x \in A\} \text{ if } 5\%`,
  String.raw`\begin{matrix}1 & 2\\ 3 & 4\end{matrix}`,
  String.raw`\lim_{x \to 0} f'(x)`,
])('%s is the same formula after it was copied from a web page', source => {
  const { document } = parseHTML(`<html><body>${draw(source)}</body></html>`)
  Object.assign(globalThis, { document })
  readForeignFormulas(document.body)
  const found = document.querySelector('inline-katex-component')!.getAttribute('expression')!
  expect(formOf(draw(found))).toBe(formOf(draw(source)))
})
