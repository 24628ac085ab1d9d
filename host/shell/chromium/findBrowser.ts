import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

const commands = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'chrome', 'microsoft-edge']

/** Ubuntu's Chromium. It may write in the home alone, and there in no hidden folder, where a profile lies as a rule. */
export const snap = '/snap/bin/chromium'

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
  linux: () => ['/opt/google/chrome/chrome', snap],
}

/**
 * Some commands are scripts: Debian's looks at the machine first, which takes too long for us, and Ubuntu's hides that
 * it is a snap. These are the programs that they start.
 */
const programOfScript: Record<string, string | undefined> = {
  '/usr/bin/chromium': '/usr/lib/chromium/chromium',
  '/usr/bin/chromium-browser': snap,
  '/bin/chromium-browser': snap,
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
  const programs = [...onPath, ...(usualPlaces[system]?.(environment) ?? [])].filter(exists).map(path => {
    const program = programOfScript[path]
    return program && exists(program) ? program : path
  })
  return programs.find(program => program !== snap) ?? programs[0] ?? null
}

function canRun(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
