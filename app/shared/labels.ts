/** The characters of a label: letters and digits of every script with their marks, some signs, and the separators. */
const labelCharacters = [
  '\\p{L}\\p{M}\\p{N}',
  '\\u00B5-\\u00FF',
  '\\u2000-\\u2FD5\\u3000-\\u303F\\u3040-\\u309F\\u30A0-\\u30FF\\u3100-\\u312F\\u3190-\\u319F',
  '\\u31A0-\\u31BF\\u31C0-\\u31EF\\u3200-\\u33FF\\uFF65-\\uFFDC',
  '\\-_:/.',
].join('')
/** It belongs to a label only where that goes on: "see #plan." names "#plan". */
const punctuation = '[^\\P{P}\\-_]'
/** A mark alone is no label: "#️⃣" is one sign. */
const label = `#(?!\\p{M})[${labelCharacters}]+(?<!${punctuation})`

/**
 * All global. Use them with `matchAll` and `replace`; `exec` and `test` would go on from where the last search of
 * anybody else ended.
 */
export const labelPatterns = {
  /** In a page's HTML; group 1 is "#" and the label. */
  label: new RegExp(`(?:>|\\s|^)(${label})`, 'gu'),
  /** In plain text; group 1 is "#" and the label. */
  labelInText: new RegExp(`(?:\\s|^)(${label})`, 'gu'),
  disallowedCharacter: new RegExp(`[^${labelCharacters}]`, 'gu'),
  /** Group 1 is the image's id. */
  image: /image-component id=['"]([A-Za-z0-9\-./:_]+)['"]/g,
}

/** What follows the "#" when somebody names a label: "My  Label (2)!" becomes "My-Label-2". */
export function labelSlug(name: string): string {
  return name
    .trim()
    .replace(/\s+/g, '-')
    .replace(labelPatterns.disallowedCharacter, '')
    .replace(/^-+|(?<!\p{P})\p{P}+$/gu, '')
}

/** A label as it stands in a text, whether or not the given name has its "#". */
export function labelWithHash(name: string): string {
  return `#${name.replace('#', '')}`
}
