/**
 * What the system's script runner is given to reach EventKit. Its first argument names the call; the answer is JSON.
 * `setNotificationPath` runs on, and touches the file whenever a calendar changes.
 */
export const helperScript = `
ObjC.import('EventKit')
ObjC.import('AppKit')

const EVENTS = 0
const store = $.EKEventStore.alloc.init
const plain = value => ObjC.unwrap(value) ?? null
const listOf = array => ObjC.unwrap(array) ?? []
const momentOf = date => Math.round(date.timeIntervalSince1970 * 1000)
const wait = seconds => $.NSRunLoop.currentRunLoop.runUntilDate($.NSDate.dateWithTimeIntervalSinceNow(seconds))

function colorOf(calendar) {
  const color = calendar.color.colorUsingColorSpace($.NSColorSpace.sRGBColorSpace)
  if (color.isNil()) return null
  const channels = [color.redComponent, color.greenComponent, color.blueComponent]
  return '#' + channels.map(share => Math.round(share * 255).toString(16).padStart(2, '0')).join('')
}

function toAttendee(person) {
  return {
    email: (plain(person.URL.absoluteString) ?? '').replace(/^mailto:/i, ''),
    displayName: plain(person.name) ?? undefined,
    responseStatus: { 2: 'accepted', 3: 'declined', 4: 'tentative' }[Number(person.participantStatus)] ?? 'needsAction',
    isCurrentUser: Boolean(person.isCurrentUser),
  }
}

function toEvent(event) {
  return {
    id: plain(event.calendarItemIdentifier),
    calendarId: plain(event.calendar.calendarIdentifier),
    title: plain(event.title),
    notes: plain(event.notes),
    location: plain(event.location),
    url: event.URL.isNil() ? null : plain(event.URL.absoluteString),
    isAllDay: Boolean(event.isAllDay),
    start: momentOf(event.startDate),
    end: momentOf(event.endDate),
    occurrence: event.hasRecurrenceRules || event.isDetached ? momentOf(event.occurrenceDate) : null,
    isCancelled: Number(event.status) === 3,
    attendees: listOf(event.attendees).map(toAttendee),
  }
}

function dayFromToday(days) {
  const day = new Date()
  day.setHours(0, 0, 0, 0)
  day.setDate(day.getDate() + days)
  return $.NSDate.dateWithTimeIntervalSince1970(day.getTime() / 1000)
}

const calls = {
  getAuthorizationStatus: () => Number($.EKEventStore.authorizationStatusForEntityType(EVENTS)),

  getCalendars: () =>
    listOf(store.calendarsForEntityType(EVENTS)).map(calendar => ({
      id: plain(calendar.calendarIdentifier),
      name: plain(calendar.title),
      color: colorOf(calendar),
    })),

  getEvents(from, to) {
    const found = new Map()
    // The system answers with the events of four years at most, so it is asked for a thousand days at a time.
    for (let first = Number(from); first <= Number(to); first += 1000) {
      const end = dayFromToday(Math.min(first + 1000, Number(to) + 1))
      const within = store.predicateForEventsWithStartDateEndDateCalendars(dayFromToday(first), end, $())
      for (const event of listOf(store.eventsMatchingPredicate(within)).map(toEvent)) {
        found.set(event.id + event.occurrence, event)
      }
    }
    return [...found.values()]
  },

  requestAccess() {
    let answer = null
    const take = (granted, error) => (answer = { granted: granted ? 1 : 0, error: Number(error?.code ?? 0) || 0 })
    if (store.respondsToSelector('requestFullAccessToEventsWithCompletion:')) {
      store.requestFullAccessToEventsWithCompletion(take)
    } else store.requestAccessToEntityTypeCompletion(EVENTS, take)
    while (!answer) wait(0.2)
    return answer
  },

  setNotificationPath(path) {
    const touch = () => $(String(Date.now())).writeToFileAtomicallyEncodingError(path, false, $.NSUTF8StringEncoding, null)
    const center = $.NSNotificationCenter.defaultCenter
    center.addObserverForNameObjectQueueUsingBlock('EKEventStoreChangedNotification', store, $.NSOperationQueue.mainQueue, touch)
    // When its parent is process 1, the application has ended, even if it was killed. Then this script ends too.
    ObjC.import('unistd')
    while ($.getppid() !== 1) wait(5)
  },
}

function run([name, ...values]) {
  return JSON.stringify(calls[name](...values))
}
`
