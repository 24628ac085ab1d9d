import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

const commands = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'chrome', 'microsoft-edge']

type Environment = Record<string, string | undefined>

/** The usual places; on Linux everything is on the path. */
const usualPlaces: Partial<Record<NodeJS.Platform, (environment: Environment) => string[]>> = {
  darwin: ({ HOME = '' }) =>
    ['Chromium', 'Google Chrome', 'Microsoft Edge', 'Brave Browser'].flatMap(name => [
      `/Applications/${name}.app/Contents/MacOS/${name}`,
      `${HOME}/Applications/${name}.app/Contents/MacOS/${name}`,
    ]),
  win32: environment =>
    ['PROGRAMFILES', 'PROGRAMFILES(X86)', 'LOCALAPPDATA'].flatMap(name => {
      const folder = environment[name]
      const programs = ['Google\\Chrome\\Application\\chrome.exe', 'Chromium\\Application\\chrome.exe']
      return folder ? [...programs, 'Microsoft\\Edge\\Application\\msedge.exe'].map(path => `${folder}\\${path}`) : []
    }),
  linux: () => ['/opt/google/chrome/chrome', '/snap/bin/chromium'],
}

/**
 * On Debian this command is a script that looks at the machine first, which takes too long for us. This is the program
 * that it starts.
 */
const programOfScript: Record<string, string | undefined> = {
  '/usr/bin/chromium': '/usr/lib/chromium/chromium',
}

/** The browser of the person's choice, else the first that this machine has; null when there is none. */
export function findBrowser(
  environment: Environment = process.env,
  system: NodeJS.Platform = process.platform,
  exists: (path: string) => boolean = canRun,
): string | null {
  const chosen = environment['VELNOR_BROWSER']
  if (chosen) {
    if (exists(chosen)) return chosen
    throw new Error(`VELNOR_BROWSER names a program that cannot be run: ${chosen}`)
  }

  const folders = (environment['PATH'] ?? '').split(delimiter).filter(Boolean)
  const onPath = system === 'win32' ? [] : commands.flatMap(command => folders.map(folder => join(folder, command)))
  const found = [...onPath, ...(usualPlaces[system]?.(environment) ?? [])].find(exists)
  const program = programOfScript[found ?? '']
  return program && exists(program) ? program : (found ?? null)
}

function canRun(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
