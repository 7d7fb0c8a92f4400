/*
 * Takes a class through one fitness project at a time and submits each result to the hub. The
 * class comes from the query string and its students from the hub's config, which must arrive
 * before anything renders. Three module-level signals tie the components together: the chosen
 * project, the typed text and the saved records. Saving appends a record, which advances to the
 * next student and makes the readback panel refresh. A task in the query that the client does not
 * find in the config replaces the page with a blocked notice.
 */
import { signal } from '@preact/signals'
import { render } from 'preact'
import { useEffect, useRef } from 'preact/hooks'
import { browserEnv } from '../../../../../src/kit/env/browser-env.ts'
import '../../../../../src/kit/ui/page.css'
import { publish } from '../../../../../src/kit/publish.ts'
import { Button } from '../../../../../src/kit/ui/button.tsx'
import { PageHeader, StatePill } from '../../../../../src/kit/ui/page-header.tsx'
import { QueueBarPlace } from '../../../../../src/pe/m/hub/chrome/queue-bar.tsx'
import { MHUB } from '../../../../../src/pe/m/hub/hub-entry.ts'
import { ScoreKeypad } from '../../../../../src/pe/m/score-entry/input/keypad.tsx'
import { PE_SCORE_INPUT } from '../../../../../src/pe/m/score-entry/input/score-input.ts'
import { PE_SCORE_LIST, type ScoreListRecord } from '../../../../../src/pe/m/score-entry/list/score-list.tsx'
import { summaryText } from '../../../../../src/pe/m/score-entry/list/summary.ts'
import type { ScoreReadbackHandle } from '../../../../../src/pe/m/score-entry/readback/mirror.ts'
import { PE_SCORE_READBACK } from '../../../../../src/pe/m/score-entry/readback/score-readback.tsx'
import { PE_SCORE_ENTRY, SelectionBar } from '../../../../../src/pe/m/score-entry/score-entry.tsx'
import { EmptyStateCard } from '../../../../../src/pe/m/score-entry/selection/card.tsx'
import { PE_TEST_TASK_CLIENT } from '../../../../../src/pe/m/score-entry/test-task/client.tsx'

const env = browserEnv()
const projects = [
  { item: 'run_50m_s', label: '50米', unit: '秒', spec: {} },
  { item: 'standing_long_jump_cm', label: '跳远', unit: '厘米', spec: { precision: 0 } },
  { item: 'sit_and_reach_cm', label: '坐位体前屈', unit: '厘米', spec: { negative: true } },
  { item: 'vital_capacity_ml', label: '肺活量', unit: '毫升', spec: { precision: 0 } },
  { item: 'situps_1min', label: '仰卧起坐', unit: '次', spec: { precision: 0 } },
  { item: 'pull_up', label: '引体向上', unit: '次', spec: { precision: 0 } },
  { item: 'run_800m_ms', label: '800米跑', unit: '秒', spec: { minuteSeconds: true } },
]
const DRAFT = 'workshop-draft'
const BATCH = 'fit-school'
const query = new URLSearchParams(location.search)
const current = { name: query.get('c') ?? '', id: query.get('cid') ?? '' }

/**
 * Top-level await holds back the rest of the module, so the constants below and the render at the
 * end can count on a loaded config. If the call rejects, none of them run.
 */
const config = await MHUB.getConfig()
const entries = PE_SCORE_ENTRY.classEntries(config)
const students = (config.students ?? []).filter(({ classId }) => classId === current.id)
const project = signal(projects[1])
/**
 * Picks up text left in the session by write, so a reload does not lose a result that was typed
 * but not saved.
 */
const text = signal(env.session.get(DRAFT) ?? '')
const saved = signal<{ qid: string; studentUid: string; raw: string; unit: string }[]>([])

/** A class on its way through one project, as the recording pages show it. */
function Page() {
  // Reading value subscribes the component, so pressing a chip renders it again with the new
  // project. The class guard uses peek instead, as it needs the text only at the moment of a
  // switch.
  const item = project.value
  const chips = projects.map((one) => ({
    label: one.label,
    on: one === item,
    onPress: () => {
      project.value = one
    },
  }))
  return (
    <>
      <PageHeader title="体质健康" back={{ href: './kit.html', label: '返回课堂' }}>
        <StatePill id="m-state">{MHUB.connection().label}</StatePill>
      </PageHeader>
      <main class="m-main">
        <QueueBarPlace />
        <div class="score-context m-block">
          <SelectionBar
            domain="fitness"
            entries={entries}
            current={current}
            classHint="自选 · 初一项目"
            guard={({ name }) => (text.peek() ? `请先保存当前成绩，再换到${name}` : '')}
            projects={students.length ? { label: '体测项目，左右滑动查看更多', chips } : undefined}
          />
        </div>
        {students.length && item ? (
          <>
            <Entry {...item} />
            <Mirror {...item} />
          </>
        ) : (
          <EmptyStateCard {...PE_SCORE_ENTRY.blockedSpec('no-class', { current, entries })} />
        )}
      </main>
      <footer class="m-foot">
        <span class="m-grow m-muted">本项目已录 {saved.value.length} 人</span>
      </footer>
    </>
  )
}

function Entry({ item, unit, spec }: (typeof projects)[number]) {
  // The number of saved records doubles as the position in the class and wraps around: with 3
  // students the fourth result belongs to the first again. Page renders this component only for a
  // class with students, which keeps the divisor above zero.
  const student = students[saved.value.length % students.length]
  const save = async () => {
    if (!student || !text.value) return
    // Text and student are captured before the await, so the stored record matches what was sent
    // even if the signals change meanwhile. If submit rejects, nothing below runs and the typed
    // text stays for another try.
    const raw = text.value
    const { student_uid: studentUid, name } = student
    const { qid = '' } = await MHUB.submit('fitness', {
      batch_id: BATCH,
      classId: current.id,
      records: [{ student_uid: studentUid, name, items: { [item]: { raw: Number(raw) } } }],
    })
    // A new array is assigned because pushing into the old one would not notify the signal's
    // readers.
    saved.value = [...saved.value, { qid, studentUid, raw, unit }]
    write('')
  }
  const read = (typed: string) => (unit === '秒' ? PE_SCORE_INPUT.durationSeconds(typed) : `${typed} ${unit}`)
  const counts = { entered: saved.value.length, remaining: students.length - saved.value.length }
  return (
    <section class="m-block">
      <div class="m-entry">
        <p class="m-who">
          <b>当前学生：{student?.name}</b>
          <small>{summaryText(counts)}</small>
        </p>
        <ScoreKeypad
          id="manual"
          keypadId="fitness-keypad"
          label="手动输入成绩"
          value={text.value}
          spec={{ ...spec, placeholder: `成绩（${unit}）` }}
          parse={read}
          revealSave="#lapbtn"
          onInput={write}
        />
      </div>
      <Button id="lapbtn" onPress={save}>
        保存并下一位
      </Button>
    </section>
  )
}

function Mirror({ item, label }: (typeof projects)[number]) {
  const root = useRef<HTMLElement>(null)
  const panel = useRef<ScoreReadbackHandle>(undefined)
  // Mounts afresh for each project, with the previous panel's destroy as cleanup. That function is
  // handed over detached from its object, so it must not depend on this. The records callback
  // reads the signal when called and needs no remount to see new saves.
  useEffect(() => {
    if (!root.current) return undefined
    panel.current = PE_SCORE_READBACK.mount(root.current, {
      hub: MHUB,
      context: {
        domain: 'fitness',
        classId: current.id,
        batchId: BATCH,
        project: item,
        projectLabel: label,
        students,
        owner: config.owner,
      },
      records: () => saved.value.map(standing),
    })
    return panel.current.destroy
  }, [item, label])
  const count = saved.value.length
  // Declared after the mounting effect so that the panel exists when this one runs. With nothing
  // saved there is nothing to refresh.
  useEffect(() => {
    if (count) void panel.current?.refresh()
  }, [count])
  return <section id="score-readback-root" ref={root} />
}

/**
 * The single place that changes the text, keeping signal and session copy in step; the return
 * guard below compares the two.
 */
function write(typed: string): void {
  text.value = typed
  env.session.set(DRAFT, typed)
}

/**
 * Looks up the receipt on each call instead of storing a state, so a record's standing can change
 * after it was saved. The qid is left out of the result.
 */
function standing({ qid, ...record }: (typeof saved.value)[number]): ScoreListRecord {
  const state = PE_SCORE_LIST.statusOf({
    receipt: MHUB.receipt(qid),
    queued: true,
    destination: MHUB.draftScope(),
  })
  return { ...record, state }
}

publish('workshop', {
  askForReceipts: () => MHUB.refreshReceipts(saved.peek().map(({ qid }) => qid)),
})
const page = document.getElementById('page')
const task = query.get('task')
if (page && task && !PE_TEST_TASK_CLIENT.get(config, task, 'fitness')) {
  PE_TEST_TASK_CLIENT.blocked(page, 'fitness')
} else if (page) {
  render(<Page />, page)
  // Preact renders synchronously, so the page's elements are already in the document here.
  MHUB.mountChrome()
  PE_SCORE_INPUT.guardReturn(
    () => text.value !== '',
    () => env.session.get(DRAFT) === text.value,
  )
}
