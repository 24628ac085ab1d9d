import { randomUUID } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Settings } from '../settings'

/** Sends mail by SMTP where that is set. Elsewhere each mail becomes a file in the data folder. */
export class Mailer {
  constructor(private readonly settings: Settings) {}

  async send(to: string, subject: string, text: string): Promise<void> {
    const { smtpUrl, mailFrom, data } = this.settings
    if (smtpUrl) {
      const { createTransport } = await import('nodemailer')
      const server = new URL(smtpUrl)
      // By itself the package waits ten minutes for a server that has fallen silent.
      for (const name of ['connectionTimeout', 'socketTimeout']) server.searchParams.set(name, '10000')
      await createTransport(server.href).sendMail({ from: mailFrom, to, subject, text })
      return
    }
    await mkdir(join(data, 'mail'), { recursive: true })
    const file = join(data, 'mail', `${Date.now()}-${randomUUID()}.txt`)
    await writeFile(file, `To: ${to}\nSubject: ${subject}\n\n${text}\n`, { mode: 0o600 })
  }
}
