export type Platform = 'desktop' | 'web' | 'mobile'
export type OperatingSystem = 'mac' | 'windows' | 'linux' | 'ios' | 'android' | 'web'
type HelpAddress =
  | 'whatsNew'
  | 'userGuide'
  | 'cloud'
  | 'discord'
  | 'twitter'
  | 'roadmap'
  | 'website'
  | 'download'
  | 'googleCalendarSettings'
  | 'calendarGuide'
  | 'githubGuide'
  | 'assistantGuide'
  | 'assistantPrivacy'
  | 'jiraGuide'
  | 'linearGuide'

/**
 * What every part of the application knows about this build and this run. The boot page makes it, the window
 * hands it to the workers. Addresses are deployment settings; an empty one means that the service is not there.
 */
export interface RuntimeConfig {
  platform: Platform
  os: OperatingSystem
  version: string
  env: 'production' | 'development' | 'test'
  /** The phone's application from a store, and not its pages in a browser. */
  isNativeApp?: boolean
  /** The system draws the window's frame, with its buttons. Otherwise the page draws its own. */
  systemFrame?: boolean
  /** The source tag of this client's writes; window and workers share it. */
  clientId: string
  /** The same at every start, and in every tab. On the desktop it is the client's id as well. */
  profileId?: string
  /** The separator of paths in the vault folders. */
  sep: '/' | '\\'
  /** Where the host serves the images of the vault folders; a file's path follows it. */
  vaultFilesUrl?: string
  compatibility: { minimal: string }
  baseUrl: string
  feBaseUrl: string
  githubProxyUrl: string
  /** Without it, GitHub's own. */
  githubApiUrl?: string
  /** Without it, Linear's own. */
  linearApiUrl?: string
  trackingUrl: string
  trackingUrlV2: string
  /** Of the web application. Without it, a cookie belongs to the address that sets it. */
  cookieDomain?: string
  /** Without it, Jira's own. */
  jiraApiUrl?: string
  crashReportUrl?: string
  /** Where the assistant asks with the person's own key. */
  chatService?: { url: string; model: string }
  /** Of the phone builds: the application's page in the store that it came from. */
  appStoreUrl?: string
  /** Another program reads the dates in typed tasks. */
  hasDateAssistant?: boolean
  /** Shown where something went wrong. */
  supportEmail?: string
  /** Where the help menu, the starter pages and the settings lead. */
  helpAddresses?: Partial<Record<HelpAddress, string>>
}
