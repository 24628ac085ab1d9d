export { findBrowser } from './shell/chromium/findBrowser'
export { deploymentOf } from './start/deployment'
export { profileFolder } from './start/profileFolder'
export { startHost } from './start/startHost'
