/** The browser opens and closes its own windows and tabs with these, and tells no page of it. */
const kept = /^meta\+(?:shift\+)?[ntw]$/

/** Only in a browser of the person's own. The one that draws the desktop's window leaves these keys to us. */
export function isKeptByBrowser(keybind: string | string[], platform: string): boolean {
  return platform === 'web' && keybind.length > 0 && [keybind].flat().every(keys => kept.test(keys))
}
