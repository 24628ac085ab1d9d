export * from './ImportProgress'
export * from './VaultImporter'
export * from './WatchEventProcessor'
