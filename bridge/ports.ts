/** What the thread that serves one port has to know. */
export interface PortHandOver {
  name: string
  secret: string
}

export const portWorkerPath = '/port-worker.js'

/** A port's own connection to the host says by its address what it is for. */
export const portsPath = '/ports/'
