import { AppleCalendarIntegration } from './apple/AppleCalendarIntegration'
import { ICSIntegration } from './feeds/ICSIntegration'
import { GithubIntegration } from './github/GithubIntegration'
import { GoogleCalendarIntegration } from './google/GoogleCalendarIntegration'
import type { IntegrationContext } from './IntegrationContext'
import { LinearIntegration } from './linear/LinearIntegration'
import type { Runner } from './Runner'
import { JiraProcessor } from './jira/JiraProcessor'

/** One runner for each type of integration. */
export function createRunners(context: IntegrationContext): Runner[] {
  return [
    new ICSIntegration(context),
    new AppleCalendarIntegration(context),
    new JiraProcessor(context),
    new GoogleCalendarIntegration(context),
    new GithubIntegration(context),
    new LinearIntegration(context),
  ]
}
