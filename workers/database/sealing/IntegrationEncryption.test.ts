import { expect, test } from 'vitest'
import type { FieldEncryption } from './FieldEncryption'
import { keepSealInData } from './IntegrationEncryption'

type Sealed = { id: string; data?: object; encryptionKey?: string; encryptedData?: string }

/** Seals `data` beside the record's key, as with every other table. */
const encryption = {
  isIntegrationEncryptable: (type: string) => type === 'github',
  createEncryptionKey: () => Promise.resolve('new key'),
  encryptContent: (_vaultId: string, { data, ...open }: Sealed) =>
    Promise.resolve({ ...open, encryptedData: JSON.stringify(data) }),
  decryptData: (_vaultId: string, records: Sealed[]) =>
    Promise.resolve(
      records.map(({ encryptedData, ...open }) =>
        encryptedData ? { ...open, data: JSON.parse(encryptedData) as object } : open,
      ),
    ),
} as unknown as FieldEncryption

test('an integration carries its seal in its data, keeps its key, and stays open where its kind has no secrets', async () => {
  const { encryptContent, decryptData } = keepSealInData(encryption)
  const github = { id: 'a', type: 'github', status: 'sleep', data: { token: 'secret' } }
  const calendar = { id: 'b', type: 'ics_calendar', data: { url: 'open' } }

  const sealed = await encryptContent('vault', github, null)
  expect(sealed).toEqual({ ...github, data: { encryptionKey: 'new key', encryptedData: '{"token":"secret"}' } })
  expect(await encryptContent('vault', calendar, null)).toEqual(calendar)

  const opened = await decryptData('vault', [sealed, calendar])
  expect(opened).toEqual([{ ...github, data: { token: 'secret', encryptionKey: 'new key' } }, calendar])
  expect(await encryptContent('vault', opened[0]!, null)).toEqual(sealed)
})
