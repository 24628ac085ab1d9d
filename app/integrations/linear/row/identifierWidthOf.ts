/** Pixels: one width for the identifiers of a list. */
export function identifierWidthOf(issues: { identifier: string }[]): number {
  return 2 + 8 * issues.reduce((most, { identifier }) => Math.max(most, identifier.length), 0)
}
