/*
 * Shows the team's members with their marks and a button that opens the dialog for one of them.
 * Two reads meet here: the records from the correction and the members from `useMembers`, each
 * with its own notice and its own way to read again. The list needs both to have succeeded.
 */
import { failureText } from '../../../../kit/text/failure-text.ts'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Notice, Wait } from '../../../../kit/ui/status/notice.tsx'
import type { Correction } from './session.ts'
import type { Members } from './use-members.ts'
import { handNote, recordLabel } from './words.ts'

export function Rows({ correction, members }: { correction: Correction; members: Members }) {
  // During the first read there are no records and a wait line stands in for the list. During a
  // later one the old list stays, with its buttons disabled. An error hides the list even if older
  // records are held.
  const { value: records, error, loading } = correction.records.value
  const again = (label: string, read: () => unknown) => (
    <Button look="small ghost" onPress={read}>
      {label}
    </Button>
  )
  return (
    <>
      {error && (
        <Notice tone="bad" action={again('重新读取', correction.load)}>
          {failureText(error, '读取失败，请重试')}
        </Notice>
      )}
      {loading && !records && <Wait>正在读取原签到记录…</Wait>}
      {members.lack && <Notice action={again('重新读取队员资料', members.reload)}>{members.lack}</Notice>}
      {records && !members.lack && members.athletes.length === 0 && (
        <Notice>本队当前没有队员，可先到“队员”中添加。</Notice>
      )}
      {records && !error && !members.lack && (
        <ul class="m-lanes">
          {members.athletes.map(({ id, name, className }) => {
            // No record means that nobody has marked this athlete: the button then offers to add a
            // mark instead of changing one.
            const record = records.get(id)
            return (
              <li key={id}>
                <span class="m-grow">
                  <b>{name}</b>
                  <small>{`${className || '未分班'} · ${recordLabel(record)}`}</small>
                  <small>{handNote(record)}</small>
                </span>
                <Button
                  look={record ? 'small ghost' : 'small'}
                  disabled={loading}
                  onPress={() => correction.open(id)}
                >
                  {record ? '修改' : '补签'}
                </Button>
              </li>
            )
          })}
        </ul>
      )}
    </>
  )
}
