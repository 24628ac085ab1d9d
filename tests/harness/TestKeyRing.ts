import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { hasTestDesktop } from '../../scripts/setup/provideTestDesktop.mjs'

const unlock = 'printf password | gnome-keyring-daemon --unlock --components=secrets > /dev/null'

/**
 * A key ring of the test's own, for the applications that start from now on. Where it cannot be installed, they use that
 * of the computer.
 */
export class TestKeyRing {
  /** A Linux without the test's own often has none at all. */
  static readonly isThere = hasTestDesktop() || process.platform !== 'linux'
  private session: ChildProcess | undefined

  private constructor(private readonly folder: string) {}

  static async open(): Promise<TestKeyRing> {
    const keyRing = new TestKeyRing(await mkdtemp(join(tmpdir(), 'velnor-key-ring-')))
    await keyRing.logIn()
    return keyRing
  }

  /** As after a restart of the computer. The key ring stays locked for those who did not give a password. */
  async restart({ isLocked = false } = {}): Promise<void> {
    await this.logOut()
    await this.logIn(isLocked)
  }

  async remove(): Promise<void> {
    await this.logOut()
    await rm(this.folder, { recursive: true, force: true, maxRetries: 10 })
  }

  private async logIn(isLocked = false): Promise<void> {
    if (!hasTestDesktop()) return
    const commands = [isLocked ? 'true' : unlock, 'echo $DBUS_SESSION_BUS_ADDRESS', 'cat']
    this.session = spawn('dbus-run-session', ['--', 'sh', '-c', commands.join('; ')], {
      // Without a display, nobody is asked for the password.
      env: {
        ...process.env,
        DISPLAY: '',
        WAYLAND_DISPLAY: '',
        XDG_DATA_HOME: this.folder,
        XDG_RUNTIME_DIR: this.folder,
      },
      stdio: ['pipe', 'pipe', 'ignore'],
    })
    const [address] = (await once(this.session.stdout!, 'data')) as [Buffer]
    process.env['DBUS_SESSION_BUS_ADDRESS'] = String(address).trim()
  }

  private async logOut(): Promise<void> {
    this.session?.stdin!.end()
    if (this.session) await once(this.session, 'exit')
  }
}
