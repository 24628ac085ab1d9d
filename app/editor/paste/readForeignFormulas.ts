const accents: Record<string, string> = {
  '¯': 'overline',
  '‾': 'overline',
  '^': 'hat',
  '~': 'tilde',
  '→': 'vec',
  '⃗': 'vec',
}

const functions = new Set('sin cos tan cot sinh cosh tanh log ln exp lim max min sup inf det dim gcd arg'.split(' '))

/** A command keeps its limits above and below only without braces. */
const group = (text: string) => (/^(?:.|\\[a-z]+)$/su.test(text) ? text : `{${text}}`)

/** What each element of MathML is in TeX, by the TeX of its children. Others are only the row of these. */
const forms: Record<string, (...parts: string[]) => string> = {
  mfrac: (above = '', below = '') => `\\frac{${above}}{${below}}`,
  msqrt: (...parts) => `\\sqrt{${parts.join(' ')}}`,
  mroot: (base = '', index = '') => `\\sqrt[${index}]{${base}}`,
  msub: (base = '', below = '') => `${group(base)}_{${below}}`,
  msup: (base = '', above = '') => `${group(base)}^{${above}}`,
  msubsup: (base = '', below = '', above = '') => `${group(base)}_{${below}}^{${above}}`,
  munder: (base = '', below = '') => `${group(base)}_{${below}}`,
  mover: (base = '', above = '') => (accents[above] ? `\\${accents[above]}{${base}}` : `${group(base)}^{${above}}`),
  munderover: (base = '', below = '', above = '') => `${group(base)}_{${below}}^{${above}}`,
  mtr: (...cells) => cells.join(' & '),
  mtable: (...rows) => `\\begin{matrix}${rows.join(' \\\\ ')}\\end{matrix}`,
}

/** Web pages draw a formula beside its MathML. Browsers copy both, and mostly leave out the source in TeX. */
export function readForeignFormulas(body: HTMLElement): void {
  for (const drawn of body.querySelectorAll('.katex-mathml + .katex-html')) drawn.remove()
  for (const picture of body.querySelectorAll('img[alt^="{\\\\displaystyle"]')) {
    const beside = picture.previousElementSibling
    if (beside?.nextSibling === picture && beside.querySelector('math')) beside.remove()
    picture.replaceWith(formulaOf(picture.getAttribute('alt')!.replace(/^\{\\displaystyle([^]*)\}\s*$/, '$1')))
  }
  for (const math of body.querySelectorAll('math')) {
    const source = math.querySelector('annotation[encoding="application/x-tex"]')?.textContent
    math.replaceWith(formulaOf(source ?? writeTex(math)))
  }
}

function formulaOf(source: string): Element {
  const formula = document.createElement('inline-katex-component')
  formula.setAttribute('expression', source.trim())
  return formula
}

function writeTex(element: Element): string {
  const name = element.localName
  if (element.childElementCount === 0)
    return writeSign(name, element.textContent.replace(/[\u2061-\u2064]/g, '').replaceAll('\u00a0', ' '))
  const parts = [...element.children].map(writeTex)
  return Object.hasOwn(forms, name) ? forms[name]!(...parts) : parts.filter(Boolean).join(' ')
}

function writeSign(name: string, text: string): string {
  const sign = text.trim()
  if (name === 'mi' && functions.has(sign)) return `\\${sign}`
  const escaped = (name === 'mtext' ? text : sign)
    .replaceAll('\\', String.raw`\backslash `)
    .replace(/[{}%#&$_]/g, String.raw`\$&`)
    .replaceAll('′', String.raw`\prime `)
  if (name === 'mtext') return sign && `\\text{${escaped}}`
  return name === 'mi' && /^[a-z]{2,}$/i.test(sign) ? `\\operatorname{${sign}}` : escaped
}
