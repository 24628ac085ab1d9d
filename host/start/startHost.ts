import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { isHttpAddress } from '@/shared/addresses'
import { CrashReporter } from '@/shared/CrashReporter'
import type { HostConfig } from '../../bridge/PageFacts'
import type { AppWindows, Host, PlatformFlags, SettingsStore } from '../Host'
import { claimInstance } from '../instance/claimInstance'
import { openLogFile, reportFailuresTo, scopedLogger } from '../log/scopedLogger'
import { PendingConnection } from '../outside/PendingConnection'
import { linkScheme, receiveLink } from '../outside/receiveLink'
import { RequestTable } from '../requests/RequestTable'
import { FileSettingsStore } from '../settings/FileSettingsStore'
import { createChromiumShell } from '../shell/chromium/createChromiumShell'
import { builtPages } from '../shell/chromium/PageSource'
import { createNativeDesktop } from '../shell/native/createNativeDesktop'
import { createSystemServices } from '../shell/system/createSystemServices'
import { KeptWindowState } from '../windows/KeptWindowState'
import { forgetSilentDisks } from './forgetSilentDisks'
import type { HostOptions } from './HostOptions'
import { type HostEnd, Lifecycle } from './Lifecycle'

const log = scopedLogger('links')

/** The colours of the boot page. */
const windowColors = { dark: 0x16171a, light: 0xf3f4f6 }

export interface RunningHost {
  quit(): void
  ended: Promise<HostEnd>
}

/** Null when the application runs already: its window has been shown instead. */
export async function startHost(options: HostOptions): Promise<RunningHost | null> {
  const { profile, links = [], platform = systemPlatform() } = options
  mkdirSync(profile, { recursive: true, mode: 0o700 })
  const config = configOf(platform, options)
  openLogFile(join(profile, 'host.log'), config.env !== 'production')
  reportFailuresTo(new CrashReporter({ platform: 'desktop', ...config }))

  const appWindows: AppWindows = { main: null, opening: null, quickNote: null, loginWindow: null }
  const lifecycle = new Lifecycle(appWindows)
  lifecycle.beforeQuit(forgetSilentDisks)
  let onReady!: (host: Host) => void
  const ready = new Promise<Host>(resolve => (onReady = resolve))

  const instance = await claimInstance(profile, { links }, async second => {
    const host = await ready
    const { main } = appWindows
    // This fails for a window that is closing.
    main?.show().catch(() => {})
    await main?.isStaying()
    // False lets the second start wait until this process has ended, and take its place.
    if (await lifecycle.hasQuit()) return false
    await showAgain(host, second.links)
    return true
  })
  if (!instance) return null
  lifecycle.beforeQuit(() => instance.release())

  const host = await createHost(options, appWindows, lifecycle)
  host.shell.expectWindow(
    host.windowState.windowOptions,
    host.store.get('theme') === 'LIGHT' ? windowColors.light : windowColors.dark,
  )
  // The rest of the host loads while the browser starts.
  const { runStartSteps } = await import('./startSteps')
  await runStartSteps(host).catch(async (error: unknown) => {
    // Somebody may have closed the window already, and its settings are still being written.
    lifecycle.quit()
    await lifecycle.ended
    throw error
  })
  onReady(host)
  openLinks(host, links)
  void registerLinks(host, options)
  return { quit: () => lifecycle.quit(), ended: lifecycle.ended }
}

async function showAgain(host: Host, links: string[]): Promise<void> {
  const { createMainWindow } = await import('../windows/createMainWindow')
  await createMainWindow(host)
  openLinks(host, links)
}

function openLinks({ appWindows }: Host, links: string[]): void {
  for (const link of links) {
    try {
      receiveLink(link, appWindows)
    } catch (error) {
      log.error('Open a link', error)
    }
  }
}

/** Some systems have no program that registers links. Everything else works without. */
async function registerLinks({ shell }: Host, { startCommand }: HostOptions): Promise<void> {
  if (!startCommand) return
  try {
    await shell.registerLinkScheme(linkScheme, startCommand)
  } catch (error) {
    log.error('Register the scheme', error)
  }
}

async function createHost(options: HostOptions, appWindows: AppWindows, lifecycle: Lifecycle): Promise<Host> {
  const { profile, platform = systemPlatform() } = options
  const store = new FileSettingsStore(join(profile, 'settings.json'))
  lifecycle.beforeQuit(() => store.written())

  const config = { ...configOf(platform, options), baseUrl: backendOf(store, options.config?.baseUrl) }

  const windowState = new KeptWindowState(profile)
  lifecycle.beforeQuit(() => windowState.written())

  const requests = new RequestTable()
  const services = originsOf([config.baseUrl, config.feBaseUrl])
  const system = { ...createSystemServices(platform, profile), ...options.system }
  const icon = fileURLToPath(new URL('velnor/icon.png', import.meta.url))
  const shell: Host['shell'] = await createChromiumShell({
    program: options.browser,
    folder: join(profile, 'browser'),
    headless: options.headless,
    browserArguments: options.browserArguments,
    // The build puts the pages beside the host's script, and the bridges into a folder beside the host's.
    bridges: fileURLToPath(new URL('../bridge', import.meta.url)),
    pages: options.pages ?? builtPages(fileURLToPath(new URL('velnor', import.meta.url))),
    services: originsOf([
      config.baseUrl,
      config.trackingUrl,
      config.trackingUrlV2,
      config.crashReportUrl,
      config.chatService?.url,
      config.githubApiUrl,
    ]),
    requests,
    native: options.headless ? undefined : createNativeDesktop(platform, icon),
    system,
    facts: () => ({
      settings: store.values,
      architecture: process.arch,
      config: { ...config, vaultFilesUrl: shell.imagesAddress },
    }),
  })
  lifecycle.beforeQuit(() => shell.quit())

  return {
    platform,
    profile,
    shell,
    store,
    appWindows,
    windowState,
    requests,
    services,
    connection: new PendingConnection(services),
    env: config.env,
    release: options.release,
    hasTray: false,
    beforeQuit: work => lifecycle.beforeQuit(work),
    quit: end => lifecycle.quit(end),
  }
}

/**
 * The address that was given once holds until another one is given, or an empty one: a link, for one, starts velnor
 * without any.
 */
function backendOf(store: SettingsStore, given?: string): string {
  const kept = (store.get('backend') ?? '') as string
  const address = given ?? kept
  // A wrong one that was kept would end every later start.
  if (address && !isHttpAddress(address))
    throw new Error(`VELNOR_BASE_URL should look like https://notes.example.org, and not like ${address}`)
  if (address !== kept) store.set('backend', address)
  return address
}

function configOf(platform: PlatformFlags, { pages, config, release }: HostOptions): HostConfig {
  const os = platform.isMac ? 'mac' : platform.isWindows ? 'windows' : 'linux'
  const env = pages ? 'development' : 'production'
  // `systemFrame`, since a browser gives each window the frame of the system.
  return {
    os,
    sep: platform.isWindows ? '\\' : '/',
    env,
    systemFrame: true,
    hasDateAssistant: Boolean(process.env['VELNOR_ASSISTANT']),
    ...(release && { version: release.version }),
    ...config,
  }
}

function systemPlatform(): PlatformFlags {
  const { platform } = process
  return { isMac: platform === 'darwin', isWindows: platform === 'win32', isLinux: platform === 'linux' }
}

function originsOf(addresses: (string | undefined)[]): string[] {
  return [...new Set(addresses.filter(address => address).map(address => new URL(address!).origin))]
}
