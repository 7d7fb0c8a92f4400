/*
 * Lets the coach pick a prepared round to go on with offline, and offers the way back online. A
 * press on a round puts its key into `chosen`, after which the list gives way and the relink
 * button stays.
 */
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Card } from '../../../../../kit/ui/layout/card.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import type { Watch } from '../session.ts'
import type { OfflineRounds } from '../use-offline-rounds.ts'
import { preparedTitle } from '../words.ts'

export function OfflineCard({ offline, watch }: { offline: OfflineRounds; watch: Watch }) {
  // A failed read also leaves `rounds` empty, so the hint about having no prepared rounds is held
  // back while `trouble` has a message.
  const { rounds, chosen, trouble } = offline
  const choosing = chosen.value === ''
  return (
    <Card
      icon="wifi_off"
      title="本机已准备计时"
      note="姓名与计次只保存在本机。联网核对身份后可登记成绩；本机授权过期后需重新登录。"
    >
      {choosing &&
        rounds.map(({ key, draft }) => (
          <Button key={key} onPress={() => (chosen.value = key)}>
            {preparedTitle(draft)}
          </Button>
        ))}
      {choosing && rounds.length === 0 && !trouble.value && (
        <p>没有可离线继续的已准备轮次。请联网选择项目和队员，开始本轮计时后再离线使用。</p>
      )}
      {watch.restored.value && !watch.round.value.prepared && (
        <p>名单还未准备，可继续本机计时和计次；联网核对原队伍后再点姓名登记。</p>
      )}
      <Button look="ghost" disabled={offline.relinking} onPress={offline.relink}>
        联网核对身份
      </Button>
      {trouble.value && <Notice tone="warn">{trouble.value}</Notice>}
    </Card>
  )
}
