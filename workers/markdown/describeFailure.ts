const longestInput = 2000

/** An error with the text that caused it, of which only the form can be seen. */
export function describeFailure(cause: unknown, part: string, input: string): Error {
  const message = cause instanceof Error ? cause.message : String(cause)
  const form = anonymizeInput(input.slice(0, longestInput))
  return new Error(`${message} Extension: ${part}. Input: ${form}`, { cause })
}

/** Reports must not hold what people wrote: signs and blanks stay, every letter and digit becomes another one. */
function anonymizeInput(input: string): string {
  return input
    .replace(/[\p{L}\p{M}_]/gu, () => String.fromCharCode(97 + Math.floor(Math.random() * 26)))
    .replace(/\p{N}/gu, () => String(Math.floor(Math.random() * 10)))
}
