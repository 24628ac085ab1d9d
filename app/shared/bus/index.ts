export * from './messages'
export * from './PendingReplies'
export * from './requests'
export * from './WorkerService'
