const place = /\uE000([^\uE000]*)\uE000/g

/** Stands in plain words for the name of an event, where only those who read them later know the event. */
export function eventPlace(id: string): string {
  return `\uE000${id}\uE000`
}

export function nameEvents(text: string, nameOf: (id: string) => string | undefined): string {
  return text.replace(place, (_, id: string) => nameOf(id) || 'event')
}
