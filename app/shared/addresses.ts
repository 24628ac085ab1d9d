/** Puts a scheme in front of an address that has none. */
export function withScheme(address: string, options: { scheme?: string } = {}): string {
  return /^(?:(?:https?|ftps?):)?\/\//.test(address) ? address : `${options.scheme || 'https'}://${address}`
}
