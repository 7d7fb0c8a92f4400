/** Whether every piece of the query stands somewhere in these words. An empty query fits everything. */
export function matches(query: string, ...words: readonly (string | undefined)[]): boolean {
  const text = words.filter(Boolean).join(' ').toLowerCase()
  return query
    .toLowerCase()
    .split(/\s+/)
    .every((piece) => text.includes(piece))
}
