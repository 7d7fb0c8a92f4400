/*
 * Mounts the receipt workflow on a hub with fixed answers, beside buttons for the QR scanner and
 * the device panel. `row` makes a queue entry from a number, `rows` collects 45 of them, and `hub`
 * gives them to the workflow. The scanner's callbacks write to the `said` signal, which sits in
 * the markup itself, so its text updates without rendering `Workshop` again.
 */
import { signal } from '@preact/signals'
import { render } from 'preact'
import { useEffect, useRef } from 'preact/hooks'
import '../../../../../src/kit/ui/page.css'
import { Button } from '../../../../../src/kit/ui/button.tsx'
import { PageHeader } from '../../../../../src/kit/ui/page-header.tsx'
import { HubError } from '../../../../../src/pe/m/hub/hub-error.ts'
import type { QueueSummaryRow } from '../../../../../src/pe/m/hub/records.ts'
import { PEComputerQR } from '../../../../../src/pe/m/pages/connection/qr-scanner/computer-qr.tsx'
import { PE_RECEIPT_WORKFLOW } from '../../../../../src/pe/m/pages/connection/records/receipt-workflow.tsx'
import type { IndexHub } from '../../../../../src/pe/m/pages/connection/records/record-index.ts'
import { peDevicePanel } from '../../../../../src/pe/m/shell/device-panel/device-approval.tsx'

/**
 * The number settles the id, in base 36 padded to eight places (10 ends in 0000000a), and the
 * time, which is that many hours before a fixed start, so higher numbers are older. `changes` is
 * spread last and wins over the defaults. `businessDate` doesn't move with the number.
 */
const row = (n: number, changes: Partial<QueueSummaryRow>): QueueSummaryRow => ({
  qid: `q-mfb4k2-${n.toString(36).padStart(8, '0')}`,
  type: 'classscore',
  at: new Date(Date.UTC(2026, 2, 12, 8, 0) - n * 3_600_000).toISOString(),
  state: 'committed',
  status: '',
  retryMode: '',
  pendingSend: false,
  target: 'current',
  contextAvailable: true,
  classId: 'c503',
  className: '五年级3班',
  peClassId: 'pe-c503',
  batchId: '',
  projects: ['跳绳'],
  studentCount: 42,
  businessDate: '2026-03-12',
  navigationReady: true,
  batchReady: false,
  navigationNote: '将回到本班登记，请核对原批次、日期和项目；此入口不会自动选中原成绩。',
  ...changes,
})

/**
 * The first five carry the special cases; the other 40 are plain rows numbered 6 to 45. Row 1
 * refers to row 9 by id, which works because `row` gives the same id for the same number.
 */
const rows = [
  row(1, {
    state: 'needs',
    retryMode: 'classscore',
    status: '电脑业务入账失败：欧阳雨桐不在五年级3班名单中',
    originalQid: row(9, {}).qid,
  }),
  row(2, { type: 'fitness', state: 'queued', retryMode: 'queue', projects: ['run_50m_s', 'pull_up'] }),
  row(3, { type: 'rollcall', state: 'received', projects: [] }),
  row(4, { type: 'team_attend', target: 'other', state: 'needs', contextAvailable: false }),
  row(5, { type: 'final', state: 'local', target: 'local', navigationReady: false, navigationNote: '' }),
  ...Array.from({ length: 40 }, (_, n) => row(n + 6, {})),
]

const hub: IndexHub = {
  draftScope: () => 'here',
  queueSummary: () => rows,
  // Answers after one second, while the other promises here settle at once.
  verifyNativeAccount: () => new Promise((resolve) => setTimeout(resolve, 1000)),
  flushQueue: async () => 1,
  // Rejects on every call, so a retry through this hub can't succeed.
  retryFailedClassscore: () => Promise.reject(new HubError('暂时连不上教学电脑')),
  refreshReceipts: async () => [],
}

const said = signal('还没有操作')

function Workshop() {
  const place = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // The effect runs once the element exists, and its empty dependency list keeps later renders
    // from mounting the workflow again.
    if (place.current) PE_RECEIPT_WORKFLOW.mount(place.current, { hub }).open()
  }, [])
  const scan = () =>
    PEComputerQR.open(
      (address) => {
        said.value = address
      },
      () => {
        said.value = '已退出扫码'
      },
    )
  return (
    <>
      <PageHeader title="我的登记零件" back={{ href: './kit.html', label: '返回' }} />
      <main class="m-main">
        <div class="m-row two">
          <Button look="small" onPress={scan}>
            扫码连接电脑
          </Button>
          {peDevicePanel && (
            <Button look="small ghost" onPress={peDevicePanel.open}>
              已连接的设备
            </Button>
          )}
        </div>
        <p id="said">{said}</p>
        <div ref={place} />
      </main>
    </>
  )
}

const page = document.getElementById('page')
if (page) render(<Workshop />, page)
