export * from './SerialQueue'
export * from './keyedDebounce'
export * from './rafThrottle'
export * from './jitter'
