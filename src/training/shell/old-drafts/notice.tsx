/*
 * Reads the old drafts when it is mounted, and again on focus, on a visibility or storage change
 * and on a press of the button. The result decides what is drawn: nothing for an empty list, a
 * warning when reading failed, otherwise a count whose summary folds out.
 */
import type { ComponentChildren } from 'preact'
import { useEffect, useState } from 'preact/hooks'
import { TextButton } from '../../../kit/ui/controls/button.tsx'
import { hasOpenLayer } from '../../../kit/ui/layers/open-layers.ts'
import { useCovered } from '../../../kit/ui/layers/use-covered.ts'
import { Notice } from '../../../kit/ui/status/notice.tsx'
import { useTraining } from '../../use-training.ts'
import { stopAll } from '../on-change.ts'
import { readLegacyTeamDrafts, summaryLine, trainingRoleAllowed } from './scan.ts'
import './notice.css'

/** Tells of drafts that the phone's team page left behind. Nothing is taken over, sent or deleted from here. */
export function OldDraftsNotice() {
  const { local, page } = useTraining().env
  // A role that is not allowed gives an empty list, so the notice vanishes instead of reporting a
  // failed read.
  const read = () => (trainingRoleAllowed(local) ? readLegacyTeamDrafts(local) : [])
  const [drafts, setDrafts] = useState(read)
  const [open, setOpen] = useState(false)

  function scan(): void {
    if (!page.visible()) return
    setDrafts(read())
    if (!trainingRoleAllowed(local)) setOpen(false)
  }
  // Registered once with the first render's `scan`, which works because it reads no state, only
  // the storage, and sets through stable setters.
  useEffect(
    () => stopAll(page.on('focus', scan), page.on('visibilitychange', scan), local.onChange(scan)),
    [],
  )

  function toggle(): void {
    setOpen(!open)
    scan()
  }

  // A failed read is undefined, fails this comparison and goes on to the warning below.
  if (drafts?.length === 0) return null
  if (!drafts) {
    return (
      <Frame>
        <Notice tone="warn">手机训练登记草稿读取失败，原件仍保留。</Notice>
      </Frame>
    )
  }
  return (
    <Frame>
      <Notice tone="warn" action={<TextButton onPress={toggle}>{open ? '收起摘要' : '查看摘要'}</TextButton>}>
        {`此设备另有 ${drafts.length} 份手机训练登记草稿，尚未转入本训练页；归属待核对。`}
      </Notice>
      {open && (
        <div class="m-card training-draft-summary">
          <p>
            这些草稿的来源、账号和学校归属无法确认；不会自动恢复或提交。请先在原教学电脑核对队伍、名单、日期、课次及原记录。
          </p>
          {drafts.map((draft, index) => (
            <p key={index}>{summaryLine(draft, index + 1)}</p>
          ))}
        </div>
      )}
    </Frame>
  )
}

/**
 * An open layer does not count as a cover while an element marks the training gate as pending.
 */
const isCovered = () => hasOpenLayer() && !document.querySelector('[data-training-gate="pending"]')

/** Under a sheet or dialog it cannot be seen, but keeps its place, so that the page does not jump. */
function Frame({ children }: { children: ComponentChildren }) {
  const covered = useCovered(isCovered)
  return <div class={`m-block training-draft-notice${covered ? ' covered' : ''}`}>{children}</div>
}
