import { remove } from 'lodash-es'

interface FormerText {
  id: string
  content: string
  text: string
}

const MOST_TEXTS = 20
const LONGEST_TEXT = 200_000

/** What files said lately, and the content of their pages then. */
const formerTexts: FormerText[] = []

export function rememberText(id: string, content: string, text: string | undefined): void {
  if (!text || !content || text.length > LONGEST_TEXT || recallText(id, content) === text) return
  formerTexts.push({ id, content, text })
  if (formerTexts.length > MOST_TEXTS) formerTexts.shift()
}

/** Whoever empties a page and undoes it gets the file back as it was written, and not only what it said. */
export function recallText(id: string, content: string): string | undefined {
  return formerTexts.findLast(former => former.id === id && former.content === content)?.text
}

/** Others have written the file since, in their own way. */
export function forgetTexts(id: string): void {
  remove(formerTexts, former => former.id === id)
}
