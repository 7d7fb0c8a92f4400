/*
 * Lets a coach record shots by tapping zones of a court, or look at the same zones coloured by
 * shooting percentage. The player chips choose whose shots `useShots` loads and to whom a tap is
 * credited. The switch between the two modes is local to the page and fetches nothing, since the
 * figures are loaded in both. With a match id in the route the shots are those of that match.
 */
import { useState } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Chip, ChipRail } from '../../../../kit/ui/controls/chip.tsx'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useRouteQuery } from '../../../runtime/page/life.ts'
import { PageHead } from '../../../widgets/page-head.tsx'
import { Figures } from '../figures.tsx'
import { type Shots, useShots } from './use-shots.ts'
import { heatBand, SHOT_ZONES } from './zones.ts'
import './shot-chart.css'

export function ShotChart() {
  useRequireAuth()
  // A missing or empty parameter becomes undefined, which `useShots` takes as no match in
  // particular.
  const matchId = useRouteQuery().get('matchId') || undefined
  const shots = useShots(matchId)
  const [heat, setHeat] = useState(false)
  // Stays as chosen after a shot, so a run of hits or misses needs one tap each. It is a number
  // because it is sent as the `made` of the shot.
  const [made, setMade] = useState<0 | 1>(1)
  const { shooter, busy } = shots
  // Read with `??` below, so a true 0 is shown as 0 and only a missing figure as dashes.
  const total = shots.heatmap?.total

  // Undoing needs a player, so its button is disabled for the whole team as well as during a
  // write. The zones stay enabled without a player, and `record` then answers with a hint.
  return (
    <div class="m-main">
      <PageHead label="SHOT CHART" title={matchId ? '投篮热区 · 本场' : '投篮热区'}>
        <Button look="small ghost" onPress={() => setHeat(!heat)}>
          {heat ? '去打点' : '看热力图'}
        </Button>
      </PageHead>
      <ChipRail label="球员">
        <Chip chosen={!shooter} onPress={() => shots.select(undefined)}>
          全队
        </Chip>
        {shots.shooters.map(({ athleteId, name }) => (
          <Chip
            key={athleteId}
            chosen={athleteId === shooter?.athleteId}
            onPress={() => shots.select(athleteId)}
          >
            {name}
          </Chip>
        ))}
      </ChipRail>
      {!heat && (
        <div class="shot-result">
          <Chip chosen={made === 1} onPress={() => setMade(1)}>
            命中
          </Chip>
          <Chip chosen={made === 0} onPress={() => setMade(0)}>
            未中
          </Chip>
          <Button look="small ghost" disabled={!shooter || busy} onPress={shots.undo}>
            {busy ? '处理中' : '撤销上一投'}
          </Button>
        </div>
      )}
      <Court shots={shots} heat={heat} onShot={(zone) => shots.record(zone, made)} />
      <Figures
        figures={{
          出手: total?.att ?? '—',
          命中: total?.made ?? '—',
          命中率: `${total?.pct ?? '--'}%`,
          投篮得分: total?.points ?? '—',
        }}
      />
      <p class="m-muted">
        {heat
          ? `热力图按命中率上色：绿 ≥50%、橙 35-49%、红 <35%；切换球员可看个人${matchId ? '本场' : '历史'}热区，全队为${matchId ? '本场' : '全部在校球员'}合计。`
          : `当前记录对象：${shooter?.name ?? '全队（打点前先选球员）'}。选好命中/未中后点场上分区即记一投，点“撤销上一投”可更正。`}
      </p>
    </div>
  )
}

/**
 * One button for each zone, in the order of `SHOT_ZONES`; the page's stylesheet has to lay them
 * out in that same order. A tap reports the zone's number, not its place in the list.
 */
function Court({ shots, heat, onShot }: { shots: Shots; heat: boolean; onShot(zone: number): void }) {
  return (
    <div class="shot-court" aria-busy={shots.busy}>
      {SHOT_ZONES.map(([zone, label]) => {
        // While recording, or with no figures for the zone, this destructures an empty object:
        // `att` is 0, and neither colour nor count appears. With 3 made of 8 in heat mode the
        // button shows 3/8.
        const { att = 0, made = 0, pct } = (heat && shots.heatmap?.zones[zone]) || {}
        return (
          <button
            key={zone}
            type="button"
            data-band={att > 0 ? heatBand(pct) : undefined}
            disabled={heat}
            onClick={() => onShot(zone)}
          >
            {label}
            {att > 0 && <span class="m-num">{`${made}/${att}`}</span>}
          </button>
        )
      })}
      <i />
    </div>
  )
}
