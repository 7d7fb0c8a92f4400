/*
 * Draws what the gate's `view` signal holds: nothing, a save strip, a blocking mask, or a dialog
 * that closing does not dismiss. Reading the signal during rendering subscribes the component, so
 * a new view redraws it without any state kept here. The choice of view belongs to the gate; the
 * buttons only call back into it, and the result of a call returns as the next view.
 */
import { Button } from '../../kit/ui/controls/button.tsx'
import { Dialog } from '../../kit/ui/layers/dialog.tsx'
import { Mask } from '../runtime/overlays/mask.tsx'
import { useTraining } from '../use-training.ts'
import type { VaultStatus } from './vault.ts'
import './gate.css'

/** Neither Escape nor the way back takes the gate away. */
const stay = () => undefined

/** Stands over every page, and lets the teacher at it only while the vault is open. */
export function TrainingStorageGate({ desktop = false }: { desktop?: boolean }) {
  const { gate } = useTraining()
  const view = gate.view.value
  switch (view.kind) {
    case 'nothing':
      return null
    case 'strip':
      return <SaveStrip status={view.status} error={view.error} desktop={desktop} />
    case 'progress':
      return <Mask gate text={view.leaving ? '正在保存并切换…' : '正在读取并保护本机记录，请稍候…'} />
    case 'rescue':
      return <Rescue saving={view.saving} error={view.error} />
    case 'error':
      return (
        <Dialog title="准备本机训练记录" onClose={stay}>
          <p role="alert">{view.error}</p>
          <Button onPress={gate.reload}>重新读取</Button>
          <BackToAccount />
        </Dialog>
      )
  }
}

function SaveStrip({ status, error, desktop }: { status: VaultStatus; error: string; desktop: boolean }) {
  const { gate } = useTraining()
  if (status === 'error') {
    return (
      <div class="vault-strip failed" role="alert">
        <span>{error}；本页记录仍保留，请勿关闭APP。</span>
        <Button look="small" onPress={gate.retrySave}>
          重试保存
        </Button>
      </div>
    )
  }
  // A desktop shows the strip only during a save or after a failed one. The gate hands out a strip
  // only for a ready vault, so `locked` does not arrive here, and a status other than `saving`
  // below means `saved`.
  if (desktop && status !== 'saving') return null
  return (
    <div class={desktop ? 'vault-strip desktop' : 'vault-strip'} role="status">
      {status === 'saving' ? '保存中，请勿关闭' : '已保存到本机'}
    </div>
  )
}

/**
 * Copying stays possible while a save runs or keeps failing; only the retry is disabled meanwhile.
 */
function Rescue({ saving, error }: { saving: boolean; error: string }) {
  const { gate } = useTraining()
  return (
    <Dialog title="授权已失效，已停止计次" onClose={stay}>
      <p>
        本机计时授权已被账号端结束或已过期，新的计次、成绩和考勤提交已全部停止。原记录仍加密保留在本机，尚未确认保存完成，请先重试保存再离开。
      </p>
      {error && (
        <p class="vault-failure" role="alert">
          {error}
        </p>
      )}
      <p role="status">
        {saving ? '保存中，请勿关闭…' : '保存成功后将自动关闭本机记录；之后继续计时需要重新登录取得授权。'}
      </p>
      <Button disabled={saving} onPress={gate.rescue}>
        重试保存
      </Button>
      <Button look="ghost" onPress={gate.copyRecords}>
        复制原记录
      </Button>
      <BackToAccount />
    </Dialog>
  )
}

function BackToAccount() {
  const { host } = useTraining()
  // Without the host's bridge there is no native account page to return to.
  if (!host.hasHostAccountBridge()) return null
  return (
    <Button look="ghost" onPress={host.openNativeAccount}>
      返回账号
    </Button>
  )
}
