/** Of what is dropped, only this carries something. */
export function isDataTransfer(event: Event | null | undefined): event is DragEvent & { dataTransfer: DataTransfer } {
  return event instanceof DragEvent && event.dataTransfer !== null
}
