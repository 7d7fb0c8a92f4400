/*
 * Offers the button that saves a story, or the way to sign in when no teacher is known. The press
 * goes to the shared history, whose `busy` and `outcome` come back to the button and the notice
 * below it.
 */
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import type { Story } from '../findings.ts'
import type { Session } from '../session.ts'
import type { Shown } from '../shown.ts'
import { SignInNotice } from '../sources/sign-in-notice.tsx'
import { Said } from './history-list.tsx'

interface SaveReportProps {
  session: Session
  shown: Shown
  story: Story
  children: string
}

export function SaveReport({ session: { teacher, history }, shown, story, children }: SaveReportProps) {
  // While the teacher is still being checked, the button already shows; the store checks the
  // identity again on saving.
  if (teacher.value === 'none')
    return <SignInNotice>报告按教师和学校保存，登录后才能保存和导出。</SignInNotice>
  return (
    <>
      <Button icon="save" busy={history.busy.value} onPress={() => history.save(story, shown)}>
        {children}
      </Button>
      <Said history={history} about={story} />
    </>
  )
}
