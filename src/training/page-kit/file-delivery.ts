/*
 * Hands a file to the teacher through the app's plugin or, outside the app, through a share sheet
 * or a download. Saving and sharing run the same steps with a different `Way`: check the scope,
 * make the file, check its size, then take one of the two routes. A cancellation on either route
 * becomes an ordinary result, while other failures reach the caller.
 */
import { toBase64 } from '../../kit/bytes/encodings.ts'
import type { Env } from '../../kit/env/env.ts'
import { fieldsOf } from '../../kit/plain-data.ts'
import type { Current } from '../identity/people.ts'
import type { Device } from '../runtime/device/device.ts'

interface Delivery {
  status: 'saved' | 'share-opened' | 'download-started' | 'cancelled'
  /** For the teacher. */
  message: string
}

/** Fails, in words for the teacher, when the file is too large, is not taken, or `current` no longer holds. */
type Deliver = (
  content: string | Blob,
  fileName: string,
  mimeType: string,
  current?: Current,
) => Promise<Delivery>

export interface AppFileDelivery {
  exportAppFile: Deliver
  /** Through a share sheet where there is one. */
  shareAppFile: Deliver
  /** Whether the phone app has a share panel to offer. */
  appCanShare(): boolean
}

type Way = 'save' | 'share'
type AppFiles = Partial<
  Record<Way, (file: { base64: string; fileName: string; mimeType: string }) => Promise<unknown>>
>

/**
 * 12,582,912 bytes, and a file of exactly that size still passes. In base64 it grows by a third,
 * to 16,777,216 characters.
 */
export const LARGEST_FILE_BYTES = 12 * 1024 * 1024

/**
 * `confirmation` names the field that must be true in the plugin's reply before `done` is
 * returned.
 */
const APP_WAYS = {
  save: {
    confirmation: 'saved',
    unconfirmed: '系统尚未确认保存，请核对后重试',
    done: { status: 'saved', message: '文件已保存' },
  },
  share: {
    confirmation: 'opened',
    unconfirmed: '分享面板未打开，请重试',
    done: { status: 'share-opened', message: '已打开系统分享，请自行选择接收方' },
  },
} as const

export function createFileDelivery(
  env: Pick<Env, 'app'>,
  device: Pick<Device, 'canShare' | 'share' | 'download'>,
): AppFileDelivery {
  // Looked up on each call, not once at creation. The cast checks nothing, so callers test for the
  // method first.
  const appFiles = () => env.app()?.plugins['AppFiles'] as AppFiles | undefined

  async function throughApp(way: Way, file: File, current: Current): Promise<Delivery> {
    const plugin = appFiles()
    if (!plugin?.[way]) throw new Error('当前 APP 未包含此文件功能，请更新 APP 后重试')
    const bytes = new Uint8Array(await file.arrayBuffer())
    // Reading the bytes takes time in which the account may change, so this asks again just before
    // the file leaves.
    assertCurrent(current)
    const reply = await plugin[way]({ base64: toBase64(bytes), fileName: file.name, mimeType: file.type })
    const { confirmation, unconfirmed, done } = APP_WAYS[way]
    // Only a literal `true` counts: a reply of `{}` fails even though the call itself succeeded.
    if (fieldsOf(reply)[confirmation] !== true) throw new Error(unconfirmed)
    return done
  }

  async function throughBrowser(way: Way, file: File): Promise<Delivery> {
    // An export never opens the share sheet; a share that the device cannot take falls through to
    // the download.
    if (way === 'share' && device.canShare(file)) {
      await device.share(file)
      return { status: 'share-opened', message: '已交由系统分享' }
    }
    device.download(file)
    return {
      status: 'download-started',
      message: way === 'share' ? '已发起下载，可从文件管理器分享' : '已发起文件下载',
    }
  }

  const deliver =
    (way: Way): Deliver =>
    async (content, fileName, mimeType, current = () => true) => {
      assertCurrent(current)
      // Cuts from the first semicolon, so `text/csv;charset=utf-8` becomes `text/csv`. Text is
      // encoded as UTF-8 here, which makes `size` a count of bytes, not characters.
      const file = new File([content], fileName, { type: mimeType.replace(/\s*;.*/, '') })
      if (file.size > LARGEST_FILE_BYTES) throw new Error('文件超过 12 MB，请缩小导出范围')
      try {
        // Without this `await` a rejection would pass by the `catch`, and a cancellation would
        // surface as an error.
        return await (env.app()?.isNative() ? throughApp(way, file, current) : throughBrowser(way, file))
      } catch (error) {
        const { code, name } = fieldsOf(error)
        if (code !== 'CANCELLED' && name !== 'AbortError') throw error
        return { status: 'cancelled', message: '已取消' }
      }
    }

  return {
    exportAppFile: deliver('save'),
    shareAppFile: deliver('share'),
    appCanShare: () => appFiles()?.share !== undefined,
  }
}

function assertCurrent(current: Current): void {
  if (!current()) throw new Error('账号或学校已变化，请重新生成文件')
}
