import type { RuntimeConfig } from '@/shared/config'
import type { PlatformFlags } from '../Host'
import type { PageSource } from '../shell/chromium/PageSource'
import type { SystemServices } from '../shell/DesktopShell'
import type { Release } from '../updates/Installation'

export interface HostOptions {
  profile: string
  /** The program of the browser that draws the windows. */
  browser: string
  headless: boolean
  /** Links with which the application was started. */
  links?: string[]
  /** The command that starts the application; with it, links of our scheme lead here. */
  startCommand?: string[]
  /** What differs from the built-in runtime configuration, such as the addresses of this deployment's services. */
  config?: Partial<RuntimeConfig>
  release?: Release

  /** In development: the server that builds the pages as they are asked for. */
  pages?: PageSource

  /** For tests: another system, and answers in the person's place. */
  platform?: PlatformFlags
  system?: Partial<SystemServices>
  browserArguments?: string[]
}
