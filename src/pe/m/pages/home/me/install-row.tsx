import type { HomeContext, HomePiece } from '../context.ts'
import { EntryRow } from '../frame/entry-row.tsx'
import { installOffer } from './install-offer.ts'

/** How the pages get onto the phone's home screen; gone once they are there. */
export const InstallRow: HomePiece = ({ home }) => {
  if (installOffer.installed(home.env.app()?.isNative() === true)) return null
  const way = wayOf(home)
  const press = () => {
    if (way.title) void home.hub.sheet(way.title, [{ k: 'known', label: '知道了' }])
    else installOffer.accept()
  }
  return (
    <div class="m-lanes">
      <EntryRow icon="add_to_home_screen" title="添加到手机桌面" note={way.note} onPress={press} />
    </div>
  )
}

/** What the row says and, where the browser has to be told by hand, what a press says. */
function wayOf({ env }: HomeContext): { note: string; title?: string } {
  if (installOffer.available()) return { note: '将澜跃添加到桌面，使用更便捷。' }
  const { protocol, hostname } = env.page.address()
  if (protocol === 'http:' && hostname !== 'localhost' && hostname !== '127.0.0.1') {
    const text = '局域网网页不可直接安装'
    return { note: `${text}；请使用澜跃 APP。`, title: `${text}，请使用澜跃 APP。` }
  }
  const text = '在浏览器菜单中选择“添加到主屏幕”。'
  return { note: `请${text}`, title: text }
}
