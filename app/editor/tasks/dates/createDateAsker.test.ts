// @vitest-environment jsdom
import { Editor, Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import { pageExtensions } from '@/shared/pageHtml'
import { parseQuickAddText, type QuickAddResult } from '@/shared/quickAdd'
import { createDateAsker } from './createDateAsker'
import { dateCommands } from './dateCommands'
import { dateMarksKey, followDateMarks, offerOf } from './dateMarks'

const DateMarks = Extension.create({
  addCommands: () => dateCommands,
  addProseMirrorPlugins: () => [new Plugin({ key: dateMarksKey, state: { init: () => [], apply: followDateMarks } })],
})

/** An editor with one task, whose text begins at position 3. The parser answers when the test says so. */
function createTask(text: string) {
  const content = `<ul><li><div data-type="taskItemContent" id="a">${text}</div></li></ul>`
  const editor = new Editor({ extensions: [...pageExtensions, DateMarks], content })
  editor.commands.setTextSelection(3 + text.length)
  const answers: ((reply: QuickAddResult) => void)[] = []
  const ask = createDateAsker(editor, () => new Promise(resolve => answers.push(resolve)))
  const answer = (question: number, phrase: string) =>
    answers[question]!({ title: '', labels: [], parsed_text: phrase, start: { date: new Date() } })
  return { editor, ask, answer, answers }
}

test.each([
  { name: 'follows its words', edit: ['oh ', 3, 3], left: 'oh call' },
  { name: 'leaves other words alone', edit: ['Annabel', 8, 14], left: 'call Annabel' },
] as const)('a late reply $name', async ({ edit: [text, from, to], left }) => {
  const { editor, ask, answer } = createTask('call friday')
  const asked = ask('typed')
  editor.view.dispatch(editor.state.tr.insertText(text, from, to))
  answer(0, 'friday')
  await asked
  editor.commands.acceptSuggestion(offerOf(editor.state)?.suggestion.id ?? '')
  expect(editor.state.doc.textContent).toBe(left)
})

test('a reply that was overtaken does not take the place of the newer one', async () => {
  const { editor, ask, answer } = createTask('call friday at 5')
  const [first, second] = [ask('typed'), ask('typed')]
  answer(1, 'friday at 5')
  await second
  answer(0, 'friday')
  await first
  expect(offerOf(editor.state)?.phrase).toBe('friday at 5')
})

test.each([
  ['friday call Ann friday at 5pm', 'call Ann'],
  ["study friday for friday's exam", "study for friday's exam"],
  ['meet Ann at 5, flat 52', 'meet Ann, flat 52'],
  ['mon 9-17', 'mon 9-17'],
  ['friday', ''],
])('of "%s" remains "%s"', async (line, left) => {
  const { editor, ask, answers } = createTask(line)
  const asked = ask('deleted')
  answers[0]!(parseQuickAddText(line))
  await asked
  editor.commands.acceptSuggestion(offerOf(editor.state)?.suggestion.id ?? '')
  expect(editor.state.doc.textContent).toBe(left)
})
