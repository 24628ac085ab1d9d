import { spawn, type ChildProcess } from 'node:child_process'
import { closeSync, openSync } from 'node:fs'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { BrowserPipe } from './BrowserPipe'
import type { WindowOptions } from '../DesktopShell'
import { setBrowserPreferences } from './setBrowserPreferences'
import { pageHost } from './PageServer'
import { teachSpelling } from './teachSpelling'
import { scopedLogger } from '../../log/scopedLogger'

const log = scopedLogger('browser')

export interface LaunchOptions {
  program: string
  /** Where the browser keeps its databases and caches. */
  folder: string
  headless: boolean
  port: number
  /** Further arguments, for tests. */
  extra?: string[]
}

export interface RunningBrowser {
  pid: number | undefined
  pipe: BrowserPipe
  ended: Promise<void>
}

export function launchBrowser(options: LaunchOptions, firstWindow: string[]): RunningBrowser {
  teachSpelling(options.folder, ['velnor'])
  setBrowserPreferences(options.folder)
  const log = openSync(logFile(options), 'w')
  const started = spawn(options.program, [...browserArguments(options), ...firstWindow], {
    stdio: ['ignore', 'ignore', log, 'pipe', 'pipe'],
    // Keeps Ctrl+C in the terminal from the browser: the host lets the pages save first, and then ends the browser.
    detached: process.platform !== 'win32',
  })
  closeSync(log)
  const [, , , commands, answers] = started.stdio
  return { pid: started.pid, pipe: new BrowserPipe(commands as Writable, answers as Readable), ended: endOf(started) }
}

/** The file into which the browser writes its own messages. */
export function logFile({ folder }: LaunchOptions): string {
  return join(folder, 'browser.log')
}

export function windowArguments(address: string, { bounds }: WindowOptions): string[] {
  const { width, height, x, y } = bounds
  return [
    `--app=${address}`,
    `--window-size=${width},${height}`,
    ...(x === undefined || y === undefined ? [] : [`--window-position=${x},${y}`]),
  ]
}

/**
 * By a command through the pipe, the browser can only open a window with tabs. So its program is called once more, and
 * hands the wish for a plain window to the browser that is running.
 */
export async function openAnotherWindow(
  pipe: BrowserPipe,
  options: LaunchOptions,
  url: string,
  wanted: WindowOptions,
  ended: Promise<void>,
): Promise<void> {
  if (options.headless) {
    const { width, height } = wanted.bounds
    await pipe.send('Target.createTarget', { url, width, height, newWindow: true })
    return
  }
  const call = [...profileArguments(options), ...windowArguments(url, wanted)]
  const caller = spawn(options.program, call, { stdio: 'ignore' })
  caller.on('error', error => log.error('Open another window', error))
  // If the browser ends, this second call finds nobody to hand its wish to, and would become a browser of its own.
  await ended
  caller.kill('SIGKILL')
}

function profileArguments({ folder }: LaunchOptions): string[] {
  return [
    `--user-data-dir=${folder}`,
    // The browser's sandbox refuses to work for root, as in most containers.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    // Keeps the browser from warning about some of our arguments in a bar over the page.
    '--test-type',
  ]
}

function browserArguments(options: LaunchOptions): string[] {
  return [
    ...profileArguments(options),
    '--remote-debugging-pipe',
    `--host-resolver-rules=MAP ${pageHost}:80 127.0.0.1:${options.port}`,
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    '--class=velnor',
    // The browser stores no passwords (`setBrowserPreferences`), so it need not ask for the system's key ring.
    '--password-store=basic',
    '--use-mock-keychain',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-default-apps',
    '--disable-extensions',
    '--disable-sync',
    // Minutes, for ever. Its warning of a full disk takes the keys for a moment, so that once has to be enough.
    '--storage-pressure-notification-interval=2147483647',
    // There is only one page, so no process has to wait for a next one. And scripts that are fetched in the background
    // would be compiled anew each time.
    '--disable-features=Translate,MediaRouter,OptimizationHints,GlobalMediaControls,SpareRendererForSitePerProcess,BackgroundResourceFetch',
    // Files are fetched in the browser's own process. That is one process less to wait for.
    '--enable-features=NetworkServiceInProcess2',
    // Each of the window's eight threads would let its garbage grow to many times this while a large vault is read.
    '--js-flags=--max-semi-space-size=4 --scavenger-max-new-space-capacity-mb=4',
    ...(options.headless ? ['--headless=new'] : []),
    ...(options.extra ?? []),
  ]
}

function endOf(browser: ChildProcess): Promise<void> {
  return new Promise((resolve, reject) => {
    browser.once('error', cause => reject(new Error(`${browser.spawnfile} could not be started`, { cause })))
    browser.once('exit', () => resolve())
  })
}
