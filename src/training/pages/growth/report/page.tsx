/*
 * Shows the report page: rings for the whole school, the ranking of improved athletes, and buttons
 * that save or share the same figures as a picture. Screen and picture both work from
 * store.athletes through the functions of figures.ts, so they agree on who has improved. A press
 * goes through hand, which draws the PNG inside write.run and passes it to the chosen delivery,
 * while write.busy disables the buttons and holds up the loading mask.
 */
import { useLayoutEffect } from 'preact/hooks'
import { failureText } from '../../../../kit/text/failure-text.ts'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Card } from '../../../../kit/ui/layout/card.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Badge } from '../../../../kit/ui/status/badge.tsx'
import type { AppFileDelivery } from '../../../page-kit/file-delivery.ts'
import { useSchoolScope } from '../../../page-kit/scope.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useWrite } from '../../../page-kit/use/write.ts'
import { usePageShare } from '../../../runtime/page/life.ts'
import type { Athlete } from '../../../store/state.ts'
import { useTraining } from '../../../use-training.ts'
import { AthleteAvatar } from '../../../widgets/avatars/athlete-avatar.tsx'
import { getPetDisplayName } from '../../../widgets/avatars/pets.ts'
import { EnergyRing } from '../../../widgets/charts/energy-ring.tsx'
import { gainText, growthReportData, rankingOf, schoolFigures } from './figures.ts'
import { reportPicture } from './picture.ts'
import '../growth.css'

export function Report() {
  useRequireAuth()
  const { env, store, files, overlays } = useTraining()
  const scope = useSchoolScope()
  const write = useWrite(scope)
  const athletes = store.athletes.value

  usePageShare(() => ({ title: '成长战报 · 青禾练伴', route: '/packages/report/index' }))
  // The void keeps the promise from being returned, since an effect's return value is taken as its
  // cleanup function. Listing scope fetches again when the school changes.
  useLayoutEffect(() => void store.fetchAthletes(), [store, scope])
  useLoadingMask(write.busy, '生成战报中...')

  // Saving and sharing differ only in the function handed in. It is called bare, without files as
  // its this, so both must work detached from that object.
  async function hand(deliver: AppFileDelivery['exportAppFile']): Promise<void> {
    // An empty list is answered before write.run, so no picture is drawn from it.
    if (scope.current() && athletes.length === 0) return overlays.toast('暂无队员数据')
    const outcome = await write.run(async (current) => {
      // The athletes are those of the render whose button was pressed; the clock is read at the
      // press, so the picture carries that day's date.
      const picture = await reportPicture(growthReportData(athletes, env.clock.now()), devicePixelRatio)
      return deliver(picture, '澜跃成长战报.png', 'image/png', current)
    })
    // Without an outcome nothing is said. Otherwise the coach sees the delivery's own message or
    // the text of the error.
    if (outcome)
      overlays.toast(outcome.ok ? outcome.value.message : failureText(outcome.error, '文件操作失败，请重试'))
  }

  return (
    <div class="m-main">
      <div class="m-row">
        <Badge>战报</Badge>
        <h2 class="m-bigtitle m-grow">成长战报</h2>
        <Badge tone="neutral">{`${athletes.length} 名队员`}</Badge>
      </div>
      <Card title="成长墙">
        <ul class="growth-rings">
          {schoolFigures(athletes).map(({ label, count, share }) => (
            <li key={label}>
              <EnergyRing percent={share} size={86} stroke={10}>
                <span class="m-num">{`${share}%`}</span>
              </EnergyRing>
              <b>{label}</b>
              <small class="m-muted">{`${count} 人`}</small>
            </li>
          ))}
        </ul>
      </Card>
      <Ranking athletes={athletes} loading={store.loading.value} />
      <div class="m-foot growth-foot">
        <Button
          icon="photo_camera"
          busy={write.busy}
          disabled={write.busy}
          onPress={() => hand(files.exportAppFile)}
        >
          生成并保存战报图
        </Button>
        {files.appCanShare() && (
          <Button look="small ghost" disabled={write.busy} onPress={() => hand(files.shareAppFile)}>
            分享战报图
          </Button>
        )}
      </div>
    </div>
  )
}

/** The mask goes with the page's wait, also where the work itself runs on for a school that has been left. */
function useLoadingMask(shown: boolean, text: string): void {
  const { overlays } = useTraining()
  useLayoutEffect(() => {
    // A promise runs its executor at once, so lift is already set when the effect returns it as
    // cleanup. Preact calls it when shown or text changes or the page goes, which resolves the
    // promise the overlay was given. With shown false it stays undefined and there is nothing to
    // clean up.
    let lift: (() => void) | undefined
    if (shown) void overlays.loading(text, new Promise<void>((resolve) => (lift = resolve)))
    return lift
  }, [overlays, shown, text])
}

function Ranking({ athletes, loading }: { athletes: readonly Athlete[]; loading: boolean }) {
  // The full ranking, whereas the picture stops at its top rows.
  const ranking = rankingOf(athletes)
  // Loading changes the words of an empty list only; a refetch leaves a ranking already on screen
  // in place. Athletes without any improvement get a third text.
  const noAthletes = loading ? '加载队员数据...' : '暂无队员数据，先去学员页添加队员吧'
  return (
    <section class="m-block">
      <SectionHead title="突破榜" />
      <p class="m-muted">按主项成绩较起始值的进步比例排序</p>
      <div class="m-lanes">
        {ranking.length === 0 && <p>{athletes.length === 0 ? noAthletes : '暂无突破记录'}</p>}
        {ranking.map(({ athlete, gain }) => (
          <div key={athlete.id}>
            <AthleteAvatar athlete={athlete} size={40} />
            <span class="m-grow">
              {athlete.name}
              <small>
                {athlete.className ||
                  `${getPetDisplayName(athlete.pet.type ?? '')} 等级${athlete.pet.level ?? 1}`}
              </small>
            </span>
            <Badge>{gainText(gain)}</Badge>
          </div>
        ))}
      </div>
    </section>
  )
}
