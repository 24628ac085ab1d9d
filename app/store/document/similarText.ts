/** What a text has between the start and the end that it shares with a similar one. */
export interface TextDifference {
  sharedStart: number
  sharedEnd: number
  text: string
}

export function differenceFrom(similar: string, text: string): TextDifference {
  const shorter = Math.min(similar.length, text.length)
  const sharedStart = countShared(shorter, (from, to) => similar.slice(from, to) === text.slice(from, to))
  const sharedEnd = countShared(
    shorter - sharedStart,
    (from, to) =>
      similar.slice(similar.length - to, similar.length - from) === text.slice(text.length - to, text.length - from),
  )
  return { sharedStart, sharedEnd, text: text.slice(sharedStart, text.length - sharedEnd) }
}

export function applyDifference(similar: string, { sharedStart, sharedEnd, text }: TextDifference): string {
  return similar.slice(0, sharedStart) + text + similar.slice(similar.length - sharedEnd)
}

/** Compares long pieces first, which is many times faster than letter by letter. */
function countShared(most: number, isShared: (from: number, to: number) => boolean): number {
  let count = 0
  for (let step = 2 ** 16; step >= 1; step /= 4) {
    while (count + step <= most && isShared(count, count + step)) count += step
  }
  return count
}
