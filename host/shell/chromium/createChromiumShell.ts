import { readFileSync } from 'node:fs'
import { join } from 'node:path'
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
import type { HeldKeys, NativeDesktop } from '../native/NativeDesktop'
import { watchSleep } from '../watchSleep'
import { ApplicationWindow } from './ApplicationWindow'
import { ChromiumBrowser } from './ChromiumBrowser'
import { DiskImages } from './DiskImages'
import { LoginWindow } from './LoginWindow'
import { makePanel } from './makePanel'
import type { PageRequests } from './PageConnection'
import { pageOrigin, startPageServer } from './PageServer'
import type { PageSource } from './PageSource'
import { quietDiskWarning } from './quietDiskWarning'
import { socketPort } from './socketPort'

const log = scopedLogger('desktop')

/** Milliseconds. So long after it has loaded, a page is surely painted. */
const LONGEST_PAINTING = 2000

/** Milliseconds. A page that hears no keys by then gets them all the same. */
const LONGEST_DEAFNESS = 10_000

/** Milliseconds. So long, a window that nobody sees may take to write what was typed for it. */
const LONGEST_UNSEEN = 60_000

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
  const events = new Emitter<ShellEvents>()
  const windows = new Set<ApplicationWindow>()
  const { native } = options
  /** What the entries of the menu do, by their keys. */
  const commands = new Map<string, () => void>()
  const menuKeys: string[] = []
  const facts = (): PageFacts => ({ ...options.facts(), menuKeys })
  let modifyRequest: RequestModifier = () => null
  let cover: Promise<(() => void) | void> | undefined
  let heldKeys: Promise<HeldKeys | void> | undefined
  /** What was typed for a window that closed before its page heard it. */
  let unheard: Promise<Uint8Array[] | void> | undefined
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
  const { program, folder, headless, browserArguments: extra } = options
  const browser = new ChromiumBrowser({ program, folder, headless, extra, port: server.port }, () => {
    void firstWindow.then(() => commands.get('meta+n')?.())
  })
  watchSleep(() => events.emit('resume'))
  native?.onNotification?.(about => events.emit('notification', about))

  return {
    ...options.system,

    expectWindow(wanted, color) {
      browser.expectWindow(pageOrigin + wanted.page, wanted)
      const { pid = 0 } = browser
      cover = native?.coverWindow?.(pid, color).catch((error: unknown) => log.error('Cover the window', error))
      heldKeys = native?.holdKeys?.(pid).catch((error: unknown) => log.error('Hold the keys', error))
      void sockets()
    },

    createWindow(wanted) {
      const opened = openApplicationWindow(wanted, 'mainWindow.js')
      onFirstWindow()
      void endCover(opened)
      unheard = giveKeys(opened).catch((error: unknown) => log.error('Give the keys', error))
      // Not before, since the cover of the first window must not wait for anything.
      opened
        .then(() => native?.closeForeignWindows?.(browser.pid ?? 0, () => browser.mayOpenWindows))
        .then(() => unheard)
        .then(() => native?.keepKeysDuring && quietDiskWarning(browser, folder, native.keepKeysDuring))
        .catch((error: unknown) => log.error('Close windows of the browser', error))
      return opened
    },

    async finishTyping(wanted) {
      const taken = await unheard
      if (!taken?.length) return
      unheard = undefined
      await browser.quit()
      browser.expectWindow(pageOrigin + wanted.page, wanted, { unseen: true })
      const type = await native?.typeUnseen?.(browser.pid ?? 0, taken)
      const window = await openApplicationWindow({ ...wanted, maximized: false }, 'mainWindow.js')
      const closed = new Promise<void>(resolve => window.on('closed', resolve))
      await hearing(window)
      const heard = window.hearsAll()
      await type?.()
      await heard
      await window.close()
      await Promise.race([closed, wait(LONGEST_UNSEEN)])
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

    reviewNotifications(present) {
      native?.reviewNotifications?.(present)
      for (const window of windows) window.reviewNotifications(present)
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
  async function endCover(window: Promise<ShellWindow>): Promise<void> {
    await window.then(
      ({ loaded }) => loaded,
      () => {},
    )
    await wait(LONGEST_PAINTING)
    const uncover = await cover
    uncover?.()
  }

  /** Answers what nobody has heard, since the window closed before that. */
  async function giveKeys(opened: Promise<ApplicationWindow>): Promise<Uint8Array[] | void> {
    const keys = await heldKeys
    if (!keys) return
    const window = await opened.catch(() => null)
    if (window) await hearing(window)
    return !window || window.closed ? keys.take() : keys.give()
  }

  /** Resolves when the page hears keys, or its window has gone. */
  async function hearing(window: ApplicationWindow): Promise<void> {
    await Promise.race([window.painted, window.loaded.then(() => wait(LONGEST_PAINTING))])
    await Promise.race([window.hearsKeys().catch(() => {}), wait(LONGEST_DEAFNESS)])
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
