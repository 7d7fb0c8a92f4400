import { Avatar } from '../../../../../kit/ui/avatar.tsx'
import { type Member, memberName, memberNumber } from '../opening/teams.ts'

/** What stands in a member's cell. The cloud gives the class in the number's place, which is no figure. */
export function MemberFace({ member, word }: { member: Member; word: string }) {
  const number = memberNumber(member)
  return (
    <>
      <Avatar name={memberName(member)} />
      <b>{member.name}</b>
      <small>
        <span class={/^\d+$/.test(number) ? 'm-num' : ''}>{number}</span> {word}
      </small>
    </>
  )
}
