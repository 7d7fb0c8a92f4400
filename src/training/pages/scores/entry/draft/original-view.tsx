/*
 * Shows old score drafts read-only, so that a coach can compare them with what is entered now.
 * `OriginalDraftView` takes a raw text with its parsed draft: it lists the typed values when there
 * is a draft and prints the raw text when there is none. `RetainedDrafts` parses each kept text
 * itself and hands it to the same view, so both kinds look alike.
 */
import { useState } from 'preact/hooks'
import { fieldsOf, parseJson } from '../../../../../kit/plain-data.ts'
import { TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { filledText } from '../../../../api/errors.ts'
import type { Athlete } from '../../../../store/state.ts'
import { useTrainingStore } from '../../../../use-training.ts'
import { draftIfReadable, type ScoreEntryDraft } from './format.ts'

const UNKNOWN = '未知（旧稿未明确注明）'

interface OriginalDraftViewProps {
  raw: string
  draft: ScoreEntryDraft | null
  athletes: readonly Athlete[]
}

/** An old draft as it was stored, to be read and never changed. */
export function OriginalDraftView({ raw, draft, athletes }: OriginalDraftViewProps) {
  // The definition is itself JSON inside the draft, as `draftDefinition` wrote it; label and unit
  // are read separately, so one can be shown while the other is unknown.
  const definition = fieldsOf(parseJson(draft?.definition ?? null))
  const label = filledText(definition['label'])
  const unit = filledText(definition['unit'])
  return (
    <div class="m-card entry-original">
      <h3>{`原项目：${label ?? UNKNOWN} · 原单位：${unit ?? UNKNOWN}`}</h3>
      {draft ? (
        <TypedValues draft={draft} athletes={athletes} />
      ) : (
        <>
          <p>这份原文无法按成绩读取，保留后可从空白重新录入。</p>
          <h3>只读原文（格式待核）</h3>
          <p>{raw || '（空原文）'}</p>
        </>
      )}
      {draft?.definition && !(label && unit) && <p>原项目说明尚无法核对，完整原文继续保留。</p>}
    </div>
  )
}

function TypedValues({ draft, athletes }: { draft: ScoreEntryDraft; athletes: readonly Athlete[] }) {
  const inputs = Object.entries(draft.inputs)
  function nameOf(id: string): string {
    // A name appears only when exactly one athlete has the id; with no match or two, showing one
    // would be a guess.
    const [only, other] = athletes.filter((athlete) => athlete.id === id)
    return only && !other ? only.name : '未取得'
  }
  return (
    <>
      <h3>逐行原值（旧稿仅保存学员ID）</h3>
      {inputs.map(([id, text]) => (
        <p key={id}>{`当前姓名：${nameOf(id)} · 学员ID：${id} · 原值：${text || '（空）'}`}</p>
      ))}
      {inputs.length === 0 && <p>没有逐行原值</p>}
      <h3>粘贴原文</h3>
      <p>{draft.pasteText || '（空）'}</p>
    </>
  )
}

/** The drafts that were kept when the coach started over, folded away. */
export function RetainedDrafts({ texts }: { texts: readonly string[] }) {
  const athletes = useTrainingStore().athletes.value
  // Folded at first, and the texts are parsed only while open. Both hooks stand before the early
  // return, so that their order stays the same when the list becomes empty.
  const [open, setOpen] = useState(false)
  if (texts.length === 0) return null
  return (
    <section class="m-block">
      <TextButton onPress={() => setOpen(!open)}>
        {open ? '收起保留旧稿' : `查看保留旧稿（${texts.length}份）`}
      </TextButton>
      {open &&
        texts.map((raw, at) => (
          <div key={at} class="m-block">
            <h2>{`保留旧稿 ${at + 1}（只读）`}</h2>
            <OriginalDraftView raw={raw} draft={draftIfReadable(raw)} athletes={athletes} />
          </div>
        ))}
    </section>
  )
}
