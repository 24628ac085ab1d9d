import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import puppeteer, { type Page } from 'puppeteer-core'
import type { RuntimeConfig } from '@/shared/config'
import type { PlatformFlags } from '../../host/Host'
import type { Pickers } from '../../host/shell/DesktopShell'
import { HostProcess } from './HostProcess'
import type { TestDesktop } from './TestDesktop'

/**
 * The test stands in for the person at the system's dialogs, and for what opens outside the application. Asked for a
 * folder, it names the application's own unless there is another answer.
 */
export interface Answers extends Partial<Pickers> {
  openAddress?(address: string): void
  openSystemSettings?(pane: string): void
  revealFile?(path: string): void
}

export interface ApplicationOptions {
  /** The settings, databases and window of an earlier start. */
  profile?: string
  /** Files that lie in the application's `folder` before it starts, by path. */
  files?: Record<string, string>
  answers?: Answers
  links?: string[]
  platform?: PlatformFlags
  config?: Partial<RuntimeConfig>
  /** The test sees what the page fetches. For that the browser copies all that passes between page and host. */
  watchesRequests?: boolean
  /** Its windows are real ones, on this display. */
  desktop?: TestDesktop
}

/** The real application: its own host, in a real browser that nobody sees. */
export class Application {
  /** The main window. */
  page!: Page
  private host!: HostProcess

  constructor(
    private readonly options: ApplicationOptions,
    readonly profile: string,
    /** A folder for a vault. */
    readonly folder: string,
  ) {}

  /** False when the application of this profile ran already. */
  async start(): Promise<boolean> {
    const { answers = {}, links, platform, config, watchesRequests = false, desktop } = this.options
    this.host = new HostProcess(
      { profile: this.profile, links, platform, config, isOnDisplay: Boolean(desktop) },
      { openDirectory: () => Promise.resolve(this.folder), ...answers } as never,
      desktop?.environment,
    )
    if (!(await this.host.started())) return false

    const [port, path] = (await readFile(join(this.profile, 'browser/DevToolsActivePort'), 'utf8')).split('\n')
    const browserWSEndpoint = `ws://127.0.0.1:${port}${path}`
    const browser = await puppeteer.connect({
      browserWSEndpoint,
      defaultViewport: null,
      networkEnabled: watchesRequests,
    })
    const [page] = await browser.pages()
    this.page = page!
    // Sooner than a test runs out of time, so that it can tell what it has waited for.
    this.page.setDefaultTimeout(25_000)
    return true
  }

  /** All that the host has written since it was started. */
  get output(): string {
    return this.host.output()
  }

  /** How the host came to its end: "quit", "restart", "second" (another one was there) or "killed". */
  get ended(): Promise<string> {
    return this.host.ended
  }

  async quit(): Promise<void> {
    this.host.quit()
    await this.ended
  }

  /** As in a power cut: nobody gets to save anything. */
  async kill(): Promise<void> {
    this.host.kill()
    await this.ended
  }

  async restart(): Promise<void> {
    await this.quit()
    await this.start()
  }

  /** Ends it and leaves nothing behind. */
  async remove(): Promise<void> {
    await this.kill()
    await rm(this.folder, { recursive: true, force: true })
    await rm(this.profile, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 })
  }
}

export async function startApplication(options: ApplicationOptions = {}): Promise<Application> {
  const profile = options.profile ?? (await mkdtemp(join(tmpdir(), 'velnor-profile-')))
  const folder = await mkdtemp(join(tmpdir(), 'velnor-vault-'))
  for (const [path, content] of Object.entries(options.files ?? {})) {
    await mkdir(dirname(join(folder, path)), { recursive: true })
    await writeFile(join(folder, path), content)
  }
  const application = new Application(options, profile, folder)
  await application.start()
  return application
}
