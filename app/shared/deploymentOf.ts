import { chatServiceOf } from './assistant/chatService'
import type { RuntimeConfig } from './config'

/** The addresses of the services behind the application. Without them it works on this machine alone. */
export function deploymentOf(environment: Record<string, string | undefined>): Partial<RuntimeConfig> {
  return {
    baseUrl: environment['VELNOR_BASE_URL']?.replace(/(?<!\/)\/+$/, ''),
    githubApiUrl: environment['VELNOR_GITHUB_API_URL'],
    feBaseUrl: environment['VELNOR_WEB_URL'] ?? '',
    trackingUrl: environment['VELNOR_TRACKING_V1_URL'] ?? '',
    jiraApiUrl: environment['VELNOR_JIRA_API_URL'],
    linearApiUrl: environment['VELNOR_LINEAR_API_URL'],
    crashReportUrl: environment['VELNOR_CRASH_REPORT_URL'],
    trackingUrlV2: environment['VELNOR_TRACKING_URL'] ?? '',
    cookieDomain: environment['VELNOR_COOKIE_DOMAIN'],
    chatService: chatServiceOf(environment),
    supportEmail: environment['VELNOR_SUPPORT_EMAIL'],
    helpAddresses: {
      whatsNew: environment['VELNOR_WHATS_NEW_URL'],
      userGuide: environment['VELNOR_USER_GUIDE_URL'],
      cloud: environment['VELNOR_CLOUD_GUIDE_URL'],
      calendarGuide: environment['VELNOR_CALENDAR_GUIDE_URL'],
      githubGuide: environment['VELNOR_GITHUB_GUIDE_URL'],
      linearGuide: environment['VELNOR_LINEAR_GUIDE_URL'],
      discord: environment['VELNOR_DISCORD_URL'],
      jiraGuide: environment['VELNOR_JIRA_GUIDE_URL'],
      twitter: environment['VELNOR_TWITTER_URL'],
      roadmap: environment['VELNOR_ROADMAP_URL'],
      website: environment['VELNOR_WEBSITE_URL'],
      download: environment['VELNOR_DOWNLOAD_URL'],
      assistantGuide: environment['VELNOR_ASSISTANT_GUIDE_URL'],
      assistantPrivacy: environment['VELNOR_ASSISTANT_PRIVACY_URL'],
      googleCalendarSettings: environment['VELNOR_GOOGLE_CALENDAR_SETTINGS_URL'],
    },
  }
}
