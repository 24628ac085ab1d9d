/** A browser opens and closes its own windows and tabs with these, and no page hears of it. */
const kept = /^meta\+(?:shift\+)?[ntw]$/

/** Of somebody's real browser. The one that draws the desktop's window leaves them to us. */
export function isKeptByBrowser(keybind: string | string[], platform: string): boolean {
  return platform === 'web' && keybind.length > 0 && [keybind].flat().every(keys => kept.test(keys))
}
