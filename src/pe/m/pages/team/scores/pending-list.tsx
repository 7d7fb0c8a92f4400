/*
 * Lists the results that wait to be sent for the shown event, and above them the members who have
 * none yet. Both parts read the same editor list and the sheet's team, so a result that is added
 * leaves the fold and appears as a row in one update. A tap on a row asks `editor.correct`, and
 * `onCorrect` follows if that agrees.
 */
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import { isInjured } from '../../../../team/statuses.ts'
import { memberById, memberNumber } from '../opening/teams.ts'
import type { TeamSession } from '../session.ts'
import { rowIndexOf } from './editor.ts'
import { listedValue } from './values.ts'

/** The shown event's results that wait to be sent; a tap corrects one. */
export function PendingList({ session, onCorrect }: { session: TeamSession; onCorrect(): void }) {
  const { team, task } = session.sheet.value
  const { pending, editingIndex } = session.editor.list.value
  return (
    <section class="m-block" id="pending">
      <SectionHead title="待提交">{pending.length > 0 && <span>已选 {pending.length} 人</span>}</SectionHead>
      <p class="m-muted">本机草稿 · 提交后{task ? '交给电脑核对本次任务' : session.channel.words.route}</p>
      <NotListed session={session} />
      {pending.length === 0 && <p class="m-muted">录入成绩后会显示在这里</p>}
      <div class="m-lanes">
        {pending.map((row, index) => {
          // A row outlives its member's place in the team: if the id isn't found, the name stored
          // in the row is shown, and its position stands in for the number, so the first row gets
          // 1.
          const member = memberById(team, row.member_id)
          const name = member?.name ?? row.name
          return (
            <button
              key={row.member_id}
              type="button"
              class={index === editingIndex ? 'm-now' : ''}
              aria-label={`更正 ${name}`}
              onClick={() => session.editor.correct(index) && onCorrect()}
            >
              <span class="m-num">{member ? memberNumber(member) : index + 1}</span>
              <span class="m-grow">{name}</span>
              <b class="m-num team-value">{listedValue(row.rawInput, session.work.value.event)}</b>
              <span aria-hidden="true">›</span>
            </button>
          )
        })}
      </div>
    </section>
  )
}

/**
 * A reminder to look for forgotten results; it doesn't hold up sending. Empty fields are left out
 * of the text, so a member without a class reads '7 张三'. With nobody missing, or an empty team,
 * the fold disappears.
 */
function NotListed({ session }: { session: TeamSession }) {
  const list = session.editor.list.value
  const missing = session.sheet.value.team.members
    .filter((member) => !isInjured(member) && rowIndexOf(list, member.member_id) < 0)
    .map(({ number, name, class_text }) => [number, name, class_text].filter(Boolean).join(' '))
  if (missing.length === 0) return null
  return (
    <details class="m-fold">
      <summary>
        本次清单外 {missing.length} 人 · 核对漏记
        <Icon name="expand_more" />
      </summary>
      <p>{missing.join('、')}。已排除伤病队员，往次提交请查原记录。</p>
    </details>
  )
}
