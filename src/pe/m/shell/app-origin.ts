/** Whether a page comes from the phone app's own files, and not from a computer. */
export function isAppOrigin({ protocol, hostname, port }: URL): boolean {
  return hostname === 'localhost' && port === '' && protocol !== 'http:'
}
