import type { KeyPair } from '../../encryption/UserKeySet'
import type { Request } from '../requests'

/** `encryptionKey` is the record's own key, sealed to the user's pair; `encryptedData` its fields under that key. */
export interface SealedRecord {
  encryptionKey?: string | null
  encryptedData?: string | null
}

type Texts<Data> = { data: Data; keys: KeyPair }
/** `type` names a datagram. */
type Records<Data> = Texts<Data> & { type: string }

/** Lists are answered in their order. The keys come with each request. */
export interface EncryptionRequests {
  'encrypt symmetric': Request<Records<SealedRecord>, string>
  'decrypt symmetric': Request<Records<SealedRecord>, SealedRecord>
  /** A record without a key comes back as it is. */
  'encrypt symmetric bulk': Request<Records<SealedRecord[]>, (string | SealedRecord)[]>
  /** So does one that is not sealed, or cannot be opened. */
  'decrypt symmetric bulk': Request<Records<SealedRecord[]>, SealedRecord[]>
  'encrypt asymmetric': Request<Texts<string>, string>
  'decrypt asymmetric': Request<Texts<string>, string>
  'encrypt asymmetric bulk': Request<Texts<string[]>, string[]>
  'decrypt asymmetric bulk': Request<Texts<string[]>, string[]>
}
