import { existsSync } from 'node:fs'
import { installFromDebian } from './installFromDebian.mjs'

const places = [
  '/usr/bin/firefox-esr',
  '/usr/bin/firefox',
  '/Applications/Firefox.app/Contents/MacOS/firefox',
  'C:\\Program Files\\Mozilla Firefox\\firefox.exe',
]

/** Null where there is none. */
export function findFirefox() {
  return places.find(place => existsSync(place)) ?? null
}

/** The other browser in which the web application is tried. */
export async function provideFirefox() {
  if (!findFirefox()) await installFromDebian('Firefox for the tests', ['firefox-esr'])
  if (!findFirefox()) console.log('velnor: the tests in Firefox are skipped; they need firefox-esr.')
}
