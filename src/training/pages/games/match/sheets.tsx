/*
 * Shows the two sheets a coach opens during a match: one counts a player's stats up or down, the
 * other adds athletes to a side. Neither changes the match record itself. Taps go to the session,
 * which reads the match again afterwards, and the new numbers come back through the props. Only
 * the picks of athletes not yet added are kept here.
 */
import { useState } from 'preact/hooks'
import { entryOf } from '../../../../kit/plain-data.ts'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../kit/ui/icon.tsx'
import { Sheet } from '../../../../kit/ui/layers/sheet.tsx'
import type { MatchMember, MatchRecord, MatchSide } from '../../../api/endpoints/matches.ts'
import { useTrainingStore } from '../../../use-training.ts'
import { Switch } from '../../../widgets/switch.tsx'
import { detailStatButtons } from '../stat-labels.ts'
import { SIDES } from './box-score.ts'
import type { MatchSession } from './session.ts'

interface StatSheetProps {
  match: MatchRecord
  session: MatchSession
  member: MatchMember
  onClose(): void
}

interface AddSheetProps {
  match: MatchRecord
  session: MatchSession
  /** None while the sheet is closed; the picks outlast that. */
  side: MatchSide | undefined
  /**
   * Another side moves the open sheet to it and keeps the picks; undefined closes the sheet.
   */
  onSide(side: MatchSide | undefined): void
}

const SIDE_OPTIONS = SIDES.map((key) => ({ key, label: `${key}队` }))

export function StatSheet({ match, session, member: { athleteId, name, stats }, onClose }: StatSheetProps) {
  // Any status other than 'live' locks both recording and undoing.
  const ended = match.status !== 'live'
  return (
    <Sheet title={`${name} · 记数据`} cancel="关闭" onClose={onClose}>
      <p class="m-sheet-hint">点统计项 +1，点下方“撤销”减去最近一笔</p>
      <div class="match-stats">
        {detailStatButtons(match).map(({ key, label }) => {
          // A stat without an entry counts as 0, which also locks its undo button.
          const count = entryOf(stats, key) ?? 0
          return (
            <div key={key}>
              <button type="button" disabled={ended} onClick={() => session.record(athleteId, key)}>
                <span class="m-num">{count}</span>
                {label}
              </button>
              <button
                type="button"
                disabled={ended || count < 1}
                onClick={() => session.undo(athleteId, key)}
              >
                {`撤销${label}`}
              </button>
            </div>
          )
        })}
      </div>
    </Sheet>
  )
}

export function AddSheet({ match, session, side, onSide }: AddSheetProps) {
  const { athletes } = useTrainingStore()
  // This state must stay above the early return: hooks have to run on each render, and the picks
  // survive a closed sheet only while the parent keeps the component mounted.
  const [picks, setPicks] = useState<readonly string[]>([])
  if (!side) return null
  // An athlete on either side is left out. A match without a member list offers everyone.
  const candidates = athletes.value.filter(
    ({ id }) => !match.members?.some(({ athleteId }) => athleteId === id),
  )
  // A new pick goes to the end, and players are sent in that order. With a and b picked, tapping a
  // twice gives b, a.
  const toggle = (id: string) =>
    setPicks(picks.includes(id) ? picks.filter((other) => other !== id) : [...picks, id])

  // After a failure the sheet stays open with its picks. After success they are cleared by hand,
  // because closing alone would keep them for the next opening.
  async function add(to: MatchSide): Promise<void> {
    if (!(await session.addPlayers(picks, to))) return
    setPicks([])
    onSide(undefined)
  }

  return (
    <Sheet title={`加入 ${side} 队（${picks.length} 已选）`} cancel="关闭" onClose={() => onSide(undefined)}>
      <div class="m-block">
        <Switch options={SIDE_OPTIONS} chosen={side} onChoose={onSide} />
        <div class="m-lanes match-candidates">
          {candidates.length === 0 && <p class="m-muted">学员都已在本场名单</p>}
          {candidates.map(({ id, name, className }) => (
            <button key={id} type="button" aria-pressed={picks.includes(id)} onClick={() => toggle(id)}>
              <span class="m-grow">{name}</span>
              <span class="m-muted">{className || '未分班'}</span>
              <Icon name={picks.includes(id) ? 'check_circle' : 'radio_button_unchecked'} />
            </button>
          ))}
        </div>
        <Button disabled={picks.length === 0} busy={session.adding.value} onPress={() => add(side)}>
          {`确认加入 ${side} 队（${picks.length}）`}
        </Button>
      </div>
    </Sheet>
  )
}
