/*
 * Builds the hub's services and chrome and sets up one roll-call page to try them on. The order
 * counts: the services need the environment, the chrome needs both, and the shell has to be in the
 * page before its row, message line and failure box can be looked up. What the user does is
 * reported through `say`, which writes to the message line.
 */
import '../../../../../src/kit/ui/page.css'
import { browserEnv } from '../../../../../src/kit/env/browser-env.ts'
import { createChrome } from '../../../../../src/pe/m/hub/chrome/create-chrome.ts'
import { createStatePill } from '../../../../../src/pe/m/hub/chrome/state-pill.ts'
import { createServices } from '../../../../../src/pe/m/hub/create-services.ts'
import { HubError } from '../../../../../src/pe/m/hub/hub-error.ts'

const env = browserEnv()
const hub = createServices(env, (services) => createStatePill(document, services))
const chrome = createChrome(env, document, hub)

/** One record that never got away, and one that the computer refused. */
function putSamples(): void {
  // Shared by both records, so that they carry the scope and destination this hub itself reports.
  const place = {
    type: 'class_note',
    ownerScope: hub.scope.stored(),
    destination: hub.connection.destination(),
  }
  const held = { ...place, qid: 'q-held', data: {}, at: '2026-01-05T08:00:00Z', queueOrder: 1 }
  const refused = {
    ...place,
    qid: 'q-refused',
    state: 'failed',
    reason: '学生不在名单',
    updatedAt: held.at,
  }
  // The key ends in the record's own `qid`; the two have to stay equal.
  env.local.set('pe-m-queue-item:q-held', JSON.stringify(held))
  env.local.set('pe-m-business-receipt:q-refused', JSON.stringify(refused))
}

const body = `
  <div class="m-lanes">
    <button type="button" id="row"><span class="m-grow">李明 <small>长按改状态</small></span></button>
  </div>
  <p id="last" class="m-muted">还没有操作</p>
  <div id="failure"></div>
  ${chrome.empty('clipboard', '暂无近期登记', '完成一次登记后，可在这里回看。')}`

const page = document.getElementById('page')
if (page) page.innerHTML = chrome.shell('rollcall', '🏃 课堂点名', body)

const last = document.getElementById('last')
const say = (text: string) => {
  if (last) last.textContent = text
}
const row = document.getElementById('row')
row?.addEventListener('click', () => say('点了'))
if (row) {
  chrome.press(row, async () => {
    const picked = await chrome.sheet('李明', [
      { k: 'late', label: '迟到' },
      { k: 'leave', label: '请假', hint: '要写原因' },
      { k: 'remove', label: '删除', tone: 'bad' },
    ])
    // A sheet that ends without a choice gives a nullish value: the line then says 取消 and no snack
    // bar follows.
    say(`选了 ${picked ?? '取消'}`)
    if (picked) chrome.snack('已改状态', { onClick: () => say('撤销了') })
  })
}
chrome.handleAuthError(document.getElementById('failure'))(
  new HubError('配对码已过期，请在电脑端重新获取连接地址', { auth: true }),
)
putSamples()
// Comes after `putSamples`, so both records are already stored when the chrome starts.
chrome.mountChrome({ autoSend: false })
