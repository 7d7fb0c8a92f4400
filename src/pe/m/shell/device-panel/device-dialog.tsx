/*
 * Draws the dialog in which a teacher allows, refuses or disables computers. It holds no answers
 * itself: presses go to the panel, which calls the app and changes its signals, and reading their
 * `.value` here draws the dialog again. Each computer's row keeps just one thing of its own, the
 * pending question before disabling.
 */
import { useLayoutEffect, useRef, useState } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { pushLayer } from '../../../../kit/ui/layers/open-layers.ts'
import type { ApprovalBridge, ComputerRequest } from './approval-bridge.ts'
import type { DevicePanel } from './device-panel.ts'
import './device-dialog.css'

export interface DeviceDialogProps {
  panel: DevicePanel
  /**
   * Only the two abilities are read here; calls to the app go through the panel, which discards
   * outdated answers.
   */
  bridge: Pick<ApprovalBridge, 'canReadSaved' | 'canOpenRecords'>
}

/** Stays in the page once it was opened, shown or not. */
export function DeviceDialog({ panel, bridge }: DeviceDialogProps) {
  const dialog = useRef<HTMLDivElement>(null)
  const shown = panel.shown.value
  const locked = panel.locked.value
  const list = panel.list.value
  // What pushLayer returns serves as the effect's cleanup, so it runs when the dialog is hidden or
  // removed.
  useLayoutEffect(
    () => (shown && dialog.current ? pushLayer(dialog.current, panel.close) : undefined),
    [shown, panel],
  )
  // Opening records locks only the list, so refreshing stays possible meanwhile; `run` locks both.
  const mayRefresh = shown && locked !== 'list and refresh'
  // A running operation disables the refresh button, which can cost it the focus. Once it is
  // enabled again it takes the focus, but only if that lies outside the dialog or on the dialog
  // itself; another control inside keeps it.
  useLayoutEffect(() => {
    const now = document.activeElement
    const free = now === dialog.current || !dialog.current?.contains(now)
    if (mayRefresh && free) document.getElementById('pe-device-refresh')?.focus()
  }, [mayRefresh])

  return (
    <div class="pe-device-overlay" hidden={!shown}>
      <div
        class="pe-device-dialog m-block"
        role="dialog"
        aria-modal="true"
        aria-labelledby="pe-device-title"
        tabIndex={-1}
        ref={dialog}
      >
        <div class="pe-device-top m-row">
          <h2 class="m-grow" id="pe-device-title">
            电脑连接
          </h2>
          <Button look="ghost" onPress={panel.close}>
            关闭
          </Button>
        </div>
        <p>先在电脑软件中发起设备连接，核对下面的电脑编号，再允许连接。手机允许后，请回电脑完成确认。</p>
        <p class="pe-device-hint" role="status">
          {panel.hint}
        </p>
        <Button
          look="ghost"
          id="pe-device-refresh"
          disabled={!mayRefresh}
          onPress={() => panel.run('refresh')}
        >
          刷新请求与授权状态
        </Button>
        {(bridge.canReadSaved || bridge.canOpenRecords) && (
          <Button look="ghost" onPress={() => panel.run('saved')}>
            查看本机已授权电脑（可离线）
          </Button>
        )}
        {list?.requests.length === 0 && <p>暂时没有待确认的电脑。请先在电脑软件中发起连接。</p>}
        <div class="m-lanes">
          {list?.requests.map((request) => (
            <Computer
              key={request.requestId}
              request={request}
              panel={panel}
              locked={locked !== 'nothing'}
              canOpenRecords={bridge.canOpenRecords === true}
            />
          ))}
        </div>
      </div>
    </div>
  )
}

/**
 * A status not listed here shows the text asking for a refresh. The own-property check at the
 * lookup keeps a status such as `constructor` from finding an inherited member.
 */
const STATES: Readonly<Record<string, string>> = {
  pending: '请核对电脑编号',
  targetApproved: '手机已允许，等待电脑完成确认',
  approved: '已授权',
}

interface ComputerProps {
  request: ComputerRequest
  panel: DevicePanel
  /**
   * True for both `list` and `list and refresh`.
   */
  locked: boolean
  canOpenRecords: boolean
}

/**
 * Only `pending` offers allow and refuse; every other status, even an unknown one, gets the
 * disable button.
 */
function Computer({ request, panel, locked, canOpenRecords }: ComputerProps) {
  const { requestId, displayId, status, deviceId } = request
  // The first press only asks. Every fresh answer takes the question back.
  const [asked, setAsked] = useState<ComputerRequest>()
  // Compares objects, not ids. Each answer builds new request objects, so after a refresh the same
  // computer, whose row and state survive through its key, must be asked about again.
  const sure = asked === request
  return (
    <div class="pe-device-row">
      <h3>电脑 {displayId}</h3>
      <p>{(Object.hasOwn(STATES, status) && STATES[status]) || '请刷新状态'}</p>
      {status === 'pending' ? (
        <>
          <Button
            look="ghost"
            disabled={locked}
            onPress={() => panel.run('respond', { requestId, decision: 'approve' })}
          >
            允许这台电脑
          </Button>
          <Button
            look="ghost"
            disabled={locked}
            onPress={() => panel.run('respond', { requestId, decision: 'reject' })}
          >
            不是我的电脑，拒绝
          </Button>
        </>
      ) : (
        <Button
          look="ghost"
          disabled={locked}
          onPress={() => (sure ? panel.run('revoke', { deviceId }) : setAsked(request))}
        >
          {sure ? '确认停用' : '停用这台电脑'}
        </Button>
      )}
      {status === 'approved' && canOpenRecords && (
        <Button look="ghost" disabled={locked} onPress={() => panel.openRecords(requestId)}>
          打开现场记录
        </Button>
      )}
    </div>
  )
}
