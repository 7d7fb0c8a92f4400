/*
 * Lets someone whose password was accepted choose the school to enter. The list, the busy flag and
 * the hint come from the school step's state, and the card draws nothing while that state is
 * empty. Teachers can also create a school or join one by code, through two small forms that
 * differ in their texts, length limit and callback. Parents with no school get a notice instead.
 */
import { useState } from 'preact/hooks'
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { ListRow } from '../../../../../kit/ui/layout/list-row.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import type { PasswordAuth } from '../password/auth.ts'
import { LONGEST_SCHOOL_NAME, type LoginSchool } from '../password/school-step.ts'
import { Form, MessageLine, useReveal } from './pieces.tsx'

export function SchoolCard({ password: { school, navigate } }: { password: PasswordAuth }) {
  // The cause does not change, so the scroll happens once, when the card is mounted. The hook has
  // to stand above the early return, since hooks must run in the same order on every render.
  const place = useReveal<HTMLElement>(true)
  if (!school.state.value) return null
  const { role, schools, note, busy, hint } = school.state.value
  return (
    <section class="m-block" id="pw-school" ref={place}>
      <h2 class="m-bigtitle">
        选择学校<small>{note}</small>
      </h2>
      {role === 'parent' && schools.length === 0 && (
        <Notice tone="warn">
          账号尚无可进入的学校，请联系老师核对孩子邀请码；已有旧账号可通过人工核验恢复。
        </Notice>
      )}
      <div class="m-lanes">
        {schools.map((offered) => (
          <ListRow key={offered.schoolId} icon="school" title={titleOf(offered)}>
            <Button look="small" disabled={busy} onPress={() => school.select(offered)}>
              进入
            </Button>
          </ListRow>
        ))}
      </div>
      {role === 'teacher' && (
        <>
          {schools.length > 0 && <p class="m-muted account-or">或</p>}
          <OtherSchool
            hint="新学校名称（创建并成为管理员）"
            longest={LONGEST_SCHOOL_NAME}
            action="创建学校"
            busy={busy}
            onChoose={school.create}
          />
          <OtherSchool
            hint="学校邀请码（加入已有学校）"
            longest={16}
            action="按邀请码加入"
            busy={busy}
            onChoose={school.join}
          />
        </>
      )}
      <MessageLine id="pw-school-hint" message={hint} />
      <div class="account-links">
        <TextButton onPress={() => navigate('login')}>返回登录</TextButton>
      </div>
    </section>
  )
}

function titleOf({ schoolId, name, roleWord }: LoginSchool): string {
  // An empty name falls back to the id: s1 without a name and with the role word 管理员 reads "学校 s1
  // · 管理员".
  const school = name || `学校 ${schoolId}`
  return roleWord ? `${school} · ${roleWord}` : school
}

interface OtherSchoolProps {
  hint: string
  /**
   * Becomes the input's maxLength, which counts UTF-16 units and not bytes.
   */
  longest: number
  action: string
  busy: boolean
  onChoose: (typed: string) => void
}

function OtherSchool({ hint, longest, action, busy, onChoose }: OtherSchoolProps) {
  // Each of the two forms keeps its own text, so a school name does not turn up in the field for
  // the code. The text is handed on just as typed, without trimming or checks.
  const [typed, setTyped] = useState('')
  return (
    <Form onSubmit={() => onChoose(typed)}>
      <input
        class="m-input"
        aria-label={hint}
        placeholder={hint}
        maxLength={longest}
        autocomplete="off"
        value={typed}
        onInput={(event) => setTyped(event.currentTarget.value)}
      />
      <Button look="small ghost" disabled={busy} onPress={() => onChoose(typed)}>
        {action}
      </Button>
    </Form>
  )
}
