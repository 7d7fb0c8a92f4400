/*
 * Lets a coach enter one athlete's results for one test day, across all items. The state lives in
 * the object from createAthleteTest, which reads the stored draft when it is made; this page
 * renders its signals and passes typing, dates and saving on to it. Saving runs through useWrite
 * and leads back to the previous page once everything is booked. If the athlete is not in the
 * roster, MissingAthlete takes over.
 */
import { computed } from '@preact/signals'
import { useContext, useLayoutEffect, useMemo } from 'preact/hooks'
import { entryOf, isBlank } from '../../../../kit/plain-data.ts'
import { Avatar } from '../../../../kit/ui/avatar.tsx'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { classLabel } from '../../../catalogue/class-labels.ts'
import { formatScore } from '../../../catalogue/scores.ts'
import { EVENT_UNITS } from '../../../catalogue/sports.ts'
import { eventLabel, type SubEvent } from '../../../catalogue/sub-events.ts'
import { useSchoolScope } from '../../../page-kit/scope.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useWrite } from '../../../page-kit/use/write.ts'
import { DatePicker } from '../../../runtime/device/pickers.tsx'
import { PageLifeContext, useLaterShow, useRouteQuery } from '../../../runtime/page/life.ts'
import type { Athlete } from '../../../store/state.ts'
import { useTraining, useTrainingStorage } from '../../../use-training.ts'
import { FailureCard } from '../failure-card.tsx'
import { ScoreField, secondsReading } from '../score-field.tsx'
import { inputOf } from '../typed-scores.ts'
import { useReceipts } from '../use-receipts.ts'
import { MissingAthlete } from './missing.tsx'
import { type AthleteTest, createAthleteTest, testSections } from './session.ts'

/** The results of one test of one athlete, in any number of items. */
export function AthleteScores() {
  useRequireAuth()
  const training = useTraining()
  const { store, navigation, overlays } = training
  const scope = useSchoolScope()
  const life = useContext(PageLifeContext)
  const query = useRouteQuery()
  // Accepts either parameter name. An empty athleteId also falls through to id, which ?? would not
  // allow.
  const athleteId = query.get('athleteId') || query.get('id') || ''
  const vaultReady = useTrainingStorage()
  // The draft is read once, at creation. If storage was not ready then, the test stays blocked by
  // its obstacle, so vaultReady has to be a dependency for a new one to be made. Another school or
  // athlete likewise needs a test of its own, because the draft key depends on both.
  const test = useMemo(() => createAthleteTest(training, athleteId), [scope.identity, athleteId, vaultReady])
  const write = useWrite(scope, [test])
  useLaterShow(test.showAgain)
  // Receipts can change the stored draft, and showAgain merges that into the page. During a save
  // this is skipped, since the save is itself writing the draft and clearing the inputs.
  useReceipts(() => {
    if (!write.busy) test.showAgain()
  })

  useLayoutEffect(() => {
    if (!scope.current()) return
    void store.fetchAthletes()
    void store.fetchEventUniverse()
  }, [store, scope])

  async function save(): Promise<void> {
    const outcome = await write.run(test.save)
    // A refused input ends up here: save throws before anything is sent, and its message becomes
    // the toast. An undefined outcome triggers neither the toast nor the way back.
    if (outcome?.ok === false) overlays.toast(outcome.error.message)
    else if (outcome?.value && life?.shown()) await navigation.navigateBack()
  }

  const athlete = store.athletes.value.find(({ id }) => id === athleteId)
  // Comes after all the hooks, whose order must be the same at each render. The test already
  // exists by now, so the form can appear as soon as the roster brings the athlete.
  if (!athlete) return <MissingAthlete scope={scope} athleteId={athleteId} />
  return (
    <>
      <div class="m-main">
        {!navigation.isIntegratedTraining() && (
          <h1 class="m-bigtitle">
            <small>学员成绩</small>
            {`${athlete.name} · 成绩录入`}
            <small>按项目登记本次测试成绩</small>
          </h1>
        )}
        {test.obstacle && <Notice tone="bad">{test.obstacle}</Notice>}
        <FailureCard title="成绩没有提交成功" shown={test.failure} />
        <AthleteCard athlete={athlete} test={test} />
        {testSections().map(({ label, items }) => (
          <section key={label} class="m-block">
            <SectionHead title={label} />
            <div class="m-lanes">
              {items.map((item) => (
                <ItemRow key={item.key} test={test} item={item} best={entryOf(athlete.eventPbs, item.key)} />
              ))}
            </div>
          </section>
        ))}
      </div>
      <SaveButton test={test} saving={write.busy} onPress={save} />
    </>
  )
}

/**
 * A best of 0 is formatted like any other; null and undefined become dashes.
 */
const bestText = (best: number | null | undefined, unit = '') =>
  best == null ? '--' : formatScore(best, unit)

function AthleteCard({ athlete, test }: { athlete: Athlete; test: AthleteTest }) {
  const { name, event, pb } = athlete
  return (
    <div class="m-lanes">
      <div>
        <Avatar name={name} />
        <span class="m-grow">
          <b>{name}</b>
          <small>{`${classLabel(athlete)} · 主项 ${eventLabel(event)} · 个人最好 ${bestText(pb, EVENT_UNITS[event])}`}</small>
        </span>
      </div>
      <div>
        <span class="m-grow">测试日期</span>
        <DatePicker kind="date" label="测试日期" value={test.date.value} onPick={test.chooseDate} />
      </div>
    </div>
  )
}

/**
 * One item with its own input. For timed items the typed text is also shown as a reading, and the
 * hint says that seconds are expected.
 */
function ItemRow({ test, item, best }: { test: AthleteTest; item: SubEvent; best: number | undefined }) {
  const { key, label, unit, inputType } = item
  // Follows this item's text alone. Each keystroke replaces the whole inputs object, but the
  // computed value of the other rows stays the same, so they are not drawn again.
  const text = useMemo(() => computed(() => inputOf(test.inputs.value, key)), [test, key]).value
  return (
    <div>
      <span class="m-grow">
        <b>{label}</b> <span class="m-muted">{secondsReading(text, inputType)}</span>
        <small>{`个人最好 ${bestText(best, unit)}${inputType === 'time' ? '（秒）' : ''}`}</small>
      </span>
      <ScoreField
        label={label}
        inputType={inputType}
        placeholder="成绩"
        text={text}
        onType={(typed) => test.type(key, typed)}
      />
      <span class="m-muted scores-unit">{unit}</span>
    </div>
  )
}

function SaveButton({ test, saving, onPress }: { test: AthleteTest; saving: boolean; onPress: () => void }) {
  // Blank text needs its own test because Number('') is 0 and would be counted. With '12.5', '快'
  // and '' the button says 1. The number is for display: saving still looks at all the fields and
  // refuses the one that is no score.
  const filled = Object.values(test.inputs.value).filter(
    (text) => !isBlank(text) && !Number.isNaN(Number(text)),
  )
  // Disabled during a save, so the same results are not sent twice, and for as long as an obstacle
  // stands, since the draft behind it has not been read.
  return (
    <div class="m-foot">
      <Button disabled={saving || test.obstacle !== ''} onPress={onPress}>
        {saving ? '保存中...' : `保存本次测试（${filled.length} 项）`}
      </Button>
    </div>
  )
}
