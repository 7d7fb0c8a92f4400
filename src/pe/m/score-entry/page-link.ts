/** The address of a phone page with those values that are not empty. */
export function pageLink(page: string, query: Readonly<Record<string, string | undefined>> = {}): string {
  const values = Object.entries(query).flatMap(([name, value]) =>
    value ? [`${name}=${encodeURIComponent(value)}`] : [],
  )
  return `${page}.html${values.length ? `?${values.join('&')}` : ''}`
}
