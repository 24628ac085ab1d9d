export * from './fetchWithinLimits'
export * from './OutsideRequest'
