import { remove } from 'lodash-es'

interface FormerText {
  id: string
  content: string
  text: string
}

const MOST_TEXTS = 20
const LONGEST_TEXT = 200_000

/** Texts that files had lately, with the content of their pages at that time. */
const formerTexts: FormerText[] = []

export function rememberText(id: string, content: string, text: string | undefined): void {
  if (!text || !content || text.length > LONGEST_TEXT) return
  remove(formerTexts, former => former.id === id && former.content === content)
  formerTexts.push({ id, content, text })
  if (formerTexts.length > MOST_TEXTS) formerTexts.shift()
}

/** A person who empties a page and undoes it gets the file back letter by letter, with its own spellings. */
export function recallText(id: string, content: string): string | undefined {
  return formerTexts.findLast(former => former.id === id && former.content === content)?.text
}

/** Whether a page had this text lately, and after another one. */
export function hadText(id: string, text: string, since?: string): boolean {
  const texts = formerTexts.flatMap(former => (former.id === id ? former.text : []))
  return texts.lastIndexOf(text) > (since === undefined ? -1 : texts.lastIndexOf(since))
}

/** Called when another program has written the file. */
export function forgetTexts(id: string): void {
  remove(formerTexts, former => former.id === id)
}
