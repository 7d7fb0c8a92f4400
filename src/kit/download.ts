/** Hands a file to the browser's download, which never tells whether it was kept. Its address lives for `keepMs`. */
export function startDownload(file: Blob, name: string, keepMs: number): void {
  const href = URL.createObjectURL(file)
  const link = Object.assign(document.createElement('a'), { href, download: name })
  try {
    document.body.append(link)
    link.click()
  } finally {
    link.remove()
    setTimeout(() => URL.revokeObjectURL(href), keepMs)
  }
}
