import { parseHTML } from 'linkedom'
import { closeHistory, history, redo, undo } from '@tiptap/pm/history'
import { type Command, EditorState, Selection } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import { pageSchema, readPageHtml, writePageHtml } from '@/shared/pageHtml'
import { changeDocumentTo } from '../content/changeDocumentTo'
import { comesFromElsewhere, createOthersWords } from './OthersWords'

/** A page in which a person writes while others change it. */
class Page {
  private state: EditorState

  constructor(html: string) {
    this.state = EditorState.create({ doc: this.read(html), plugins: [history(), createOthersWords()] })
  }

  get html(): string {
    return writePageHtml(this.state.doc)
  }

  private read(html: string) {
    const parse = (text: string) => parseHTML(`<html><body>${text}</body></html>`).document.body
    return readPageHtml(html, this.state?.schema ?? pageSchema(), parse)
  }

  /** Writes at the end of the page. */
  write(text: string): void {
    const transaction = this.state.tr.setSelection(Selection.atEnd(this.state.doc))
    this.state = this.state.apply(closeHistory(transaction.insertText(text)))
  }

  replaceAll(html: string): void {
    const { tr, doc } = this.state
    this.state = this.state.apply(closeHistory(tr.replaceWith(0, doc.content.size, this.read(html).content)))
  }

  others(html: string): void {
    const transaction = comesFromElsewhere(this.state.tr)
    changeDocumentTo(transaction, this.read(html))
    this.state = this.state.apply(transaction)
  }

  do(command: Command): boolean {
    return command(this.state, transaction => (this.state = this.state.apply(transaction)))
  }
}

test.each([
  { name: 'beside the text', others: '<p>new</p><p>one mine</p>', after: '<p>new</p><p>one</p>' },
  { name: 'within the text', others: '<p>one mi theirs ne</p>', after: '<p>one theirs</p>' },
  { name: 'a letter of a word', others: '<p>one mint</p>', after: '<p>one mint</p>' },
])('undo leaves alone what others wrote $name', ({ others, after }) => {
  const page = new Page('<p>one</p>')
  page.write(' mine')
  page.others(others)
  page.do(undo)
  expect(page.html).toBe(after)
  page.do(redo)
  expect(page.html).toBe(others)
})

test('what others wrote is replaced, moved and redone like any other text', () => {
  const page = new Page('<p>one</p>')
  const step = (command: Command) => {
    page.do(command)
    return page.html
  }
  page.others('<p>one</p><p>theirs</p>')
  page.replaceAll('<p>x</p>')
  page.replaceAll('<p>x</p><p>theirs</p>')
  expect(step(undo)).toBe('<p>x</p>')
  expect(step(undo)).toBe('<p>one</p><p>theirs</p>')
  expect(step(redo)).toBe('<p>x</p>')
  expect(step(redo)).toBe('<p>x</p><p>theirs</p>')
})

test('no word of others is lost, whatever is undone and redone', () => {
  let seed = 7
  const random = (limit: number) => ((seed = (seed * 1103515245 + 12345) & 0x7fffffff) >> 8) % limit
  for (let round = 0; round < 100; round++) {
    const page = new Page('<p>a</p><p>b</p>')
    const theirs: string[] = []
    const log: string[] = []
    for (let step = 0; step < 12; step++) {
      const kind = random(5)
      if (kind === 0) page.replaceAll(page.html + `<p>m${step} m${step}</p><ul><li><p>n${step}</p></li></ul>`)
      if (kind === 1) page.write(` w${step} w${step}`)
      if (kind === 2) {
        const places = [...page.html.matchAll(/(?<=\w)(?= |<\/p>)|(?<=<\/p>)(?=<p>|$)/g)].map(({ index }) => index)
        const place = places[random(places.length)]!
        const isBetween = page.html[place - 1] === '>'
        const word = `t${step}t`
        theirs.push(word)
        page.others(page.html.slice(0, place) + (isBetween ? `<p>${word}</p>` : ` ${word} `) + page.html.slice(place))
      }
      if (kind === 3) page.do(undo)
      if (kind === 4) page.do(redo)
      log.push(`${kind} ${page.html}`)
      for (const word of theirs) expect(page.html, log.join('\n')).toContain(word)
    }
  }
})
