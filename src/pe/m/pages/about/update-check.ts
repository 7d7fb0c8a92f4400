import type { Env } from '../../../../kit/env/env.ts'
import { errorText } from '../../../../kit/text/error-text.ts'
import { type AppInfo, PE_APP_PLATFORM, UPDATE_MANIFEST, type UpdateOffer } from '../../shell/app/platform.ts'

interface AppPlugin {
  getInfo?(): Promise<AppInfo>
}

/** What the app says of itself; nothing in a browser, or when it keeps it to itself. */
export async function readAppInfo({ app }: Pick<Env, 'app'>): Promise<AppInfo | undefined> {
  const shell = app()
  if (!shell || PE_APP_PLATFORM.platform(shell) === 'web') return undefined
  try {
    return await (shell.plugins['App'] as AppPlugin | undefined)?.getInfo?.()
  } catch {
    return undefined
  }
}

export function versionText({ app }: Pick<Env, 'app'>, info: AppInfo | undefined): string {
  if (info) return `APP ${info.version ?? ''}（${info.build ?? ''}）`
  return PE_APP_PLATFORM.platform(app()) === 'web' ? '网页版' : 'APP'
}

/** What came of a check: a newer version to install, or a word on why there is none. */
export type CheckOutcome = { offer: UpdateOffer } | { message: string }

/** Only the Android app is told of newer versions; all others learn where theirs come from. */
export async function checkForUpdate(
  { app, fetch }: Pick<Env, 'app' | 'fetch'>,
  info: Promise<AppInfo | undefined>,
): Promise<CheckOutcome> {
  const platform = PE_APP_PLATFORM.platform(app())
  if (platform !== 'android') return { message: PE_APP_PLATFORM.updateHint(platform) }
  try {
    const known = await info
    const reply = await fetch(UPDATE_MANIFEST, { cache: 'no-store' })
    if (!reply.ok) return { message: '暂无更新源或网络不可用，请稍后重试' }
    const offer = PE_APP_PLATFORM.androidUpdate(await reply.json().catch(() => null), known)
    return offer ? { offer } : { message: '当前已是最新版本' }
  } catch (error) {
    // Browsers tell of a failed request in their own words, and always as this kind of error.
    if (error instanceof TypeError) return { message: '连不上服务器，请检查网络后重试' }
    return { message: errorText(error, '出错了，请稍后重试') }
  }
}
