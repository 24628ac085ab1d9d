// `answerQuickadd` is left out: it would bring the large parser to everybody.
export * from './localAssistant'
export * from './NlpService'
export * from './normalizeQuickAddResult'
export * from './parseQuickAddText'
export type * from './QuickAddResult'
