export * from './operations'
export * from './kinds'
export * from './colors'
export * from './limits'
