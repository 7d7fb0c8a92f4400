/*
 * Draws the card of one exam kept on the phone, from the store's and the transfers' signals, and
 * passes each action on to the workspace or the transfers. The transfer record decides the status
 * words and which buttons appear. Figures recalculates from the batch, while Correction keeps its
 * own choice of student and project and gives the typed value to workspace.correct.
 */
import { useLayoutEffect, useMemo, useRef, useState } from 'preact/hooks'
import { entryOf } from '../../../../../../kit/plain-data.ts'
import { Button } from '../../../../../../kit/ui/controls/button.tsx'
import { SectionHead } from '../../../../../../kit/ui/layout/section-head.tsx'
import { Notice } from '../../../../../../kit/ui/status/notice.tsx'
import type { LocalFinalBatch } from '../../../../../final/local-batch/batch.ts'
import { calculateLocalBatch, type LocalItemStat } from '../../../../../final/local-batch/calculation.ts'
import { LONGEST } from '../../../../../final/score-file/limits.ts'
import { failureText } from '../files.ts'
import type { LocalFinalTransferRecord } from '../store.ts'
import { BATCH_CARD, type Workspace } from '../workspace.ts'
import { Choose, Fold, Form, Lines } from './pieces.tsx'
import { Rules } from './rules.tsx'

interface Props {
  workspace: Workspace
  batch: LocalFinalBatch
}

/** One exam of the phone: how it stands, its way to the computer, its rules and its results. */
export function BatchCard({ workspace, batch }: Props) {
  const { store, transfers } = workspace
  const stored = store.shown.value
  // Anything but an object has no transfers or batches to read, so no card is drawn.
  if (typeof stored !== 'object') return null
  // No record means the exam was not sent yet. With one, the send button becomes a repeat, and the
  // button that checks the computer's result stays until the record is committed.
  const record = entryOf(stored.transfers, batch.id)
  const busy = transfers.busy.value
  const choices = stored.batches.map(({ id, name, date }) => [id, date ? `${name} · ${date}` : name] as const)
  return (
    <section id={BATCH_CARD} class="m-block final-form">
      <SectionHead title="手机里的考试" />
      <Choose label="切换考试" options={choices} value={batch.id} onChoose={workspace.select} />
      <p class="m-muted">
        {batch.students.length} 人 · {batch.projects.length} 项 · <b>{whereabouts(record)}</b>
      </p>
      {record && (
        <Fold title="提交排障详情">
          <p class="m-muted">版本 {record.revision || '未知'}</p>
        </Fold>
      )}
      <Figures batch={batch} />
      <Button look={record ? 'ghost' : 'main'} disabled={busy} onPress={transfers.send}>
        {record ? '重新提交当前版本到电脑' : '送到电脑等待确认'}
      </Button>
      {record && !record.committed && (
        <Button disabled={busy} onPress={transfers.check}>
          查看电脑保存结果
        </Button>
      )}
      <Fold key={`rules ${batch.id}`} title="更正计分方案与项目标准">
        <Form action="保存手机规则" onFilled={workspace.saveRules}>
          <Rules scheme={batch.scheme} projects={batch.projects} />
        </Form>
      </Fold>
      <Correction key={batch.id} workspace={workspace} batch={batch} />
      <Button look="ghost" bad onPress={workspace.remove}>
        删除手机里的考试
      </Button>
    </section>
  )
}

/**
 * Three states in order: no record, sent but not committed, committed.
 */
function whereabouts(record: LocalFinalTransferRecord | undefined): string {
  if (!record) return '只保存在手机里，还没发到电脑'
  return record.committed ? '已存到电脑成绩册' : '已送到电脑，等待老师确认保存'
}

function Figures({ batch }: Pick<Props, 'batch'>) {
  // The memo depends on the identity of the batch, so a change made inside the same object would
  // leave the old figures standing.
  const { analysis, issues, itemStats } = useMemo(() => figuresOf(batch), [batch])
  // The empty object only keeps the destructuring from failing when analysis is null; the issues
  // are shown then instead of these values. An average of 0 is still printed, as only null and
  // undefined become a dash.
  const { valid, pending, average } = analysis?.summary ?? {}
  return (
    <>
      {analysis ? (
        <p>
          有效总评 {valid} 人；待补录/待核对 {pending} 人；平均总评 {average == null ? '—' : `${average} 分`}
        </p>
      ) : (
        <Notice tone="warn">{issues.join('；')}</Notice>
      )}
      <h3>分项统计</h3>
      <Lines lines={itemStats.map((stat) => ({ text: `${stat.name}：${statText(stat)}` }))} />
    </>
  )
}

/** A batch of an earlier version may have rules that no longer hold; it can still be corrected. */
function figuresOf(batch: LocalFinalBatch) {
  try {
    return calculateLocalBatch(batch)
  } catch (error) {
    // The same shape as a calculation without an analysis, so Figures shows the reason as its
    // notice and the rest of the card, with the forms for correcting, still renders.
    return { analysis: null, issues: [failureText(error)], itemStats: [] }
  }
}

const statText = ({ configured, count, average, invalid }: LocalItemStat) =>
  configured ? `有效 ${count} 人，均分 ${average ?? '—'}；待核对 ${invalid} 人` : '规则待配置，原值已保留'

function Correction({ workspace, batch: { students, projects } }: Props) {
  // Initial values count only on mounting. The card gives this component the batch id as its key,
  // so switching exams mounts it anew and the choice starts at that exam's first student and
  // project.
  const [rowId, setRowId] = useState(students[0]?.localRowId ?? '')
  const [project, setProject] = useState(projects[0]?.name ?? '')
  const field = useRef<HTMLInputElement>(null)
  // A student or project without a stored value gives an empty box.
  const stored = entryOf(students.find(({ localRowId }) => localRowId === rowId)?.raws, project) ?? ''
  // The input is uncontrolled: typing changes no state, and this effect writes the stored value
  // into it before the browser paints. The row and the project must be dependencies beside the
  // value. If two students both have '85' stored, moving from one to the other leaves stored
  // unchanged, and a half-typed '9' would otherwise stay in the box and could be saved for the
  // wrong student.
  useLayoutEffect(() => {
    if (field.current) field.current.value = stored
  }, [stored, rowId, project])
  // The position, counted from 1, keeps entries distinct even where class, name and file number
  // are the same; empty parts are left out together with their separator.
  const names = students.map(
    ({ localRowId, className, name, fileNumber }, at) =>
      [localRowId, `${at + 1}. ${[className, name, fileNumber].filter(Boolean).join(' · ')}`] as const,
  )
  return (
    <>
      <h3>逐人录入或更正成绩</h3>
      <Choose label="学生" options={names} value={rowId} onChoose={setRowId} />
      <Choose
        label="项目"
        options={projects.map(({ name }) => [name, name])}
        value={project}
        onChoose={setProject}
      />
      <label>
        原值 / 分数
        <input
          class="m-input"
          autocomplete="off"
          maxLength={LONGEST.value}
          placeholder="留空并保存可清除该项"
          ref={field}
        />
      </label>
      <Button look="ghost" onPress={() => void workspace.correct(rowId, project, field.current?.value ?? '')}>
        保存更正
      </Button>
    </>
  )
}
