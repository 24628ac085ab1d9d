import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { cp, mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { AuthService, CloudHttp, UserService, type SessionTokens } from '@/shared/cloud'
import { version } from '../../package.json'
import { keepOutput } from './keepOutput'

const script = fileURLToPath(new URL('../../scripts/backend.mjs', import.meta.url))

export interface TestAccount {
  id: string
  email: string
  password: string
  credentials: SessionTokens
  /** Asks the backend as this user. */
  http: CloudHttp
}

/** The real backend in a process of its own. Started again, it has the same address and data. */
export class BackendProcess {
  url = ''
  /** All that it has written since it was started. */
  output = () => ''
  protected process!: ChildProcess
  private readonly copies: string[] = []

  constructor(
    readonly data: string,
    private readonly environment: Record<string, string> = {},
  ) {}

  async start(): Promise<void> {
    const port = this.url ? new URL(this.url).port : '0'
    const child = spawn(process.execPath, [script, '--built', '--port', port, '--data', this.data], {
      env: { ...process.env, VELNOR_BASE_URL: '', ...this.environment },
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    this.process = child
    this.output = keepOutput(child)
    this.url = await new Promise((resolve, reject) => {
      child.stdout.once('data', greeting => resolve(/http:\S+/.exec(String(greeting))![0]))
      child.once('exit', code => reject(new Error(`The backend ended with ${code}`)))
    })
  }

  /** As in a power cut. */
  async kill(): Promise<void> {
    if (this.process.kill('SIGKILL')) await once(this.process, 'exit')
  }

  /** As a service manager does it. */
  async stop(): Promise<void> {
    if (this.process.kill('SIGTERM')) await once(this.process, 'exit')
  }

  /** It takes requests and answers none, until the answered function is called. */
  fallSilent(): () => void {
    this.process.kill('SIGSTOP')
    return () => void this.process.kill('SIGCONT')
  }

  /** Copies the data. Answers how to put the copy back, as often as wanted. */
  async backUp(): Promise<() => Promise<void>> {
    const copy = `${this.data}-${crypto.randomUUID()}`
    this.copies.push(copy)
    const goOn = this.fallSilent()
    await cp(this.data, copy, { recursive: true })
    goOn()
    return async () => {
      await this.kill()
      await rm(this.data, { recursive: true })
      await cp(copy, this.data, { recursive: true })
      await this.start()
    }
  }

  /** Ends it and leaves nothing behind. */
  async remove(): Promise<void> {
    await this.kill()
    for (const folder of [this.data, ...this.copies]) await rm(folder, { recursive: true, force: true })
  }

  /** Asks the backend with this token, or with none. */
  http(token: string | null = null): CloudHttp {
    return new CloudHttp(
      { baseUrl: this.url, version },
      { current: () => Promise.resolve(token), renew: () => Promise.resolve(null) },
    )
  }

  get auth(): AuthService {
    return new AuthService(this.http())
  }

  async register(email = `${crypto.randomUUID()}@example.org`, password = 'a long password'): Promise<TestAccount> {
    const { status, data: credentials } = await this.auth.register(email, password)
    if (status !== 200 || !credentials) throw new Error(`The registration was answered with ${status}`)
    const http = this.http(credentials.accessToken)
    const { data: user } = await new UserService(http, 'user', 'test').retrieve()
    return { id: user!.id, email, password, credentials, http }
  }

  /** The link in the mail that was sent last. */
  async mailedLink(): Promise<string> {
    const last = (await readdir(join(this.data, 'mail'))).sort().at(-1)!
    return /http\S+/.exec(await readFile(join(this.data, 'mail', last), 'utf8'))![0]
  }
}

/** The settings are environment variables, such as `VELNOR_ACCESS_TOKEN_SECONDS`. */
export async function startBackend(environment: Record<string, string> = {}): Promise<BackendProcess> {
  const backend = new BackendProcess(await mkdtemp(join(tmpdir(), 'velnor-backend-')), environment)
  await backend.start()
  return backend
}
