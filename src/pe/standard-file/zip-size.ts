/** How much an importer lets an archive unpack to, and what it says of one that it refuses. */
export interface ZipLimits {
  entries: number
  bytes: number
  refusals: {
    noArchive: string
    brokenDirectory: string
    tooManyEntries: string
    tooLarge: string
  }
}

const END = { signature: 0x06054b50, length: 22, longestComment: 0xffff }
const ENTRY = { signature: 0x02014b50, length: 46 }
const ZIP64 = 0xffffffff

/** Whether the readers would unpack a file, whatever its name says. No text begins so. */
export function isZip([p, k, next = 0xff]: Uint8Array): boolean {
  return p === 0x50 && k === 0x4b && next < 9
}

/** Throws unless the archive's directory promises few and small files. Nothing is unpacked for it. */
export function checkZipSize(file: Uint8Array, { entries: most, bytes, refusals }: ZipLimits): void {
  const view = new DataView(file.buffer, file.byteOffset, file.byteLength)
  const short = (at: number) => view.getUint16(at, true)
  const long = (at: number) => view.getUint32(at, true)

  let end = view.byteLength - END.length
  const earliest = Math.max(0, end - END.longestComment)
  while (end >= earliest && long(end) !== END.signature) end--
  if (end < earliest) throw new Error(refusals.noArchive)

  const entries = short(end + 10)
  let at = long(end + 16)
  if (entries > most || at === ZIP64) throw new Error(refusals.tooManyEntries)

  let unpacked = 0
  for (let entry = 0; entry < entries; entry++) {
    if (at + ENTRY.length > view.byteLength || long(at) !== ENTRY.signature) {
      throw new Error(refusals.brokenDirectory)
    }
    unpacked += long(at + 24)
    if (unpacked > bytes) throw new Error(refusals.tooLarge)
    at += ENTRY.length + short(at + 28) + short(at + 30) + short(at + 32)
  }
}
