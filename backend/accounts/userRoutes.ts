import { omit } from 'lodash-es'
import { z } from 'zod'
import { apiRoot } from '@/shared/cloud/contract'
import type { Backend } from '../Backend'
import type { Caller } from '../http/guardRoutes'
import { read, Refusal } from '../http/Refusal'
import { listRoutes } from '../records/recordRoutes'
import { batchShape, recordShape } from '../records/shapes'
import type { StoredRecord, Written } from '../records/Records'
import { passwordShape } from './passwordShape'
import { isRaised } from './requireCompatible'

const root = `${apiRoot}/user`
const alsoForReset = { config: { takesResetToken: true } }

/** The address is the account's name; the others are secrets, which no other device is to be told. */
const notKept = ['email', 'credentials', 'encryptedData', 'encryptionKey', 'salt', 'verifier']

export function userRoutes(backend: Backend): void {
  const { server, records, accounts, guesses, live } = backend
  listRoutes(backend, root, 'user')

  server.get(`${root}/me`, alsoForReset, ({ caller }) =>
    caller.tokenKind === 'reset' ? { id: caller.userId } : records.find(caller, 'user', caller.userId),
  )

  server.put(`${root}/:id`, alsoForReset, ({ caller, body, ip }) => {
    const user = read(recordShape, body)
    requireOwn(caller, user)
    if (caller.tokenKind === 'reset') {
      accounts.setPassword(caller.userId, read(passwordShape, body))
      guesses.trust(accounts.byId(caller.userId)!.email, ip)
      return { id: user.id }
    }
    if ('verifier' in user) throw new Refusal(403, 'a password is set through the link of a reset mail')
    return update(caller, [user])[0]
  })

  server.post(`${root}/batch`, ({ caller, body }) => {
    const users = read(batchShape, body).records
    for (const user of users) requireOwn(caller, user)
    return update(caller, users)
  })

  server.delete(`${root}/:id`, ({ caller, params }) => {
    requireOwn(caller, read(z.object({ id: z.string() }), params))
    accounts.delete(caller.userId)
    return {}
  })

  function update(caller: Caller, users: StoredRecord[]): Written[] {
    const changes = users.map(user => ({ ...omit(user, notKept), id: user.id }))
    const before = records.find(caller, 'user', caller.userId)
    const written = records.update(caller, 'user', changes)
    live.announce(caller, 'user')
    // The other devices connect again, and ask then whether they are new enough to sync the account.
    if (isRaised(before, records.find(caller, 'user', caller.userId))) live.disconnectOthers(caller)
    return written
  }
}

function requireOwn({ userId }: Caller, { id }: { id: string }): void {
  if (id !== userId) throw new Refusal(403, 'not your account')
}
