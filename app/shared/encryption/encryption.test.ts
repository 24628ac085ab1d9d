import { createDecipheriv } from 'node:crypto'
import { gunzipSync } from 'node:zlib'
import { expect, test, vi } from 'vitest'
import * as kit from '.'
import { DatagramType } from './DatagramType'

const keys = kit.createUserPrivateKeys()
const operations = kit.createEncryptionOperations()
const datagram = (type: string) => kit.recordDatagrams.find(known => known.type === type)!
const [pages, folders] = [datagram(DatagramType.DOCUMENT), datagram(DatagramType.FOLDER)]
const newKey = (pair = keys) => operations['encrypt asymmetric']({ data: kit.createSymmetricKey(), keys: pair })

test('a sealed text has the form that other devices read', () => {
  const key = kit.createSymmetricKey()
  const bytes = Buffer.from(kit.seal(folders, { id: 'clear', name: 'Trips' }, key), 'base64')
  const header = bytes.subarray(0, bytes[0]! + 1)
  expect(header.subarray(0, -12).toString()).toBe('\x29\x050.1.0\x051.0.0\x0fdatagram:folder\x0c')

  const cipher = createDecipheriv('chacha20-poly1305', Buffer.from(key, 'base64'), header.subarray(-12), {
    authTagLength: 16,
  })
  const body = bytes.subarray(header.length, -16)
  cipher.setAAD(header, { plaintextLength: body.length }).setAuthTag(bytes.subarray(-16))
  expect(gunzipSync(Buffer.concat([cipher.update(body), cipher.final()])).toString()).toBe('{"name":"Trips"}')
})

test('it opens in a later minor version, and not as another kind, nor with any byte changed', () => {
  const key = kit.createSymmetricKey()
  const text = kit.seal({ ...pages, version: '1.0.5' }, { title: 'Plan' }, key)
  expect(kit.open(pages, text, key)).toEqual({ title: 'Plan' })
  expect(() => kit.open(folders, text, key)).toThrow()
  const bytes = Buffer.from(text, 'base64')
  for (const place of bytes.keys()) {
    const changed = Buffer.from(bytes.map((byte, index) => (index === place ? byte ^ 1 : byte)))
    expect(() => kit.open(pages, changed.toString('base64'), key)).toThrow()
  }
})

test('a list keeps its order, is opened through nested layers, and hands back what it cannot open', () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const type = DatagramType.INTEGRATION
  const wrap = (value: object, pair = keys) => {
    const encryptionKey = newKey(pair)
    const key = operations['decrypt asymmetric']({ data: encryptionKey, keys: pair })
    return { encryptionKey, encryptedData: kit.seal(datagram(type), value, key) }
  }
  const foreign = wrap({ token: 1 }, kit.createUserPrivateKeys())
  const data = [foreign, wrap(wrap({ token: 2 })), {}]
  expect(operations['decrypt symmetric bulk']({ type, data, keys })).toEqual([foreign, { token: 2 }, {}])
})

test('a passphrase gives the same key for ever', async () => {
  const salts = { passphraseSalt: 'AAAAAAAAAAAAAAAAAAAAAA==', hkdfSalt: 'AQEBAQEBAQEBAQEBAQEBAQ==' }
  expect(await kit.derivePassphraseKey('cafe\u0301 au lait', salts)).toMatchInlineSnapshot(
    `"Dqa9NwlU5BWgtIUBb6o3HxwPjEw3bYl3PfnjxrAOwHA="`,
  )
})

test('a recovery key opens the key set only with its own signature', async () => {
  const [{ encryptedData, recoveryKey }, other] = [await kit.createRecovery(keys), await kit.createRecovery(keys)]
  const check = (text: string) => kit.decryptAndVerifyRecovery(encryptedData, text)
  expect(recoveryKey).toHaveLength(131)
  expect(check(recoveryKey)).toEqual({ isValid: true, keys })
  expect(check(recoveryKey.slice(0, 43) + other.recoveryKey.slice(43)).isValid).toBe(false)
  expect(check(other.recoveryKey)).toEqual({ isValid: false, keys: null })
}, 20_000)
