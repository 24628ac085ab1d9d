/** A process keeps the time zone in which it began until it is made to look again. Answers whether it has changed. */
export function followTimeZone(): boolean {
  // Whoever has set this variable wants that zone, wherever the machine is.
  if (process.env['TZ'] !== undefined) return false
  const former = currentZone()
  process.env['TZ'] = 'UTC'
  delete process.env['TZ']
  return currentZone() !== former
}

function currentZone(): string {
  return new Intl.DateTimeFormat().resolvedOptions().timeZone
}
