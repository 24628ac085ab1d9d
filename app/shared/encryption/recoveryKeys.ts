import nacl from 'tweetnacl'
import { base64ToBytes, bytesToBase64, toBytes } from '../bytes'
import { passwordDerivedSecret } from './accountKeys'
import { recoveryKeyDatagram } from './datagrams'
import { createSymmetricKey, open, seal } from './sealedText'
import type { RecoveryCheck, UserKeySet } from './UserKeySet'

/** Of the secret's base64, without its last "=". */
const SECRET_LENGTH = 43

/** The sealed key set for the cloud, and the text that opens it: a secret, followed by a signature of both. */
export async function createRecovery(keys: UserKeySet): Promise<{ encryptedData: string; recoveryKey: string }> {
  const secret = await passwordDerivedSecret(createSymmetricKey(), createSymmetricKey())
  const encryptedData = seal(recoveryKeyDatagram, keys, secret)
  const signature = nacl.sign.detached(signedMessage(secret, encryptedData), base64ToBytes(keys.signingPrivateKey))
  return { encryptedData, recoveryKey: secret.slice(0, SECRET_LENGTH) + bytesToBase64(signature) }
}

export function decryptAndVerifyRecovery(encryptedData: string, recoveryKey: string): RecoveryCheck {
  const secret = `${recoveryKey.slice(0, SECRET_LENGTH)}=`
  try {
    const keys = open(recoveryKeyDatagram, encryptedData, secret)
    const signature = base64ToBytes(recoveryKey.slice(SECRET_LENGTH))
    const message = signedMessage(secret, encryptedData)
    return { isValid: nacl.sign.detached.verify(message, signature, base64ToBytes(keys.signingPublicKey)), keys }
  } catch {
    return { isValid: false, keys: null }
  }
}

function signedMessage(secret: string, encryptedData: string): Uint8Array {
  return toBytes(JSON.stringify(['RECOVERY_DATA', 'NO_ADDITIONAL_CONTEXT', `${secret}/${encryptedData}`]))
}
