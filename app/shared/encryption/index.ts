/** All that needs the libraries. Only an account with encryption loads it, by `import()`. */
export * from './accountKeys'
export * from './createEncryptionOperations'
export * from './datagrams'
export * from './keyedDigest'
export * from './recoveryKeys'
export * from './sealedText'
