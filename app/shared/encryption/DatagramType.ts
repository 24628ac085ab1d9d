/** The kinds of sealed records. */
export const DatagramType = {
  DOCUMENT: 'datagram:document',
  VIEW: 'datagram:view',
  INTEGRATION: 'datagram:integration',
  FOLDER: 'datagram:folder',
  IMAGE_OBJECT: 'datagram:image-object',
  IMAGE_DATA: 'datagram:image',
  VERSION: 'datagram:version',
  EVENT: 'datagram:event',
  TASK: 'datagram:task',
  NONE: 'none',
} as const
/**
 * The union of the values, not of the names: IMAGE_DATA is `datagram:image` here. It follows the
 * object above through `as const`; without that it would widen to plain string. The record below
 * is keyed by it, so a new kind does not compile until its sealed fields are listed, even if the
 * list is empty as for NONE.
 */
export type DatagramType = (typeof DatagramType)[keyof typeof DatagramType]

/** What is sealed of each kind. Ids, order, flags and times stay in the clear. */
export const sealedFieldsOf: Record<DatagramType, readonly string[]> = {
  [DatagramType.DOCUMENT]: ['content', 'title', 'start', 'end', 'mdContent', 'clip', 'yamlHeader', 'shownEvents'],
  [DatagramType.VIEW]: ['name', 'definition'],
  [DatagramType.INTEGRATION]: ['data'],
  [DatagramType.FOLDER]: ['name', 'mdContent'],
  [DatagramType.IMAGE_OBJECT]: ['name'],
  [DatagramType.IMAGE_DATA]: ['data'],
  [DatagramType.VERSION]: ['content'],
  [DatagramType.EVENT]: [
    ...['summary', 'description', 'mdContent', 'location', 'attendees', 'organizer', 'creator'],
    ...['attachments', 'conferenceData', 'hangoutLink', 'htmlLink'],
  ],
  [DatagramType.TASK]: ['text', 'description', 'mdContent'],
  [DatagramType.NONE]: [],
}
