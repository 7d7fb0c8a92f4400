/*
 * Publishes an `open` function for the computer panel if the app has provided its bridge;
 * otherwise nothing is published. The panel and its dialog are made on the first call and kept, so
 * later calls reopen the same ones.
 */
import { render } from 'preact'
import { publish, published } from '../../../../kit/publish.ts'
import type { ApprovalBridge } from './approval-bridge.ts'
import { DeviceDialog } from './device-dialog.tsx'
import { createDevicePanel, type DevicePanel } from './device-panel.ts'

const bridge = published<ApprovalBridge>('peDeviceApproval')

/** Lets the teacher allow and disable computers. Only there when the app can do it. */
export const peDevicePanel = bridge && publish('peDevicePanel', Object.freeze({ open: opener(bridge) }))

function opener(approval: ApprovalBridge): () => void {
  let panel: DevicePanel | undefined
  return () => {
    // A second render would leave two dialogs with the same element ids.
    if (!panel) {
      panel = createDevicePanel(approval)
      const place = document.body.appendChild(document.createElement('div'))
      render(<DeviceDialog panel={panel} bridge={approval} />, place)
    }
    panel.open()
  }
}
