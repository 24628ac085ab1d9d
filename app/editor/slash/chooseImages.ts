import { followChanges } from '../followChanges'
import type { TypedCommand } from './slashCommands'

/** Lets the person choose images and puts them in place of the typed command. If they cancel, it goes all the same. */
export async function chooseImages({ editor, range }: TypedCommand): Promise<void> {
  const typed = editor.state.doc.textBetween(range.from, range.to)
  const [files, mapping] = await followChanges(editor, chooseFiles('image/*'))
  if (editor.isDestroyed) return

  const [from, to] = [mapping.map(range.from), mapping.map(range.to, -1)]
  if (from < to && editor.state.doc.textBetween(from, to) === typed) editor.commands.deleteRange({ from, to })
  if (files.length) editor.commands.uploadImage(files)
}

function chooseFiles(accept: string): Promise<File[]> {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, multiple: true })
  return new Promise(resolve => {
    input.onchange = input.oncancel = () => resolve([...(input.files ?? [])])
    input.click()
  })
}
