/**
 * Runs in the page, on its file input: `input.evaluate(chooseLargeFile, { name: 'a.xlsx', size })`. It makes the file
 * there, as megabytes take longer to the browser than a busy machine waits for them.
 */
export function chooseLargeFile(input: Element, { name, size }: { name: string; size: number }): void {
  const chosen = new DataTransfer()
  chosen.items.add(new File([new Uint8Array(size)], name))
  Object.assign(input, { files: chosen.files })
  input.dispatchEvent(new Event('change', { bubbles: true }))
}
