import type { PageHtml } from '../../records'

const pageLink = /(<inline-document-link id="([^"]*)"(?: \w+="[^"]*")*?) title="([^"]*)"/g

/**
 * Gives the links to each page the same title in all three texts. What a link remembers of that is no word of the text:
 * after a rename the sides would seem to have changed the link, and the joined text would have it twice.
 */
export function withSameTitles(base: PageHtml, ours: PageHtml, theirs: PageHtml): [PageHtml, PageHtml, PageHtml] {
  const former = titlesIn(base)
  const titles = new Map(former)
  for (const text of [theirs, ours])
    for (const [id, title] of titlesIn(text)) if (title !== former.get(id)) titles.set(id, title)
  const rename = (text: PageHtml) =>
    text.replace(pageLink, (_, before: string, id: string) => `${before} title="${titles.get(id)}"`)
  return titles.size > 0 ? [rename(base), rename(ours), rename(theirs)] : [base, ours, theirs]
}

function titlesIn(html: PageHtml): Map<string, string> {
  return new Map([...html.matchAll(pageLink)].map(([, , id, title]) => [id!, title!]))
}
