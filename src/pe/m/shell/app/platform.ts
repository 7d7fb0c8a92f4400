import { CLOUD_API } from '../../../../kit/cloud-api.ts'
import type { AppShell } from '../../../../kit/env/app-shell.ts'
import { fieldsOf } from '../../../../kit/plain-data.ts'
import { publish } from '../../../../kit/publish.ts'

type AppPlatform = 'web' | 'android' | 'ios' | 'harmony' | 'unknown'

/** What the app says of itself. `build` counts up with each version. */
export interface AppInfo {
  version?: string | undefined
  build?: string | number | undefined
}

export interface UpdateOffer {
  version: string
  notes: string
  url: string
}

/** Where the newest Android version is told of. */
export const UPDATE_MANIFEST = new URL('/static/pe/app-manifest.json', CLOUD_API).href

const HINTS: Partial<Record<AppPlatform, string>> = {
  ios: 'iPhone 版请通过原安装渠道更新；当前为开发测试工程，尚未发布正式版本。',
  harmony: '鸿蒙版请通过原安装渠道更新；当前为开发测试工程，尚未发布正式版本。',
  web: '网页版无需下载安装包，重新打开页面即可加载当前网页版本。',
}

/** Which app the page runs in, and whether there is a newer one. */
export const PE_APP_PLATFORM = publish('PE_APP_PLATFORM', {
  platform(shell: Partial<AppShell> | null | undefined): AppPlatform {
    if (!shell?.isNative?.()) return 'web'
    const name = shell.platform?.()
    return name === 'android' || name === 'ios' || name === 'harmony' ? name : 'unknown'
  },

  updateHint: (platform: AppPlatform): string =>
    HINTS[platform] ?? '暂不支持此安装渠道检查更新，请联系提供安装包的老师。',

  /** Null when the installed version is the newest. Throws what the teacher is told when that cannot be known. */
  androidUpdate(manifest: unknown, info: AppInfo | null | undefined): UpdateOffer | null {
    const build = Number(info?.build)
    if (!isVersionCode(build)) throw new Error('未取得 APP 版本，请稍后再试')
    const { versionCode, versionName, notes, apkUrl } = fieldsOf(manifest)
    if (!isVersionCode(versionCode)) throw new Error('更新信息无效')
    if (versionCode <= build) return null
    return {
      version: String(versionName || versionCode),
      notes: String(notes ?? ''),
      url: packageAddress(apkUrl),
    }
  },
})

function isVersionCode(value: unknown): value is number {
  return typeof value === 'number' && Number.isSafeInteger(value) && value > 0
}

/** The phone installs what lies there: it has to come from the cloud's own host, unaltered on its way. */
function packageAddress(value: unknown): string {
  const url = parseAddress(value)
  const own =
    url?.protocol === 'https:' && url.host === new URL(CLOUD_API).host && !url.username && !url.password
  if (!url || !own || !url.pathname.endsWith('.apk')) throw new Error('安装包地址无效')
  return url.href
}

function parseAddress(value: unknown): URL | undefined {
  try {
    return new URL(String(value))
  } catch {
    return undefined
  }
}
