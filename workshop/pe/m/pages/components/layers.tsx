/*
 * Opens a sheet, a dialog or a snack bar and writes how it ended beside the heading. `open` names
 * the layer that is up, and a layer is rendered just while its name is set. Their callbacks go
 * through `finish`, so the outcome is recorded and the layer removed together.
 */
import { useState } from 'preact/hooks'
import { Button } from '../../../../../src/kit/ui/controls/button.tsx'
import { Dialog } from '../../../../../src/kit/ui/layers/dialog.tsx'
import { Sheet } from '../../../../../src/kit/ui/layers/sheet.tsx'
import { SnackBar } from '../../../../../src/kit/ui/layers/snack-bar.tsx'
import { SectionHead } from '../../../../../src/kit/ui/layout/section-head.tsx'

const actions = [
  { key: 'late', label: '标迟到', hint: '橙格，提交时计迟到' },
  { key: 'watch', label: '见习登记', hint: '到场但不参练（如特异体质/伤病），填原因' },
  { key: 'remove', label: '删掉这条成绩', hint: '多按的计次', bad: true },
]

export function Layers() {
  // One value instead of three flags, so two of these layers can't be open at once; undefined
  // means none is.
  const [open, setOpen] = useState<'sheet' | 'dialog' | 'snack'>()
  const [last, setLast] = useState('还没有选')
  const close = () => setOpen(undefined)
  // Preact batches both updates into one render. `word` is shown unchanged, so the sheet's
  // `onPick` decides its own text. In the dialog the cancel button and `onClose` give the same
  // word and can't be told apart afterwards.
  const finish = (word: string) => {
    setLast(word)
    close()
  }
  return (
    <section class="m-block">
      <SectionHead title="浮层">
        <span class="m-muted" id="last">
          {last}
        </span>
      </SectionHead>
      <div class="m-row two">
        <Button look="ghost" id="open-sheet" onPress={() => setOpen('sheet')}>
          打开选单
        </Button>
        <Button look="ghost" id="open-dialog" onPress={() => setOpen('dialog')}>
          打开对话框
        </Button>
      </div>
      <Button look="ghost" id="open-snack" onPress={() => setOpen('snack')}>
        删除一条成绩
      </Button>
      {open === 'sheet' && (
        <Sheet title="董思远（10号）" actions={actions} onPick={finish} onClose={() => finish('取消')} />
      )}
      {open === 'dialog' && (
        <Dialog title="请核对当前教师账号和学校" onClose={() => finish('对话框关闭')}>
          <p class="m-muted">手机原件仍保留。</p>
          <Button onPress={() => finish('重新核对')}>重新核对</Button>
          <Button look="ghost" onPress={() => finish('对话框关闭')}>
            取消
          </Button>
        </Dialog>
      )}
      {open === 'snack' && (
        <SnackBar text="已删除这条成绩" onPress={() => finish('已撤销')} onLeave={() => finish('已删除')} />
      )}
    </section>
  )
}
