/** A request to a service that allows no browser to ask it. */
export interface OutsideRequest {
  /** http or https. */
  url: string
  method?: string
  headers?: Record<string, string>
  body?: string | Uint8Array<ArrayBuffer>
  /** Of the answer, unpacked. */
  maxBytes?: number
  /** Milliseconds until the whole answer is there. */
  timeout?: number
}

export type OutsideFailure = 'address' | 'unreachable' | 'certificate' | 'timeout' | 'too large'

/** Any status is an answer. Without one the status is -1, and `failure` tells why. */
export interface OutsideAnswer {
  status: number
  statusText: string
  /** By their names in small letters. */
  headers: Record<string, string>
  body: Uint8Array
  failure?: OutsideFailure
}

export const outsideLimits = { maxBytes: 32 * 2 ** 20, timeout: 30_000 }

export function failedAnswer(failure: OutsideFailure): OutsideAnswer {
  return { status: -1, statusText: failure, headers: {}, body: new Uint8Array(), failure }
}
