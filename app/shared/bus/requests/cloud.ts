import type { Request } from '../requests'

/** Every remote call ends in a status; -1 and null data when it did not get through. */
export interface CloudResponse<Data = unknown> {
  status: number
  statusText?: string
  data: Data | null
}

interface CloudCall {
  entity: string
  payload: unknown
  callerContext?: string
}

/** The cloud service starts with the bus alone; its other operations join this table with what they do. */
export interface CloudRequests {
  'cloud retrieve': Request<CloudCall, CloudResponse>
  'cloud delete': Request<CloudCall, CloudResponse>
  'cloud websockets intialize': Request<unknown, void>
}
