/** As GitHub makes it, since tables of contents are written for that: "Next steps!" is "next-steps". */
export function toAnchor(heading: string): string {
  return heading
    .trim()
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{Nd}\p{Pc}\- ]/gu, '')
    .replaceAll(' ', '-')
}

/** Tells the headings of a page apart, in the order in which they are given: "notes", "notes-1". */
export function countAnchors(): (heading: string) => string {
  const counts = new Map<string, number>()
  return heading => {
    const anchor = toAnchor(heading)
    const before = counts.get(anchor) ?? 0
    counts.set(anchor, before + 1)
    return before > 0 ? `${anchor}-${before}` : anchor
  }
}
