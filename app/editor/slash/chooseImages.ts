import { useDocumentStore, useVaultStore } from '@/store'
import { followChanges } from '../followChanges'
import type { TypedCommand } from './slashCommands'

/** Lets the person choose images and puts them in place of the typed command. If they cancel, it goes all the same. */
export async function chooseImages({ editor, range }: TypedCommand): Promise<void> {
  const typed = editor.state.doc.textBetween(range.from, range.to)
  const [files, mapping] = await followChanges(editor, chooseFiles('image/*'))
  if (editor.isDestroyed) return

  const [from, to] = [mapping.map(range.from), mapping.map(range.to, -1)]
  if (from < to && editor.state.doc.textBetween(from, to) === typed) editor.commands.deleteRange({ from, to })
  if (!files.length) return
  editor.commands.uploadImage(files)
  // A phone can end the window before there is a pause, and nobody would know which photos were chosen. A page that is a
  // file waits for that, since by then it can name the images.
  if (!useVaultStore().active?.filepath) void useDocumentStore().flush()
}

function chooseFiles(accept: string): Promise<File[]> {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, multiple: true })
  return new Promise(resolve => {
    input.onchange = input.oncancel = () => resolve([...(input.files ?? [])])
    input.click()
  })
}
