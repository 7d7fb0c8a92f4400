/*
 * Checks what `androidUpdate` makes of an update manifest and the installed app's info: an offer,
 * null when nothing is newer, or an error with the text for the teacher. Each row changes a few
 * fields of one valid manifest.
 */
import { expect, it } from 'vitest'
import { CLOUD_API } from '../../../../kit/cloud-api.ts'
import { PE_APP_PLATFORM } from './platform.ts'

/**
 * The build may be text and is converted to 12; the manifest's `versionCode` has to be a real
 * number, as a row below shows.
 */
const installed = { version: '1.0.0', build: '12' }
const newest = { versionCode: 13, versionName: '1.1', notes: '更快', apkUrl: `${CLOUD_API}/app/pe.apk?v=13` }
const at = (apkUrl: string) => ({ apkUrl })
const host = new URL(CLOUD_API).host

// Versions are compared before the address is checked, so the same version gives null whatever its
// address. The ".apk" ending is looked for in the path alone, which lets "?v=13" through, and in
// lower case only.
it.each<[string, object, object | null, unknown]>([
  ['a newer version', {}, installed, { version: '1.1', notes: '更快', url: newest.apkUrl }],
  [
    'one without a name',
    { versionName: undefined, notes: undefined },
    installed,
    { version: '13', notes: '', url: newest.apkUrl },
  ],
  ['the same version', { versionCode: 12, apkUrl: '' }, installed, null],
  ['an unknown app', {}, null, '未取得 APP 版本，请稍后再试'],
  ['a number as text', { versionCode: '13' }, installed, '更新信息无效'],
  ['another host', at('https://elsewhere.example/pe.apk'), installed, '安装包地址无效'],
  ['an open connection', at(`http://${host}/pe.apk`), installed, '安装包地址无效'],
  ['another port', at(`https://${host}:8443/pe.apk`), installed, '安装包地址无效'],
  ['a name before the host', at(`https://me@${host}/pe.apk`), installed, '安装包地址无效'],
  ['another kind of file', at(`https://${host}/pe.APK`), installed, '安装包地址无效'],
  ['no address', at('pe.apk'), installed, '安装包地址无效'],
])('%s', (_, manifest, info, expected) => {
  // Kept as a function, so that `toThrow` can call it and catch the error itself.
  const check = () => PE_APP_PLATFORM.androidUpdate({ ...newest, ...manifest }, info)
  if (typeof expected === 'string') expect(check).toThrow(expected)
  else expect(check()).toEqual(expected)
})
