/** The keys under which a My Day tab remembers how its timeline was scrolled. */
export const timelineKeys = {
  start: 'my-day-timeline-start',
  end: 'my-day-timeline-end',
  offset: 'my-day-timeline-offset',
} as const
