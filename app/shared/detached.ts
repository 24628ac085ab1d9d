/** A piece cut from a text keeps all of that text in memory. Cut from a joined one, it is copied. */
export function detached(piece: string): string {
  return ` ${piece}`.slice(1)
}
