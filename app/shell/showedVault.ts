/** The boot page reads it too, and draws the frame of a vault then. */
const KEY = 'skeleton-loader'

/** Whether the screen that this window showed last, in this run or the one before, was that of a vault. */
export function showedVault(): boolean {
  return localStorage.getItem(KEY) === 'true'
}

export function rememberShownScreen(isVault: boolean): void {
  localStorage.setItem(KEY, String(isVault))
}
