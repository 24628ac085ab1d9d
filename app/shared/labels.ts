/**
 * The characters of a label, by UTF-16 code unit: letters and digits, Latin-1, Greek, Cyrillic, the scripts of East
 * Asia (with both halves of their rarer characters) and the separators.
 */
const labelCharacters = [
  'a-zA-Z0-9',
  '\\u00B5-\\u00FF',
  '\\u03AC-\\u03C9\\u0391-\\u03CE',
  '\\u0400-\\u04FF',
  '\\u2000-\\u2EBE\\u2E80-\\u2FD5\\u3000-\\u303F\\u3040-\\u309F\\u30A0-\\u30FF\\u3100-\\u312F\\u3190-\\u319F',
  '\\u31A0-\\u31BF\\u31C0-\\u31EF\\u3200-\\u32FF\\u3300-\\u33FF\\u3400-\\u4DBF\\u4E00-\\u9FFF\\uAC00-\\uD7AF',
  '\\uF900-\\uFAFF\\uFF65-\\uFFDC',
  '\\uD840-\\uD868\\uDB40-\\uDB7F\\uDC00-\\uDFFF',
  '\\-_:/.',
].join('')

/**
 * All global. Use them with `matchAll` and `replace`; `exec` and `test` would go on from where the last search of
 * anybody else ended.
 */
export const labelPatterns = {
  /** In a page's HTML; group 1 is "#" and the label. */
  label: new RegExp(`(?:>|\\s|^)(#[${labelCharacters}]+)`, 'g'),
  /** In plain text; group 1 is "#" and the label. */
  labelInText: new RegExp(`(?:\\s|^)(#[${labelCharacters}]+)`, 'g'),
  disallowedCharacter: new RegExp(`[^${labelCharacters}]`, 'g'),
  /** Group 1 is the image's id. */
  image: /image-component id=['"]([A-Za-z0-9\-./:_]+)['"]/g,
}

/** What follows the "#" when somebody names a label: "My  Label (2)!" becomes "My-Label-2". */
export function labelSlug(name: string): string {
  return (
    name
      .trim()
      .replace(/\s+/g, '-')
      .replace(labelPatterns.disallowedCharacter, '')
      // Of an emoji, only the first half is no label character.
      .replace(/\p{Surrogate}/gu, '')
      .replace(/^-+|-+$/g, '')
  )
}

/** A label as it stands in a text, whether or not the given name has its "#". */
export function labelWithHash(name: string): string {
  return `#${name.replace('#', '')}`
}
