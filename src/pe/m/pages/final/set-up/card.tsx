/*
 * Draws the card on which the teacher ticks projects for a new exam and follows the request to the
 * computer. It keeps no state of its own: the draft, eligibility and status come from the signals
 * of `setUp`, edits go back as partial changes, and `folds` says whether the card is open. An
 * obstacle takes the place of the whole card. As soon as the draft has a submission, the fields
 * and the save button are locked, since the request was made from those values.
 */
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { TickBox } from '../../../../../kit/ui/controls/tick-box.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { UNIT_KEYS, unitLabel } from '../../../../final/scoring/units.ts'
import type { Folds } from '../workspace/folds.ts'
import { Choose, Field, Fold, NamedFold } from '../workspace/screen/pieces.tsx'
import { COMMON_PROJECTS, type SetUpForm } from './form.ts'
import type { SetUp } from './set-up.ts'

interface Props {
  setUp: SetUp
  folds: Folds
  /** The card has been closed for the entry screen. */
  onBack(): void
}

const KINDS = [
  ['raw', '记录秒数、次数或距离'],
  ['score', '直接记分'],
] as const

/**
 * The empty key matches the `customUnit` of a new form, so the prompt shows until a unit is
 * chosen. Filtering drops any empty key from `UNIT_KEYS`, which would otherwise compete with it.
 */
const UNITS = [
  ['', '选择单位'] as const,
  ...UNIT_KEYS.filter(Boolean).map((key) => [key, unitLabel(key)] as const),
]

/** The projects that the computer is to make an exam of, and what has become of the request. */
export function SetUpCard({ setUp, folds, onBack }: Props) {
  const [obstacle, eligibility] = [setUp.obstacle.value, setUp.eligibility.value]
  if (obstacle) {
    const reset = obstacle.mayReset && <TextButton onPress={setUp.startAfresh}>按这台电脑重新设置</TextButton>
    return (
      <Notice tone="warn" action={reset}>
        {obstacle.reason}
      </Notice>
    )
  }
  const { form, submission } = setUp.draft.value
  // A request on its way stays in sight: the teacher is waiting for it.
  const isOpen = submission !== null && submission.state !== 'confirmed'
  // A failed request counts as open too, so a closed fold hides the card only without a submission
  // or with a confirmed one. Without eligibility even an open request is not shown.
  if (!eligibility || !(isOpen || folds.open.value.has('setUp'))) return null

  const { className, students } = setUp.roster
  const [busy, status] = [setUp.busy.value, setUp.status.value]
  // The fold closes first because `onBack` is promised a closed card.
  const back = () => {
    folds.set('setUp', false)
    onBack()
  }
  return (
    <NamedFold folds={folds} name="setUp" title={submission ? '测试项目 · 查看进度' : '测试项目'}>
      <div class="m-block final-form">
        <div class="m-head">
          <h2 tabIndex={-1}>设置测试项目</h2>
          <TextButton onPress={back}>返回录入</TextButton>
        </div>
        <p class="m-muted">
          {className} · {students.length} 人。勾选项目后保存到电脑。
        </p>
        <fieldset class="m-block" disabled={submission !== null}>
          <Projects form={form} edit={setUp.edit} />
        </fieldset>
        <div id="final-sync-status">
          <Notice tone={status.tone}>{status.text}</Notice>
        </div>
        <Button
          disabled={!eligibility.ok || submission !== null}
          busy={busy && !submission}
          onPress={setUp.submit}
        >
          保存这些项目
        </Button>
        {isOpen && (
          <Button look="ghost" busy={busy} onPress={setUp.check}>
            查看电脑保存结果
          </Button>
        )}
        {(submission?.state === 'confirmed' || submission?.state === 'failed') && (
          <Button look="ghost" disabled={busy} onPress={setUp.startAnother}>
            再建一次新考试
          </Button>
        )}
      </div>
    </NamedFold>
  )
}

function Projects({ form, edit }: { form: SetUpForm; edit: SetUp['edit'] }) {
  const typed = (name: 'name' | 'date' | 'customName' | 'customMaxScore') => ({
    text: form[name],
    onType: (text: string) => edit({ [name]: text }),
  })
  // Removing the name before adding it keeps it from being listed twice: ticking A in [A, B] gives
  // [B, A]. The changed order does no harm, as `syncItems` goes by the order of `COMMON_PROJECTS`.
  const tick = (name: string, ticked: boolean) =>
    edit({ selected: [...form.selected.filter((other) => other !== name), ...(ticked ? [name] : [])] })
  // Until `customOpen` is set, a custom name alone opens its fold. A stored false keeps it closed,
  // yet `syncItems` still includes the named project.
  return (
    <>
      <div>
        <h3>常用项目</h3>
        {COMMON_PROJECTS.map(({ name, unit }) => (
          <TickBox key={name} ticked={form.selected.includes(name)} onTick={(ticked) => tick(name, ticked)}>
            {name}（{unitLabel(unit)}）
          </TickBox>
        ))}
      </div>
      <Fold
        title="自定义项目"
        open={form.customOpen ?? form.customName !== ''}
        onToggle={(customOpen) => edit({ customOpen })}
      >
        <Field label="项目名称" maxLength={80} {...typed('customName')} />
        <Choose
          label="记录方式"
          options={KINDS}
          value={form.customKind}
          onChoose={(kind) => edit({ customKind: kind === 'score' ? 'score' : 'raw' })}
        />
        {form.customKind === 'raw' ? (
          <Choose
            label="单位"
            options={UNITS}
            value={form.customUnit}
            onChoose={(customUnit) => edit({ customUnit })}
          />
        ) : (
          <Field label="满分" min={0.01} placeholder="如：100" {...typed('customMaxScore')} />
        )}
      </Fold>
      <Fold title="更多设置">
        <Field label="考试名称" maxLength={80} {...typed('name')} />
        <Field label="日期" date {...typed('date')} />
      </Fold>
    </>
  )
}
