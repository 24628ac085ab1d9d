/** Under these a My Day tab keeps where its timeline stood. */
export const timelineKeys = {
  start: 'my-day-timeline-start',
  end: 'my-day-timeline-end',
  offset: 'my-day-timeline-offset',
} as const
