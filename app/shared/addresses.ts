/** Puts a scheme in front of an address that has none. */
export function withScheme(address: string, options: { scheme?: string } = {}): string {
  return /^(?:(?:https?|ftps?):)?\/\//.test(address) ? address : `${options.scheme || 'https'}://${address}`
}

/** Whether an address from outside may be opened in the browser. */
export function isHttpAddress(address: string | null | undefined): address is string {
  return Boolean(address) && /^https?:\/\//i.test(address!) && URL.canParse(address!)
}
