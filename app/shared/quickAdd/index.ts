export * from './NlpService'
export * from './normalizeQuickAddResult'
export * from './parseQuickAddText'
export type * from './QuickAddResult'
