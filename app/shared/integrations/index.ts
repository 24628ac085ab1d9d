export * from './appleCalendar'
export * from './BaseIntegration'
export * from './feedSource'
export * from './IntegrationStatus'
