export * from './escapeHtml'
export * from './readPageHtml'
export * from './schema'
export * from './writePageHtml'
