import { errorText } from '../../../../kit/text/error-text.ts'

const bound = new WeakSet<Element>()

/** Lets the card's refresh button read the configuration and reload the page; a failure stands on the button. */
export function bindRefresh(
  root: ParentNode,
  readConfig: (() => Promise<unknown>) | undefined,
  reload: () => void,
): void {
  const button = root.querySelector<HTMLButtonElement>('[data-act="refresh-scope"]')
  if (!button || bound.has(button)) return
  bound.add(button)
  button.addEventListener('click', async () => {
    button.disabled = true
    button.textContent = '正在刷新…'
    try {
      await readConfig?.()
      reload()
    } catch (failure) {
      const reason = errorText(failure, '连不上电脑')
      button.disabled = false
      button.textContent = `刷新失败：${reason}（点此重试）`
    }
  })
}
