/*
 * Defines how each kind of value becomes bytes before it is sealed, and a value again after it is
 * opened. rawDatagram writes JSON as UTF-8, compressed wraps that in gzip, and recordDatagram
 * first narrows a record to its sealed fields. The constants below combine these for records, key
 * sets and what stays on the device.
 */
import { gunzipSync, gzipSync } from 'fflate'
import { pick } from 'lodash-es'
import { toBytes } from '../bytes'
import { DatagramType, sealedFieldsOf } from './DatagramType'
import type { UserKeySet } from './UserKeySet'

/** One kind of sealed value. */
export interface Datagram<Value = object> {
  type: string
  version: string
  /** The versions that can be opened. */
  accepts: RegExp
  serialize(value: Value): Uint8Array
  deserialize(body: Uint8Array): Value
}

function rawDatagram<Value>(type: string, version = '0.1.0', accepts = /^0\.1\.\d+$/): Datagram<Value> {
  // Runs while the module loads, so a version that does not fit its pattern fails at once and not
  // when a sealed value is opened.
  if (!accepts.test(version)) throw new Error(`The datagram ${type} would not accept its own version`)
  return {
    type,
    version,
    accepts,
    serialize: value => toBytes(JSON.stringify(value)),
    deserialize: body => JSON.parse(new TextDecoder().decode(body)) as Value,
  }
}

function compressed<Value>(raw: Datagram<Value>): Datagram<Value> {
  // With mtime 0 the gzip header holds no time, so equal values give equal bytes.
  return {
    ...raw,
    // A page is sealed with every save, and higher levels gain little on prose.
    serialize: value => gzipSync(raw.serialize(value), { level: 1, mtime: 0 }),
    deserialize: body => raw.deserialize(gunzipSync(body)),
  }
}

/** That of integrations takes whatever it is given. */
function recordDatagram(type: DatagramType): Datagram {
  const whole = compressed(rawDatagram<object>(type, '1.0.0', /1.0.*/))
  if (type === DatagramType.INTEGRATION) return whole
  // A view with id, name and definition is sealed as name and definition alone. Opening gives back
  // just these, so the other fields have to come from the record itself.
  return { ...whole, serialize: record => whole.serialize(pick(record, sealedFieldsOf[type])) }
}

/**
 * NONE gets no datagram, so asking a registry filled from this list for it throws.
 */
export const recordDatagrams = Object.values(DatagramType)
  .filter(type => type !== DatagramType.NONE)
  .map(recordDatagram)

export const userPrivateKeysDatagram = compressed(rawDatagram<UserKeySet>('userPrivateKeys'))
/**
 * Not compressed, unlike the key set above, so the two formats cannot be read in place of each
 * other.
 */
export const recoveryKeyDatagram = rawDatagram<UserKeySet>('velnor://datagram/recoveryKey')

// These never leave the device.
export const sessionDatagram = rawDatagram<{ hkdf?: string }>('velnor://datagram/session')
export const deviceDatagram = rawDatagram<{ sessionKey: string }>('velnor://datagram/device')
export const formerKeysDatagram = rawDatagram<UserKeySet[]>('velnor://datagram/formerKeys')
export const unsavedEditDatagram = rawDatagram<object>('velnor://datagram/unsavedEdit')
