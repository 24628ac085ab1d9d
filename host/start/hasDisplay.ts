/** Whether this machine has a screen. Without one, the browser draws the windows out of sight. */
export function hasDisplay(): boolean {
  if (process.platform !== 'linux' || process.env['DISPLAY'] || process.env['WAYLAND_DISPLAY']) return true
  console.log('velnor: there is no display here, so the window stays out of sight. Ctrl+C ends it.')
  return false
}
