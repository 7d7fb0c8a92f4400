/*
 * Shows the chosen team member as one line and, while `editor.membersOpen` is true, unfolds the
 * team beneath it as a grid of cells. The open state lives in the editor's signal, so other code,
 * such as a stopwatch time that arrives with no member chosen, can unfold the grid too. A tap on a
 * cell asks `editor.selectMember`; when that agrees, the caller's `onChosen` runs and the line
 * scrolls back into view.
 */
import { useEffect, useMemo, useRef } from 'preact/hooks'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { isInjured } from '../../../../team/statuses.ts'
import { EntryControls } from '../../../score-entry/controls/entry-controls.tsx'
import { type Member, memberById, memberName, memberNumber } from '../opening/teams.ts'
import { MemberFace } from '../screen/member-face.tsx'
import type { TeamSession } from '../session.ts'

interface Props {
  session: TeamSession
  displayName(name: string): string
  onChosen(): void
}

/** Whose result it is; a tap unfolds the team. */
export function MemberPicker({ session, displayName, onChosen }: Props) {
  const { editor } = session
  const { team } = session.sheet.value
  const line = useRef<HTMLButtonElement>(null)
  const open = editor.membersOpen.value
  const chosen = memberById(team, editor.list.value.selectedMemberId)
  // Puts the members under the field names that `EntryControls` is given, and carries each
  // `member` along, so that a cell gets the team's own object back for the `member === chosen`
  // comparison.
  const students = useMemo(
    () =>
      team.members.map((member) => ({
        student_uid: member.member_id,
        name: member.name,
        student_number: member.number,
        member,
      })),
    [team],
  )
  // Runs after the grid has been rendered: the line goes to the top and leaves the screen below it
  // to the team.
  useEffect(() => {
    if (open) line.current?.scrollIntoView({ block: 'start' })
  }, [open])

  const choose = (member: Member) => {
    // After a refusal there is no callback and no scrolling from here.
    if (!editor.selectMember(member)) return
    onChosen()
    // The team has folded away under the finger: the editor comes back into view.
    session.env.clock.frame(() => line.current?.scrollIntoView({ block: 'center' }))
  }
  const toggle = () => {
    editor.membersOpen.value = !open
  }
  return (
    <>
      <button type="button" class="team-member" ref={line} aria-expanded={open} onClick={toggle}>
        <small>运动员</small>
        <b class="m-grow">
          {chosen ? `${memberNumber(chosen)} ${displayName(chosen.name)}` : '请选择运动员'}
        </b>
        <Icon name="expand_more" />
      </button>
      {open && (
        <section class="m-block" aria-label="选择运动员">
          <EntryControls students={students}>
            {(found) => (
              <div class="m-stus">
                {found.map(({ member }) => (
                  <Cell
                    key={member.member_id}
                    member={member}
                    chosen={member === chosen}
                    onPress={() => choose(member)}
                  />
                ))}
              </div>
            )}
          </EntryControls>
        </section>
      )}
    </>
  )
}

interface CellProps {
  member: Member
  chosen: boolean
  onPress(): void
}

function Cell({ member, chosen, onPress }: CellProps) {
  // Injury changes the look and the word, but the button stays enabled: whether the tap counts is
  // for `editor.selectMember` to say.
  const [look, word] = isInjured(member) ? ['off', '伤病'] : ['', '']
  return (
    <button
      type="button"
      class={`m-stu ${look}`}
      aria-label={`选择 ${memberName(member)}`}
      aria-pressed={chosen}
      onClick={onPress}
    >
      <MemberFace member={member} word={word} />
    </button>
  )
}
