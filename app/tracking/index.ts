export * from './vocabulary'
export * from './TrackingService'
export * from './TrackAction'
