/*
 * Puts the score-entry parts on one page around a single set of results: a student picker, a text
 * entry dialog, a live grade panel and a class scope card. The dialog stores each accepted value
 * in the component's state, and the following render passes it on to the picker buttons and the
 * grade panel. Warnings from the dialog land in a status line. The scope card works on fixed data
 * and does not touch the results.
 */
import { render } from 'preact'
import { useEffect, useRef, useState } from 'preact/hooks'
import '../../../../../src/kit/ui/page.css'
import '../../../../../src/kit/ui/student.css'
import { Avatar } from '../../../../../src/kit/ui/avatar.tsx'
import { Button } from '../../../../../src/kit/ui/button.tsx'
import { PageHeader } from '../../../../../src/kit/ui/page-header.tsx'
import { SectionHead } from '../../../../../src/kit/ui/section-head.tsx'
import { ScopeCard } from '../../../../../src/pe/m/score-entry/class-scope/card.tsx'
import { PEClassScope } from '../../../../../src/pe/m/score-entry/class-scope/pe-class-scope.tsx'
import { PE_ENTRY_CONTROLS as EntryControls } from '../../../../../src/pe/m/score-entry/controls/entry-controls.tsx'
import { PE_LIVE_GRADE } from '../../../../../src/pe/m/score-entry/live-grade/live-grade.tsx'
import { LiveGradePanel } from '../../../../../src/pe/m/score-entry/live-grade/panel.tsx'
import { PE_SCORE_TEXT_UI } from '../../../../../src/pe/m/score-entry/text/ui.tsx'

const names = '秦朗 王强 汪强 李明 李明 欧阳若曦 潘子豪 陆星辰 田甜 陈晨 古丽努尔·艾合买提 Tom·Li'.split(' ')
/**
 * Keys come from the position, not the name, because 李明 occurs twice: s3 has no number and s4 has
 * 26. Numbers run down from 30, and positions 3 and 8 get an empty one.
 */
const students = names.map((name, at) => ({
  student_uid: `s${at}`,
  name,
  student_number: at % 5 === 3 ? '' : String(30 - at),
}))

/** Results per student, as a page would keep them. */
function Workshop() {
  // A student without a result has no entry here, so a lookup gives undefined; the picker and the
  // grade entries rely on that.
  const [results, setResults] = useState<Readonly<Record<string, string>>>({
    s0: '178',
    s5: '203',
    s6: '196',
  })
  const [warning, setWarning] = useState('')
  const refusal = useRef<HTMLDivElement>(null)
  const openDialog = () =>
    PE_SCORE_TEXT_UI.open({
      scope: () => 'workshop',
      roster: () =>
        students.map(({ student_uid: key, name, student_number: number }) => ({
          key,
          name,
          number,
          existing: results[key],
          blocked: key === 's8' ? '不在当前组' : '',
        })),
      warn: setWarning,
      title: '初一(3)班 · 立定跳远',
      unit: 'cm',
      mobileClass: { id: 'c3', name: '初一(3)班' },
      // The limit itself passes: 400 raises no issue, 401 does. Text that is not a number compares
      // false and raises none here either.
      validate: (value) => ({
        preview: `${value} 厘米`,
        issue: Number(value) > 400 ? '请核对单位' : undefined,
      }),
      // Items are stored strictly one after another, and accepted is called only once an item's
      // value has been handed to the state. A value of '13' throws before either happens and ends
      // the loop. With 180, 13, 190 the first is stored and accepted, the second fails and the
      // third is never tried.
      async apply(selected, accepted) {
        for (const item of selected) {
          await new Promise((done) => setTimeout(done, 150))
          if (item.value === '13') throw new Error('手机存储空间不足，其余成绩仍在输入框。')
          // The updater form is needed because this loop outlives several renders: spreading the
          // captured results instead would drop the values stored by earlier rounds.
          setResults((before) => ({ ...before, [item.person.key]: item.value }))
          accepted(item)
        }
      },
    })

  // Runs once after the first render, when the section and the button with id smart can be found
  // in the document.
  useEffect(() => {
    if (refusal.current) PEClassScope.bindRefresh(refusal.current)
    PE_SCORE_TEXT_UI.bind(document.getElementById('smart'), '立定跳远', openDialog)
  }, [])

  // Pairs of distance in centimetres and points, both rising.
  const rows = [
    [100, 0],
    [160, 60],
    [190, 75],
    [200, 80],
    [210, 90],
    [225, 100],
  ]
  // One entry per student in list order, including those without a result, whose raw is undefined.
  // The order matters: the panel's latest is entries[5], which is s5, starting at 203.
  const entries = students.map(({ student_uid: key, name }) => {
    const score = PE_LIVE_GRADE.fitnessScore(rows, results[key])
    const lines = PE_LIVE_GRADE.FITNESS_LINES
    return {
      key,
      name,
      raw: results[key],
      score,
      judge: PE_LIVE_GRADE.judge({ rows, raw: results[key], score, lines }),
    }
  })
  return (
    <>
      <PageHeader title="录分零件" back={{ href: './kit.html', label: '零件' }} />
      <main class="m-main">
        <section class="m-block">
          <SectionHead title="选学生" />
          <EntryControls students={students}>
            {(found) => (
              <div class="m-stus">
                {found.map(({ student_uid: key, name, student_number }) => (
                  <button key={key} type="button" class={results[key] ? 'm-stu done' : 'm-stu'}>
                    <Avatar name={name} />
                    <b>{name}</b>
                    <small>
                      {student_number} {results[key] ?? '还没登记'}
                    </small>
                  </button>
                ))}
              </div>
            )}
          </EntryControls>
        </section>
        <section class="m-block">
          <SectionHead title="智能录入" />
          <Button id="smart" onPress={openDialog}>
            智能录入
          </Button>
          <p role="status">{warning}</p>
        </section>
        <section class="m-block">
          <SectionHead title="即时等级" />
          <LiveGradePanel
            latest={entries[5]}
            board={PE_LIVE_GRADE.board(entries, {
              lines: PE_LIVE_GRADE.FITNESS_LINES,
              total: students.length,
            })}
            near={PE_LIVE_GRADE.near(entries)}
            unit="cm"
            title="本班 · 立定跳远"
          />
        </section>
        <section class="m-block" ref={refusal}>
          <SectionHead title="不是体育课班级" />
          <ScopeCard
            scope={undefined}
            context={{ className: '初一(3)班', classId: 'c3', label: '点名签到' }}
            page="rollcall"
            targets={[
              { name: '初一(1)班', classId: 'c1', peClassId: 'p1' },
              { name: '初一(2)班', classId: 'c2', peClassId: 'p2' },
            ]}
          />
        </section>
      </main>
    </>
  )
}

const page = document.getElementById('page')
if (page) render(<Workshop />, page)
