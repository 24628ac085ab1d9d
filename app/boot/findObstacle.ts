/** Why velnor cannot run at this address or in this browser, and what to do about it. Null where it can. */
export function findObstacle(): string | null {
  if (!window.isSecureContext) {
    return 'Browsers let velnor run only over a secure connection. Open this address with “https://” in front, or ask whoever runs the server to set that up.'
  }
  try {
    localStorage.getItem('theme')
    return null
  } catch {
    return 'This browser does not let velnor store anything. Allow cookies and site data for this address, then reload the page.'
  }
}
