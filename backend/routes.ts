import { loginRoutes } from './accounts/loginRoutes'
import { providerRoutes } from './accounts/providerRoutes'
import { userRoutes } from './accounts/userRoutes'
import { assistantRoutes } from './assistant/assistantRoutes'
import type { Backend } from './Backend'
import { connectRoutes } from './integrations/connectRoutes'
import { githubProxyRoutes } from './integrations/githubProxyRoutes'
import { googleCalendarRoutes } from './integrations/google/googleCalendarRoutes'
import { linearRoutes } from './integrations/linearRoutes'
import { returnPageRoutes } from './integrations/returnPageRoutes'
import { feedRoutes } from './outside/feedRoutes'
import { quickAddRoutes } from './quickAdd/quickAddRoutes'
import { imageRoutes } from './records/imageRoutes'
import { loaderRoutes } from './records/loaderRoutes'
import { recordRoutes } from './records/recordRoutes'
import { sharingRoutes } from './sharing/sharingRoutes'
import { webRoutes } from './web/webRoutes'
import { jiraProxyRoutes } from './integrations/jiraProxyRoutes'

/** Each adds its routes to the server. Who may call them is settled in `guardRoutes`. */
export const routes: ((backend: Backend) => void)[] = [
  loginRoutes,
  providerRoutes,
  userRoutes,
  recordRoutes,
  loaderRoutes,
  imageRoutes,
  sharingRoutes,
  quickAddRoutes,
  assistantRoutes,
  feedRoutes,
  connectRoutes,
  returnPageRoutes,
  jiraProxyRoutes,
  linearRoutes,
  githubProxyRoutes,
  googleCalendarRoutes,
  webRoutes,
]
