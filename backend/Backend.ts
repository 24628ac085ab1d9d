import type { FastifyInstance } from 'fastify'
import type { Accounts } from './accounts/Accounts'
import type { Guesses } from './accounts/Guesses'
import type { Mailer } from './accounts/Mailer'
import type { Tokens } from './accounts/Tokens'
import type { LiveSockets } from './live/LiveSockets'
import type { Records } from './records/Records'
import type { Settings } from './settings'
import type { Publications } from './sharing/Publications'
import type { Storage } from './storage/Storage'

/** What routes work with. */
export interface Backend {
  server: FastifyInstance
  settings: Settings
  storage: Storage
  records: Records
  publications: Publications
  accounts: Accounts
  guesses: Guesses
  tokens: Tokens
  live: LiveSockets
  mailer: Mailer
  /** The folder of the built web application; nothing before the first build. */
  pages: () => string | undefined
}
