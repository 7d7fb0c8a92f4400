/** Fails when neither the clipboard nor the old copy command takes the text. */
export async function copyText(text: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text)
  } catch {
    if (!copyFromField(text)) throw new Error('复制未完成，请重试')
  }
}

function copyFromField(value: string): boolean {
  const field = Object.assign(document.createElement('textarea'), { value, readOnly: true })
  field.style.cssText = 'position: fixed; top: 0; left: -10000px'
  document.body.append(field)
  try {
    field.select()
    return document.execCommand('copy')
  } catch {
    return false
  } finally {
    field.remove()
  }
}
