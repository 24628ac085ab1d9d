import type { HostEvents, Reminded } from '../../bridge/HostEvents'

/** What the application needs of a desktop. Nothing else in the host knows which runtime draws the windows. */
export interface DesktopShell extends SystemServices {
  /**
   * Announces the first window. The shell may open it at once, in that colour (0xRRGGBB) where the system lets us, but
   * its page waits for `createWindow`.
   */
  expectWindow(options: WindowOptions, color: number): void
  createWindow(options: WindowOptions): Promise<ShellWindow>
  /** A small window above all others. It begins hidden. */
  createPanel(options: WindowOptions): Promise<Panel>
  readonly opensPanelsUnseen: boolean
  /**
   * Binds the one combination of keys that works in every program, in place of the former one. Modifiers come first;
   * without keys nothing is bound.
   */
  bindShortcut(keys: string[], onPress: () => void): Promise<ShortcutResult>
  /** Answers whether there is a tray icon now. */
  setTray(tray: Tray | null): boolean
  setApplicationMenu(menu: ApplicationMenu): void
  /**
   * Opens the sign-in page of an outside service. While the page is one of the trusted origins, it may sign the person
   * in, add an account, and close the window.
   */
  createLoginWindow(options: WindowOptions & { trustedOrigins: string[] }): Promise<ShellWindow>
  /** Asked about everything that the application's pages load from outside. */
  modifyRequests(modify: RequestModifier): void
  /** The address under which the application's pages find images on disk. The path of the file follows it. */
  readonly imagesAddress: string
  /**
   * `mayServe` decides about each of these files. Until it is given, none is served. One is pasted if "?pasted" follows
   * its path: no page can ask so, since a path that a page names is escaped.
   */
  serveImages(mayServe: (path: string, isPasted: boolean) => Promise<boolean>): void
  notify(notification: SystemNotification): void
  /** Takes back what still stands on the screen and reminds of nothing any more. */
  withdrawNotifications(isOver: (about: Reminded) => boolean): void
  on<Event extends keyof ShellEvents>(event: Event, listener: (...data: ShellEvents[Event]) => void): void
  /** Ends everything that the shell started. */
  quit(): Promise<void>
}

/** What the operating system does for every application, whoever draws its windows. */
export interface SystemServices {
  readonly pickers: Pickers
  readonly secureStorage: SecureStorage
  /** Opens the address in the program that the system has for it. The caller has checked the address. */
  openAddress(address: string): Promise<void>
  openSystemSettings(pane: string): Promise<void>
  revealFile(path: string): Promise<void>
  /** To the system's trash, never removed outright. Fails when one of them could not be moved. */
  trash(paths: string[]): Promise<void>
  /** Makes the system start this command for links of the scheme, with the link as its last argument. */
  registerLinkScheme(scheme: string, command: string[]): Promise<void>
}

/** Blocks the request, adds headers to it, or lets it pass as it is. */
export type RequestModifier = (address: string) => 'block' | Record<string, string> | null

export interface ShellEvents {
  /** The machine goes to sleep, or its screen is locked. */
  suspend: []
  resume: []
  theme: [dark: boolean]
  /** A notification was clicked, perhaps one of an earlier process. */
  notification: [about: Reminded]
  /** Somebody wants to find these words of a text. */
  search: [words: string]
}

export interface Bounds {
  width: number
  height: number
  /** Without a position the system chooses one. */
  x?: number
  y?: number
}

export interface WindowOptions {
  /** The path of a page that the host serves, such as "/", or an outside address. */
  page: string
  bounds: Bounds
  minimum?: { width: number; height: number }
  maximized?: boolean
}

export interface WindowEvents {
  /** Its page has loaded for the first time. */
  ready: []
  show: []
  /** Nobody sees its page any more. That is also the last word of a page that is closed or reloaded. */
  hide: []
  closed: []
  /** The window was to close, but its page could not save, and the person chose to keep it open. */
  staying: []
  focus: []
  blur: []
  maximize: []
  unmaximize: []
  /** Moved or resized; these are its bounds while it is not maximized. */
  bounds: [bounds: Bounds]
  /** Its page wanted to open this address in a new window, or to leave for it. Neither happens. */
  outside: [address: string]
}

export interface ShellWindow {
  on<Event extends keyof WindowEvents>(event: Event, listener: (...data: WindowEvents[Event]) => void): void
  /** Does nothing when the window is closed. */
  send<Event extends keyof HostEvents>(event: Event, ...data: HostEvents[Event]): void
  /**
   * For events that are repeated until a page has taken them, also after a reload. Resolves when a page has done what
   * the event asks for, and fails when none could.
   */
  deliver<Event extends keyof HostEvents>(event: Event, ...data: HostEvents[Event]): Promise<void>
  /** The address of its page at this moment. */
  readonly address: string
  readonly closed: boolean
  /** Resolves when the page has loaded for the first time, or the window was closed before that. */
  readonly loaded: Promise<void>

  show(): Promise<void>
  hide(): Promise<void>
  focus(): Promise<void>
  minimize(): Promise<void>
  maximize(): Promise<void>
  unmaximize(): Promise<void>
  setFullScreen(on: boolean): Promise<void>
  close(): Promise<void>
  /** False when the window was just closing. By then it has gone. */
  isStaying(): Promise<boolean>
  openDevTools(): Promise<void>

  isFocused(): Promise<boolean>
  /** Whether the person has pressed a key or clicked in it within the last seconds. */
  isInUse(): Promise<boolean>
  isMaximized(): Promise<boolean>
  isFullScreen(): Promise<boolean>
}

export interface Panel {
  readonly window: ShellWindow
  /** Shows the panel on the display under the pointer, and gives it the focus. One that is shown stays where it is. */
  show(): Promise<void>
  /** Gives the focus back to the window that had it. */
  hide(): Promise<void>
  setHeight(height: number): Promise<void>
}

/** "taken": another program has these keys. "unavailable": this desktop has no way to bind them. */
export type ShortcutResult = 'bound' | 'taken' | 'unavailable'

/** An entry without `click` is the system's own command of that name, such as "Copy". */
interface MenuEntry {
  label: string
  click?: () => void
  keys?: string
  /** The page itself binds these keys, since the person can change them. The menu only shows them. */
  isKeybind?: boolean
}
/** Null is a separator. */
export type Menu = (MenuEntry | null)[]
export type ApplicationMenu = Record<string, Menu>

export interface Tray {
  tooltip: string
  onClick: () => void
  menu: Menu
}

/** The system's own dialogs. Null means that the person cancelled. */
export interface Pickers {
  openDirectory(options: { title?: string; buttonLabel?: string; canCreate?: boolean }): Promise<string | null>
  openFiles(options: { title?: string; buttonLabel?: string }): Promise<string[] | null>
  saveFile(options: { fileName: string }): Promise<string | null>
  confirm(options: { message: string; detail?: string; accept: string }): Promise<boolean>
}

/** Short secrets, readable only for this user. Both methods fail where the system has no key ring. */
export interface SecureStorage {
  encrypt(text: string): Promise<Uint8Array>
  decrypt(cipher: Uint8Array): Promise<string>
}

export interface SystemNotification {
  title: string
  body: string
  silent?: boolean
  /** The notification stays on the screen until the person dismisses it. */
  stays?: boolean
  /** What it reminds of. Only a notification with this can be clicked. */
  about?: Reminded
}
