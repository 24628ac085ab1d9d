import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, relative } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { type PageFacts, secretHeader } from '../../../bridge/PageFacts'
import { portsPath } from '../../../bridge/ports'
import { scopedLogger } from '../../log/scopedLogger'
import type { RequestTable } from '../../requests/RequestTable'
import type {
  DesktopShell,
  RequestModifier,
  ShellEvents,
  ShellWindow,
  SystemServices,
  WindowOptions,
} from '../DesktopShell'
import { Emitter } from '../Emitter'
import type { NativeDesktop } from '../native/NativeDesktop'
import { watchSleep } from '../watchSleep'
import { ApplicationWindow } from './ApplicationWindow'
import { ChromiumBrowser } from './ChromiumBrowser'
import { DiskImages } from './DiskImages'
import { snap } from './findBrowser'
import { LoginWindow } from './LoginWindow'
import { makePanel } from './makePanel'
import type { PageRequests } from './PageConnection'
import { pageOrigin, startPageServer } from './PageServer'
import type { PageSource } from './PageSource'
import { socketPort } from './socketPort'

const log = scopedLogger('desktop')

/** Milliseconds. So long after its first frame, a page is surely on the screen. */
const LONGEST_PAINTING = 2000

export interface ChromiumShellOptions {
  /** The browser's program. */
  program: string
  folder: string
  headless: boolean
  browserArguments?: string[]
  /** The folder with the scripts that go into the pages. */
  bridges: string
  pages: PageSource
  services: string[]
  requests: RequestTable
  system: SystemServices
  /** Absent where there is no display. */
  native?: NativeDesktop
  facts: () => Omit<PageFacts, 'menuKeys'>
}

/** Draws the application's windows with an installed Chromium, Chrome or Edge. */
export async function createChromiumShell(options: ChromiumShellOptions): Promise<DesktopShell> {
  const { program, folder, headless, browserArguments: extra } = options
  // Started all the same, it may put our databases into its own everyday profile.
  if (program === snap && relative(homedir(), folder).startsWith('.'))
    throw new Error(
      `Chromium is a snap here, which may not write into ${folder}: please install Google Chrome or Microsoft Edge.`,
    )

  const events = new Emitter<ShellEvents>()
  const windows = new Set<ApplicationWindow>()
  const { native } = options
  /** What the entries of the menu do, by their keys. */
  const commands = new Map<string, () => void>()
  const menuKeys: string[] = []
  const facts = (): PageFacts => ({ ...options.facts(), menuKeys })
  let modifyRequest: RequestModifier = () => null
  let cover: Promise<(() => void) | void> | undefined
  let onFirstWindow!: () => void
  const firstWindow = new Promise<void>(resolve => (onFirstWindow = resolve))

  const images = new DiskImages()
  const server = await startPageServer({
    source: options.pages,
    images,
    services: options.services,
    beforePage: () => firstWindow.then(() => browser.openInTurn.settled()),
    facts: request => (windowOf(request.headers[secretHeader], windows) ? facts() : null),
    portWorker: join(options.bridges, 'portWorker.js'),
    upgrade: async (request, socket, head) => {
      const window = windowOf(request.headers['sec-websocket-protocol'], windows)
      if (!window) return void socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
      const { acceptSocket } = await sockets()
      const accepted = await acceptSocket(request, socket, head)
      const [, port] = request.url!.split(portsPath)
      if (port === undefined) window.connection.accept(accepted)
      else if (!options.requests.acceptPort(port, socketPort(accepted))) accepted.close()
    },
  })
  const browser = new ChromiumBrowser(
    { program, folder, headless, extra, port: server.port },
    () => void firstWindow.then(() => commands.get('meta+n')?.()),
    words => events.emit('search', words),
  )
  watchSleep(() => events.emit('resume'))
  native?.onNotification?.(about => events.emit('notification', about))

  return {
    ...options.system,

    expectWindow(wanted, color) {
      browser.expectWindow(pageOrigin + wanted.page, wanted)
      const { pid = 0 } = browser
      cover = native?.coverWindow?.(pid, color).catch((error: unknown) => log.error('Cover the window', error))
      // The cover must not wait for anything.
      Promise.resolve(cover)
        .then(() => native?.closeForeignWindows?.(pid, () => browser.mayOpenWindows))
        .catch((error: unknown) => log.error('Close windows of the browser', error))
      void sockets()
    },

    createWindow(wanted) {
      const opened = openApplicationWindow(wanted, 'mainWindow.js')
      onFirstWindow()
      void endCover(opened)
      return opened
    },

    opensPanelsUnseen: native?.opensPanelsUnseen ?? false,

    async createPanel(wanted) {
      const expected = await native
        ?.expectPanel?.(browser.pid ?? 0)
        .catch((error: unknown) => log.error('Expect a panel', error))
      return makePanel(await openApplicationWindow(wanted, 'captureWindow.js'), expected ?? null)
    },

    async bindShortcut(keys, onPress) {
      const result = await native
        ?.bindShortcut?.(keys, onPress)
        .catch((error: unknown) => log.error('Bind a shortcut', error))
      return result ?? 'unavailable'
    },

    setTray(tray) {
      native?.setTray?.(tray)
      return Boolean(tray && native?.setTray)
    },

    // A browser has no menu bar. It has the standard commands itself, and the page binds its own keybinds. So only the
    // keys of the other entries are needed.
    setApplicationMenu(menu) {
      for (const entry of Object.values(menu).flat()) {
        if (!entry?.keys || !entry.click) continue
        commands.set(entry.keys, entry.click)
        if (!entry.isKeybind) menuKeys.push(entry.keys)
      }
    },

    createLoginWindow(wanted) {
      return browser.openWindow(wanted.page, wanted, (page, placement) => {
        const window: LoginWindow = new LoginWindow(page, placement, {
          bridge: readFileSync(join(options.bridges, 'loginWindow.js'), 'utf8'),
          trustedOrigins: wanted.trustedOrigins,
          requests: requestsOf(() => window),
        })
        return window
      })
    },

    modifyRequests: modify => (modifyRequest = modify),

    imagesAddress: images.address,
    serveImages: mayServe => (images.mayServe = mayServe),

    notify(notification) {
      const byPage = () => [...windows][0]?.notify(notification)
      if (native?.notify) native.notify(notification).catch(byPage)
      else byPage()
    },

    withdrawNotifications(isOver) {
      native?.withdrawNotifications?.(isOver)
      for (const window of windows) window.withdrawNotifications(isOver)
    },

    on: (event, listener) => events.on(event, listener),

    async quit() {
      native?.close()
      await browser.quit()
      server.close()
    },
  }

  function openApplicationWindow(wanted: WindowOptions, bridge: string): Promise<ApplicationWindow> {
    return browser.openWindow(pageOrigin + wanted.page, wanted, (page, placement) => {
      const window: ApplicationWindow = new ApplicationWindow(page, placement, {
        bridge: readFileSync(join(options.bridges, bridge), 'utf8'),
        facts,
        requests: requestsOf(() => window),
        modifyRequest: address => modifyRequest(address),
        onNotification: about => events.emit('notification', about),
        onMenuKeys: keys => commands.get(keys)?.(),
        onSystemReport: (report, value) => {
          if (report === 'dark') events.emit('theme', value)
          else events.emit(value ? 'suspend' : 'resume')
        },
      })
      windows.add(window)
      window.on('closed', () => windows.delete(window))
      return window
    })
  }

  /** The cover goes by itself when it sees the page's colour. Here it is removed in any case. */
  async function endCover(opened: Promise<ApplicationWindow>): Promise<void> {
    // A page that is loaded anew meanwhile counts as drawn.
    await opened.then(window => window.drawn()).catch(() => {})
    await wait(LONGEST_PAINTING)
    const uncover = await cover
    uncover?.()
  }

  function requestsOf(sender: () => ShellWindow): PageRequests {
    return {
      has: channel => options.requests.has(channel),
      answer: (channel, payload) => options.requests.answer(channel, payload, sender()),
    }
  }
}

/** Imported only here: it is much code, which can load while the browser starts. */
const sockets = () => import('./acceptSocket')

/** The window whose page is asking. Only a page of our own knows the secret of its window. */
function windowOf(secret: unknown, windows: Set<ApplicationWindow>): ApplicationWindow | undefined {
  return [...windows].find(window => window.secret === secret)
}
