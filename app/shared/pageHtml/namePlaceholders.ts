const placeholder = /\uE000([^\uE000\uE001]*)\uE001([^\uE000]*)\uE000/g
const occurrence = /^(.+)_\d{8}(?:T\d{6}Z)?$/

/**
 * Stands in a plain text for the name of a page or an event, which may change before the text is read. Search results
 * and reminders fill in the present name (`fillNamePlaceholders`), or the remembered one if the record is not known.
 */
export function namePlaceholder(id: string, remembered: string): string {
  return `\uE000${id}\uE001${remembered}\uE000`
}

/** The ids of the records whose names a text needs. */
export function listNamedIds(text: string): string[] {
  return text.includes('\uE000') ? [...text.matchAll(placeholder)].flatMap(([, id = '']) => namingIds(id)) : []
}

export function fillNamePlaceholders(text: string, nameOf: (id: string) => string | undefined): string {
  return text.replace(placeholder, (_, id: string, remembered: string) => {
    const names = namingIds(id).map(nameOf)
    return names.find(Boolean) ?? remembered
  })
}

/**
 * "standup_20260302" is an occurrence of the event "standup". Mostly it has no record of its own, but that event's
 * name.
 */
export function namingIds(id: string): string[] {
  const series = occurrence.exec(id)?.[1]
  return series ? [id, series] : [id]
}
