/**
 * Reads a ZIP file's own tables only: finds the end record, follows it to the central directory,
 * and adds up the unpacked sizes stated there.
 */
const END = { signature: 0x06054b50, length: 22, longestComment: 0xffff }
const ENTRY = { signature: 0x02014b50, length: 46 }
const ZIP64 = 0xffffffff
const MOST_ENTRIES = 200
const MOST_UNPACKED = 16 * 1024 * 1024

/** Throws unless the archive's directory promises few and small files. Nothing is unpacked for it. */
export function checkZipSize(content: ArrayBuffer): void {
  const view = new DataView(content)
  const short = (at: number) => view.getUint16(at, true)
  const long = (at: number) => view.getUint32(at, true)

  // The search runs backwards because a comment may follow the end record. A file of 10 bytes
  // gives -12, below earliest 0, and is refused unread.
  let end = view.byteLength - END.length
  const earliest = Math.max(0, end - END.longestComment)
  while (end >= earliest && long(end) !== END.signature) end--
  if (end < earliest) throw new Error('压缩文件结构异常，请重新导出名单')

  const entries = short(end + 10)
  let at = long(end + 16)
  if (entries > MOST_ENTRIES || at === ZIP64) throw new Error('文件内容过多，请拆分名单')

  let unpacked = 0
  for (let entry = 0; entry < entries; entry++) {
    if (at + ENTRY.length > view.byteLength || long(at) !== ENTRY.signature) {
      throw new Error('压缩文件目录异常，请重新导出名单')
    }
    // A size kept in ZIP64 fields stands here as 0xffffffff, which alone passes the limit.
    unpacked += long(at + 24)
    if (unpacked > MOST_UNPACKED) throw new Error('解压后的名单文件超过 16 MB，请拆分后导入')
    at += ENTRY.length + short(at + 28) + short(at + 30) + short(at + 32)
  }
}
