const place = /\uE000([^\uE000\uE001]*)\uE001([^\uE000]*)\uE000/g
const occurrence = /^(.+)_\d{8}(?:T\d{6}Z)?$/

/** Stands in plain words for the name of a record, where only those who read them later know what it is called then. */
export function namePlace(id: string, remembered: string): string {
  return `\uE000${id}\uE001${remembered}\uE000`
}

/** The ids of the records by which the places in a text are named. */
export function listNamePlaces(text: string): string[] {
  return text.includes('\uE000') ? [...text.matchAll(place)].flatMap(([, id = '']) => namingIds(id)) : []
}

export function fillNamePlaces(text: string, nameOf: (id: string) => string | undefined): string {
  return text.replace(place, (_, id: string, remembered: string) => {
    const names = namingIds(id).map(nameOf)
    return names.find(Boolean) ?? remembered
  })
}

/** Most occurrences of a repeating event are no records of their own, and are called as it is. */
function namingIds(id: string): string[] {
  const series = occurrence.exec(id)?.[1]
  return series ? [id, series] : [id]
}
