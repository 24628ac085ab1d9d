import { parseHTML } from 'linkedom'
import { closeHistory, history, redo, undo } from '@tiptap/pm/history'
import { type Command, EditorState, Selection, type Transaction } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import { pageSchema, readPageHtml, writePageHtml } from '@/shared/pageHtml'
import { changeDocumentTo } from '../content/changeDocumentTo'
import { followHistory } from './followHistory'
import { comesFromElsewhere, keepOthersLines } from './OthersLines'

/** A page in which a person writes while others change it. */
class Page {
  private state: EditorState

  constructor(html: string) {
    this.state = EditorState.create({ doc: this.read(html), plugins: [history()] })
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
    followHistory(transaction, this.state)
    this.apply(transaction)
  }

  do(command: Command): boolean {
    return command(this.state, transaction => this.apply(transaction))
  }

  private apply(transaction: Transaction): void {
    this.state = this.state.apply(transaction)
    const restored = keepOthersLines([transaction], this.state)
    if (restored) this.state = this.state.apply(restored)
  }
}

test('undo leaves alone what others wrote between the lines, and goes on in the right places', () => {
  const page = new Page('<p>one</p><p>two</p>')
  page.write(' mine')
  page.replaceAll('<p>a</p><p>b</p><p>two mine</p>')
  page.others('<p>a</p><p>theirs</p><p>b</p><p>two mine</p>')
  page.do(undo)
  expect(page.html).toBe('<p>theirs</p><p>one</p><p>two mine</p>')
  page.do(undo)
  expect(page.html).toBe('<p>theirs</p><p>one</p><p>two</p>')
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

test('what another program takes back, such as `git stash`, is not undone once more, and comes back as it was', () => {
  const page = new Page('<p>one</p><h2 data-id="a">two</h2><p>three</p>')
  const step = (command: Command) => {
    page.do(command)
    return page.html
  }
  page.replaceAll('<p>one</p><p>three</p>')
  page.write(' more')
  // A heading that is read anew has another id.
  const former = '<p>one</p><h2 data-id="b">two</h2><p>three</p><p></p>'
  page.others(former)
  expect(step(undo)).toBe(former)
  expect(step(redo)).toBe('<p>one</p><p>three</p><p></p>')
  expect(step(undo)).toBe(former)

  page.others('<p>one</p><p>three more</p>')
  expect(step(redo)).toBe('<p>one</p><p>three more</p>')
  expect(step(undo)).toBe('<p>one</p><p>three</p>')
})

test('a line that somebody shortens elsewhere is not doubled by redo', () => {
  const page = new Page('<p>one two three</p>')
  page.write(' four')
  page.others('<p>one two</p>')
  page.do(redo)
  expect(page.html).toBe('<p>one two</p>')
})

test('no line of others is lost, whatever is undone and redone', () => {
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
        const places = [...page.html.matchAll(/(?<=<\/p>)(?=<p>|$)/g)].map(({ index }) => index)
        const place = places[random(places.length)]!
        const word = `t${step}t`
        theirs.push(word)
        page.others(`${page.html.slice(0, place)}<p>${word}</p>${page.html.slice(place)}`)
      }
      const there = theirs.filter(word => page.html.includes(word))
      if (kind === 3) page.do(undo)
      if (kind === 4) page.do(redo)
      log.push(`${kind} ${page.html}`)
      if (kind === 3) for (const word of there) expect(page.html, log.join('\n')).toContain(word)
    }
  }
})
