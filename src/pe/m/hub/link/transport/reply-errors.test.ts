/*
 * Checks how statuses, codes and client failures become errors, or nothing. The rows call the
 * functions while the table is being built, so an exception there stops the whole file from
 * loading instead of failing one case.
 */
import { expect, test } from 'vitest'
import { appReplyError, browserReplyError, clientError } from './reply-errors.ts'

test.each<[string, Error | undefined, object | undefined]>([
  ['a good reply', appReplyError(204, undefined), undefined],
  ['a refused code, whatever else is said', appReplyError(403, { code: 'X' }), { auth: true, status: 403 }],
  [
    'nobody signed in',
    appReplyError(409, { code: 'HUB_ACCOUNT_REQUIRED' }),
    { computerAccountRequired: true },
  ],
  [
    'a full computer',
    appReplyError(500, { code: 'LOCAL_TRANSFER_QUOTA' }),
    { code: 'LOCAL_TRANSFER_QUOTA', message: expect.stringContaining('电脑暂存已满') },
  ],
  [
    'an unknown fault',
    appReplyError(502, undefined),
    { status: 502, message: '电脑连接失败（502），请检查电脑上的手机登记是否开启' },
  ],
  [
    'newer scores, in a browser',
    browserReplyError(409, { code: 'SCORES_REVISION_CHANGED' }),
    { code: 'SCORES_REVISION_CHANGED', message: '电脑成绩已更新，请重新读取' },
  ],
  ['a redirect', clientError({ code: 'HUB_REDIRECT_REJECTED' }), { code: 'HUB_REDIRECT_REJECTED' }],
  ['nobody there', clientError(new Error('timeout')), undefined],
])('%s', (_, error, expected) => {
  // Only the listed fields are compared, so the 403 row proves `auth` and `status` and leaves the
  // message open. An undefined expectation demands that there be no error.
  if (expected) expect(error).toMatchObject(expected)
  else expect(error).toBeUndefined()
})
