import type { HostEvents, UpdateCheck } from './HostEvents'
import type { HostConfig, LeavingState } from './PageFacts'

export interface DirectoryOptions {
  canCreate?: boolean
  /** Files can be chosen too. */
  openFile?: boolean
  buttonLabel?: string
}

/** A file that came without a path of its own; `path` tells where it lay in a dropped folder. */
export interface DroppedFile {
  path: string
  data: Uint8Array
  /** In milliseconds. */
  modifiedAt?: number
}

/** The settings of this device. A dotted key reaches into nested values. */
export interface SettingsAccess {
  /** Answers at once. */
  get(key: string): unknown
  set(key: string, value: unknown): void
  delete(key: string): void
}

/** The window's way to the host, as `window.hostBridge`; there is none outside the desktop. */
export interface HostBridge {
  readonly config: HostConfig
  on<Event extends keyof HostEvents>(event: Event, callback: (...data: HostEvents[Event]) => void): void
  /** Drops every callback of the event. */
  off(event: keyof HostEvents): void

  /** The system's secure storage. Both fail where the system has none. */
  crypto: {
    encrypt(text: string): Promise<string>
    decrypt(base64: string): Promise<string>
  }
  store: SettingsAccess

  maximize(): void
  minimize(): void
  close(): void
  focusState(): Promise<boolean>
  isWindowMaximized(): Promise<boolean>
  restart(): void
  openDevTools(): void
  setTray(enabled: boolean): void
  setQCShortcut(previous: string, next: string): void

  /** Http, https and mailto open at once, other schemes after asking; files never. */
  openExternal(address: string): Promise<void>
  openSystemPreferences(pane: string): void
  showItemInFolder(path: string): void
  openFile(path: string): Promise<boolean>
  /** The chosen path; null when the person cancelled. */
  selectDirectory(options?: DirectoryOptions): Promise<string | null>
  /** The paths of all chosen files; none when the person cancelled. */
  selectFiles(options?: Pick<DirectoryOptions, 'buttonLabel'>): Promise<string[]>
  /** The path that the host asked for, or null to cancel. Answers what is wrong with it. */
  answerPath(path: string | null): Promise<string | null>
  /** The path of the folder that was made; nothing when it was there already. */
  createFolder(parent: string, name: string): Promise<string | undefined>
  /** False when the person cancelled or the file could not be written. */
  saveAs(base64: string, fileName: string, type?: string): Promise<boolean>

  /** Puts dropped files into a folder that the import can read; answers the paths of what lay at the top. */
  keepDroppedFiles(files: DroppedFile[]): Promise<string[]>

  /** After the page has objected to being closed or reloaded: how far it is with what it still had to do. */
  tellLeaving(state: LeavingState): void

  openExternalLogin(address: string): Promise<boolean>
  closeExternalLogin(): void
  login(authData: unknown): void
  addIntegration(authString: string): void

  checkForUpdates(): Promise<UpdateCheck | null>
  updateAndRestart(): void

  /** Posts the message "bridge-port" to the window; what is sent on its port reaches the host with its own ports. */
  createBridge(): void
  getOSArch(): string | null
}
