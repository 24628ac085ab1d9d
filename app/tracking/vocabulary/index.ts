export * from './TrackingType'
export * from './TrackingAction'
export * from './TrackingActionSource'
export * from './TrackingActionSourceMeta'
