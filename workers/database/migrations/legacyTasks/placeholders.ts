const quote = `['"]`
const notification = `notification=${quote}[A-Za-z]+${quote}`

/** Elements that older pages had in the place of a record, all of them or those of one id. */
function todoPattern(id = '[A-Za-z0-9-]+'): string {
  const uuid = `uuid=${quote}(?<id>${id})${quote}`
  return `<vue-todo (?:${notification} )?${uuid}(?: ${notification})?></vue-todo>`
}

function eventPattern(id = '[A-Za-z0-9-]+'): string {
  return `<inline-event id=${quote}(?<id>${id})${quote}></inline-event>`
}

/** The records that a page shows, each once: tasks first, then events. "new" was never stored. */
export function findPlaceholders(html: string | null | undefined): string[] {
  const ids = [todoPattern(), eventPattern()].flatMap(pattern =>
    [...(html ?? '').matchAll(new RegExp(pattern, 'g'))].map(match => match.groups!.id!),
  )
  return [...new Set(ids)].filter(id => id !== 'new')
}

/** A placeholder that fills a list item goes with it, since the task brings its own. */
export function replacePlaceholders(html: string, id: string, item: string): string {
  const patterns = [`<li>${todoPattern(id)}</li>`, todoPattern(id), eventPattern(id)]
  return patterns.reduce((text, pattern) => text.replace(new RegExp(pattern, 'g'), () => item), html)
}
