import type { SrpChallenge, SrpClient, SrpVerifier } from './SrpClient'

export type { SrpChallenge, SrpClient, SrpVerifier }

/** Few sessions set a password; the code for it is loaded by those that do. */
export async function createSrpClient(username: string, password: string): Promise<SrpClient> {
  const { SrpClient } = await import('./SrpClient')
  return new SrpClient(username, password)
}

/** What the account service keeps in place of a password. */
export async function createSrpVerifier(username: string, password: string): Promise<SrpVerifier> {
  return (await createSrpClient(username, password)).createVerifier()
}
