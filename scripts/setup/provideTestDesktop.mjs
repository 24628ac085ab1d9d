import { existsSync } from 'node:fs'
import { installFromDebian } from './installFromDebian.mjs'

const packagesByProgram = {
  Xvfb: 'xvfb',
  openbox: 'openbox',
  dunst: 'dunst',
  xdotool: 'xdotool',
  'dbus-daemon': 'dbus',
  'gnome-keyring-daemon': 'gnome-keyring',
}

export function hasTestDesktop() {
  return Object.keys(packagesByProgram).every(program => existsSync(`/usr/bin/${program}`))
}

/** A display with a window manager, notifications and a key ring, for tests of what happens outside the main window. */
export async function provideTestDesktop() {
  const packages = Object.values(packagesByProgram)
  if (!hasTestDesktop()) await installFromDebian('a desktop for the tests', packages)
  if (!hasTestDesktop())
    console.log(`velnor: the tests on a real display are skipped; they need ${packages.join(', ')}.`)
}
