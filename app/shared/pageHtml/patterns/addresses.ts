const allowedSchemes = new Set(['http', 'https', 'mailto', 'tel', 'velnor'])

/**
 * Whether a link may carry this address: one of the allowed schemes, or none (a path, an anchor).
 * White space and control characters are left out first, as a browser does when it opens the address.
 */
export function isSafeAddress(address: string): boolean {
  const scheme = /^([^/?#]*?):/.exec(address.replace(/[\u0000-\u0020\u007f-\u00a0\u2028\u2029]/g, ''))?.[1]
  return scheme === undefined || allowedSchemes.has(scheme.toLowerCase())
}

/** Images may also be files, or have their bytes in the address: "data:image/png;base64,…". */
export function isSafeImageAddress(address: string): boolean {
  return isSafeAddress(address) || /^(?:data:image\/|file:|blob:)/i.test(address)
}
