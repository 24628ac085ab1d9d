import { mkdtemp, open, readdir, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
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

  /** A version's folder is there whole, or not at all. */
  async unpack(version: string, tarball: Uint8Array): Promise<void> {
    const folder = await mkdtemp(join(this.versions, '.unpacking-'))
    try {
      await writeFile(join(folder, 'release.tgz'), tarball)
      await runProgram('tar', ['-xzf', join(folder, 'release.tgz'), '-C', folder])
      const place = join(this.versions, version)
      // An application that starts at this moment may need the files that lay here before. So they are deleted only
      // when the new ones are in place.
      await rename(place, join(folder, 'former')).catch(unlessMissing)
      await rename(join(folder, 'velnor/versions', version), place)
    } finally {
      await rm(folder, { recursive: true, force: true })
    }
  }

  /** The next start is that version. The running one stays as a way back; older ones go. */
  async switchTo(version: string): Promise<void> {
    const pointer = join(this.release.home, 'current')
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
}

/** As a rule there is no such folder yet. */
function unlessMissing(error: NodeJS.ErrnoException): void {
  if (error.code !== 'ENOENT') throw error
}
