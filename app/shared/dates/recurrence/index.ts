export * from './taskOccurrences'
export * from './eventOccurrences'
export { recurrenceText } from './recurrenceText'
export { shiftDateObjectToLocalDay } from './shiftDateObject'
