export const IntegrationStatus = { SLEEP: 'sleep', QUEUED: 'queued', PROCESSING: 'processing', ERROR: 'error' } as const
export type IntegrationStatus = (typeof IntegrationStatus)[keyof typeof IntegrationStatus]

/** Whether the service accepts the stored credentials. */
export const IntegrationAuthStatus = { AUTHORIZED: 'authorized', UNAUTHORIZED: 'unauthorized' } as const
export type IntegrationAuthStatus = (typeof IntegrationAuthStatus)[keyof typeof IntegrationAuthStatus]
