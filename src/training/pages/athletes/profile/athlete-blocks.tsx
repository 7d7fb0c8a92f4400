/*
 * Renders the blocks of an athlete's profile: header with status, status chips, attendance and
 * best result, and the coach's comment. The athlete and the session come in as props, while role
 * and score thresholds are read from shared state. Changes go out through `changeStatus` and
 * `saveComment` of the session, and its `writing` signal tells the blocks which of the two is
 * being saved.
 */
import { entryOf } from '../../../../kit/plain-data.ts'
import { Button, TextButton } from '../../../../kit/ui/controls/button.tsx'
import { Chip } from '../../../../kit/ui/controls/chip.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Badge } from '../../../../kit/ui/status/badge.tsx'
import type { AthleteDto } from '../../../api/endpoints/athletes.ts'
import { classLabel } from '../../../catalogue/class-labels.ts'
import { formatScore, gradeOf } from '../../../catalogue/scores.ts'
import { EVENT_UNITS } from '../../../catalogue/sports.ts'
import { eventLabel, getSubEvents } from '../../../catalogue/sub-events.ts'
import { isManager, useSchoolRole } from '../../../page-kit/role.ts'
import { useTraining, useTrainingStore } from '../../../use-training.ts'
import { EnergyRing } from '../../../widgets/charts/energy-ring.tsx'
import { Heading } from '../../../widgets/form/heading.tsx'
import { TextField } from '../../../widgets/form/text-field.tsx'
import { STATUSES } from '../statuses.ts'
import type { AthleteProfile } from './profile.ts'
import type { ProfileSession } from './session.ts'

interface BlockProps {
  athlete: AthleteDto
  session: ProfileSession
}

/**
 * An athlete whose status is not among these three sees no chip chosen, though its description
 * still appears if `STATUSES` has one.
 */
const OFFERED_STATUSES = ['active', 'injured', 'leave'] as const

/**
 * Keyed by the result of `gradeOf`, so a new grade there needs an entry here.
 */
const GRADES = {
  excellent: { label: '优秀', tone: 'good' },
  pass: { label: '达标', tone: undefined },
  fail: { label: '待提升', tone: 'warn' },
} as const

/**
 * A missing or empty status counts as active, both in the header and among the chips.
 */
const statusOf = ({ status }: AthleteDto) => status || 'active'
/**
 * An event without a unit in the table is formatted with an empty one.
 */
const inEventUnit = ({ event }: AthleteDto, score: number) => formatScore(score, EVENT_UNITS[event] ?? '')

export function Header({ athlete }: { athlete: AthleteDto }) {
  const { navigation } = useTraining()
  // A status outside the table gives nothing, and then no badge is drawn; the same goes for one
  // without a headline.
  const status = entryOf(STATUSES, statusOf(athlete))
  // The id is encoded because it becomes a query value, where a character such as `&` would cut it
  // short.
  const scores = `/packages/athleteScores/index?athleteId=${encodeURIComponent(athlete.id)}`
  return (
    <div>
      <Heading caption="学员档案" title={athlete.name}>
        <Button look="small" onPress={() => navigation.navigateTraining(scores)}>
          录入成绩
        </Button>
      </Heading>
      <p class="m-muted">
        {`${classLabel(athlete)} · 主项 ${eventLabel(athlete.event)} · 初始 ${inEventUnit(athlete, athlete.initialScore)}`}
      </p>
      {status?.headline && <Badge tone={status.tone}>{status.headline}</Badge>}
    </div>
  )
}

/**
 * A chip is disabled for users who are not managers, for the status already set, and for all three
 * while a status is being written. That last rule keeps a second change from starting before the
 * first is done. A comment being saved does not block them.
 */
export function StatusChoice({ athlete, session }: BlockProps) {
  const manager = isManager(useSchoolRole())
  const present = statusOf(athlete)
  return (
    <section class="m-block">
      <SectionHead title="训练状态" />
      <div class="training-chips" data-columns="3">
        {OFFERED_STATUSES.map((status) => (
          <Chip
            key={status}
            chosen={status === present}
            disabled={!manager || status === present || session.writing.value === 'status'}
            onPress={() => session.changeStatus(status)}
          >
            {STATUSES[status].label}
          </Chip>
        ))}
      </div>
      <p class="m-muted">
        {entryOf(STATUSES, present)?.description}
        {!manager && '（状态由学校管理员或创建人调整）'}
      </p>
    </section>
  )
}

/**
 * Shows this month's attendance beside the best result in the main event. The two are independent:
 * an athlete without a best still gets the ring, with a placeholder text in place of the score.
 */
export function Standing({ profile: { athlete, monthStats } }: { profile: AthleteProfile }) {
  const thresholds = useTrainingStore().scoreThresholds.value
  // The first sub-event stands for the whole event when the best is graded. An event with none
  // leaves this undefined, and no grade is shown.
  const [mainItem] = getSubEvents(athlete.event)
  const { pb } = athlete
  // Compares with null and not for truth, so a best of 0 is still handed to `gradeOf`. Without a
  // best or a main item the value is falsy and the badge is left out.
  const grade = pb != null && mainItem && gradeOf(mainItem.key, pb, thresholds)
  return (
    <section class="m-card athlete-standing">
      <EnergyRing percent={monthStats.rate} size={116}>
        <b class="m-num">{`${monthStats.rate}%`}</b>
        <small>本月出勤</small>
      </EnergyRing>
      <div class="m-block">
        <small>主项个人最好</small>
        <b class="m-num">{pb == null ? '暂无' : inEventUnit(athlete, pb)}</b>
        <p class="athlete-tags">
          {grade && <Badge tone={GRADES[grade].tone}>{GRADES[grade].label}</Badge>}
          <small>{`连胜 ${athlete.combo ?? 0}`}</small>
          <small>{`${athlete.petType ?? ''} 等级${athlete.petLevel ?? 1}`}</small>
        </p>
      </div>
    </section>
  )
}

/**
 * The draft in `session.comment` also decides the mode: undefined shows the saved comment with its
 * edit button, any text shows the field. Editing starts from a copy of the saved comment, or from
 * an empty text if there is none, which still opens the field.
 */
export function CoachComment({ athlete, session: { comment, writing, saveComment } }: BlockProps) {
  const text = comment.value
  // Only a comment being written disables the save button; a status change leaves it usable.
  const saving = writing.value === 'comment'
  return (
    <section class="m-block">
      <SectionHead title="教练点评">
        {text === undefined && (
          <TextButton onPress={() => (comment.value = athlete.coachComment ?? '')}>编辑</TextButton>
        )}
      </SectionHead>
      {text === undefined ? (
        <p class="m-card">{athlete.coachComment || '暂无点评，点右上「编辑」添加一句话反馈（家长端可见）'}</p>
      ) : (
        <div class="m-row">
          <TextField
            bare
            label="教练点评"
            placeholder="一句话点评（家长端可见）"
            maxLength={255}
            value={text}
            onType={(typed) => (comment.value = typed)}
            onConfirm={saveComment}
          />
          <Button look="small" disabled={saving} onPress={saveComment}>
            {saving ? '保存中…' : '保存'}
          </Button>
        </div>
      )}
    </section>
  )
}
