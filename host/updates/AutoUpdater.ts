import { createHash } from 'node:crypto'
import { compareVersions } from 'compare-versions'
import type { UpdateCheck } from '../../bridge/HostEvents'
import { scopedLogger } from '../log/scopedLogger'
import type { ShellWindow } from '../shell/DesktopShell'
import { readFeed, type Offer } from './feed'
import { Installation, type Release } from './Installation'

const log = scopedLogger('updates')

const LONGEST_CHECK = 30_000
const LONGEST_DOWNLOAD = 30 * 60_000
const LARGEST_FEED = 10_000

/** Finds a newer release, and has it ready for the next start. */
export class AutoUpdater {
  private readonly installation: Installation
  /** The newest version that was downloaded, or else the running one. */
  private latestQueriedVersion: string
  private downloadingUpdate = false

  constructor(
    private readonly release: Required<Release>,
    private readonly tell: ShellWindow['send'],
  ) {
    this.installation = new Installation(release)
    this.latestQueriedVersion = release.version
  }

  /** Answers once the feed is read. A newer version is then downloaded, which nobody waits for. */
  async checkForUpdate(): Promise<UpdateCheck> {
    this.tell('checking-for-update')
    const offer = await this.askFeed()
    const updateInfo = { version: offer.version }
    const isNewerThan = (version: string) => compareVersions(offer.version, version) > 0
    this.tell(isNewerThan(this.release.version) ? 'update-available' : 'update-not-available', updateInfo)

    if (isNewerThan(this.latestQueriedVersion)) {
      if (!(await this.installation.mayChange())) return { updateInfo, withoutUpdates: 'read-only' }
      if (!this.downloadingUpdate) void this.downloadUpdate(offer)
      return { updateInfo, downloadPromise: true }
    }
    // A window that was reloaded after the download does not know of it any more.
    if (this.isReady) this.tell('update-downloaded', { version: this.latestQueriedVersion })
    return { updateInfo }
  }

  async install(): Promise<void> {
    if (this.isReady) await this.installation.switchTo(this.latestQueriedVersion)
  }

  private get isReady(): boolean {
    return this.latestQueriedVersion !== this.release.version
  }

  private async askFeed(): Promise<Offer> {
    try {
      const text = await download(new URL(this.release.feed), LARGEST_FEED, LONGEST_CHECK)
      return readFeed(text.toString(), this.release.publicKey)
    } catch (error) {
      this.fail('Check for an update', error)
      throw error
    }
  }

  private async downloadUpdate(offer: Offer): Promise<void> {
    const { version } = offer
    this.downloadingUpdate = true
    this.tell('download-start')
    try {
      if (!this.installation.has(version)) await this.installation.unpack(version, await this.fetchRelease(offer))
      this.latestQueriedVersion = version
      this.tell('update-downloaded', { version })
    } catch (error) {
      this.fail('Download an update', error)
    } finally {
      this.downloadingUpdate = false
      this.tell('download-end')
    }
  }

  private async fetchRelease({ file, size, sha512 }: Offer): Promise<Buffer> {
    const tarball = await download(new URL(file, this.release.feed), size, LONGEST_DOWNLOAD, transferred =>
      this.tell('download-progress', { percent: (100 * transferred) / size, transferred, total: size }),
    )
    if (createHash('sha512').update(tarball).digest('hex') !== sha512) throw new Error('The update is damaged')
    return tarball
  }

  private fail(operation: string, error: unknown): void {
    log.error(operation, error)
    this.tell('auto-updater-error', String(error))
  }
}

async function download(
  address: URL,
  largest: number,
  longest: number,
  onProgress?: (bytes: number) => void,
): Promise<Buffer> {
  const response = await fetch(address, { signal: AbortSignal.timeout(longest) })
  if (!response.ok || !response.body) throw new Error(`The update server answered ${response.status}`)
  const pieces: Uint8Array[] = []
  let size = 0
  for await (const piece of response.body as AsyncIterable<Uint8Array>) {
    size += piece.length
    if (size > largest) throw new Error('The update server sends more than it should')
    pieces.push(piece)
    onProgress?.(size)
  }
  return Buffer.concat(pieces)
}
