/** Archives and some disks keep whole seconds alone, which many files share. */
export function hasOwnTime(time: number): boolean {
  return time % 1000 !== 0
}
