import { existsSync } from 'node:fs'
import { access, constants, mkdtemp, open, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { compareVersions } from 'compare-versions'
import { runProgram } from '../shell/system/runProgram'

/** What a packed release knows of itself. */
export interface Release {
  /** Holds the launcher, the file "current" that it follows, and a folder in "versions" for each version. */
  home: string
  version: string
  feed?: string
  publicKey?: string
}

/** The versions on this machine. A new one is unpacked beside the running one, which stays as it is. */
export class Installation {
  private readonly versions: string

  constructor(private readonly release: Release) {
    this.versions = join(release.home, 'versions')
  }

  /** False when another user has installed it, for example. */
  async mayChange(): Promise<boolean> {
    const { home } = this.release
    const attempts = [home, this.versions].map(folder => access(folder, constants.W_OK))
    return (await Promise.allSettled(attempts)).every(({ status }) => status === 'fulfilled')
  }

  /** Other starts of the same release update it too. */
  has(version: string): boolean {
    return existsSync(this.folderOf(version))
  }

  /** A version's folder is there whole, or not at all. */
  async unpack(version: string, tarball: Uint8Array): Promise<void> {
    const folder = await mkdtemp(join(this.versions, '.unpacking-'))
    try {
      await writeFile(join(folder, 'release.tgz'), tarball)
      await runProgram('tar', ['-xzf', join(folder, 'release.tgz'), '-C', folder])
      await rename(join(folder, 'velnor/versions', version), this.folderOf(version)).catch((error: unknown) => {
        if (!this.has(version)) throw error
      })
    } finally {
      await rm(folder, { recursive: true, force: true })
    }
  }

  /**
   * The next start is that version, unless another start of this release has switched to a later one. The running one
   * stays as a way back; older ones go.
   */
  async switchTo(version: string): Promise<void> {
    const pointer = join(this.release.home, 'current')
    const current = (await readFile(pointer, 'utf8')).trim()
    if (compareVersions(current, version) >= 0 || !this.has(version)) return
    const file = await open(`${pointer}.new`, 'w')
    try {
      await file.writeFile(version)
      await file.sync()
    } finally {
      await file.close()
    }
    await rename(`${pointer}.new`, pointer)

    const older = (await readdir(this.versions)).filter(name => name !== version && name !== this.release.version)
    for (const name of older) await rm(join(this.versions, name), { recursive: true, force: true })
  }

  private folderOf(version: string): string {
    return join(this.versions, version)
  }
}
