// @vitest-environment jsdom
import { Editor } from '@tiptap/core'
import { NodeSelection, TextSelection } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import { pageExtensions } from '@/shared/pageHtml'
import { UniqueId } from '../ids/UniqueId'
import { CopiedText } from './CopiedText'
import { PastedBack } from './PastedBack'

/** Cuts the first block out of a page, and answers how to paste a text there. */
function cutFrom(content: string, otherPages: readonly string[] = []) {
  const ids = UniqueId.configure({ types: ['taskItemContent'], isOnOtherPage: id => otherPages.includes(id) })
  const editor = new Editor({ extensions: [...pageExtensions, ids, CopiedText, PastedBack], content })
  const { state, view } = editor
  const first = state.doc.firstChild!
  const selection = first.isAtom
    ? NodeSelection.create(state.doc, 0)
    : TextSelection.between(state.doc.resolve(0), state.doc.resolve(first.nodeSize + 1))
  view.dispatch(state.tr.setSelection(selection))
  view.dispatch(view.state.tr.deleteSelection().setMeta('uiEvent', 'cut'))
  const paste = (text: string) => {
    const data = { 'text/html': '<p data-pm-slice="0 0 []"></p>', 'text/plain': text }
    const clipboardData = { getData: (type: keyof typeof data) => data[type] }
    const event = Object.assign(new Event('paste'), { clipboardData }) as unknown as ClipboardEvent
    return view.someProp('handlePaste', handle => handle(view, event, selection.content())) ?? false
  }
  return { editor, paste }
}

test.each([
  { name: 'keeps its id', otherPages: [], isSame: true },
  { name: 'is a copy when it was pasted into another page before', otherPages: ['a'], isSame: false },
])('a task that is pasted back $name', ({ otherPages, isSame }) => {
  const { editor, paste } = cutFrom(
    '<ul><li><div data-type="taskItemContent" id="a">call</div></li></ul><p>b</p>',
    otherPages,
  )
  expect(paste('call\n')).toBe(true)
  expect(editor.getText()).toContain('call')
  expect(editor.getHTML().includes('id="a"')).toBe(isSame)
})

test('a picture that was copied elsewhere is not taken for the one that was cut', () => {
  expect(cutFrom('<hr><p>b</p>').paste('')).toBe(false)
})
