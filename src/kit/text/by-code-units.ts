/** Orders texts the same on every device, whatever its language. A missing one comes first. */
export function byCodeUnits(one = '', other = ''): number {
  return one < other ? -1 : Number(one > other)
}
