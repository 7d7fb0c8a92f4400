/** What is said of a file that is not whole. The libraries complain in English, and about archives. */
export function unreadableText(what = ''): string {
  return `${what}文件无法读取，可能不完整、已损坏或设有密码；请重新保存后再选择`
}
