/*
 * Offers two forms for creating an exam on the phone: one starts from the class roster with no
 * scores, the other from a file that was already read. Both only lay out fields and pass the
 * filled form to the workspace, which builds the exam. The file form appears only when the preview
 * is ok; otherwise a notice takes its place.
 */
import { TickBox } from '../../../../../../kit/ui/controls/tick-box.tsx'
import { SectionHead } from '../../../../../../kit/ui/layout/section-head.tsx'
import { Notice } from '../../../../../../kit/ui/status/notice.tsx'
import type { ClassRoster } from '../../../../recording/class/roster.ts'
import { COMMON_PROJECTS, FIRST_NAME } from '../../set-up/form.ts'
import type { ReadFile, Workspace } from '../workspace.ts'
import { Field, Fold, Form, isError, issueLine, Lines } from './pieces.tsx'
import { Rules } from './rules.tsx'

const MOST_ISSUES = 30
/**
 * The title of the fold states 20 in fixed words and has to follow a change here.
 */
const MOST_STUDENTS = 20
const BUILD = '在手机新建考试'

/** An empty exam for the class on the screen. */
export function RosterBuild({ workspace, roster }: { workspace: Workspace; roster: ClassRoster }) {
  const { isLocal } = workspace
  // The field names are a contract with forms.ts: manualProjectNames takes the ticked 'preset'
  // boxes first and then each non-blank line of 'others'. Two ticks and one typed line give three
  // projects in that order, and a typed name that repeats a ticked one is rejected there.
  return (
    <Form action={BUILD} onFilled={workspace.buildFromRoster}>
      <p class="m-muted">
        使用{isLocal ? '手机里' : '电脑已同步的'}“{roster.className}”的 {roster.students.length}{' '}
        名学生；建批后选学生和项目填写成绩。项目先存原值，评分规则可随后核对设置。
        {!isLocal &&
          '建好后送到电脑，在电脑「期末成绩分析」确认项目与评分标准，点「采用」后才会保存，并自动回到手机。'}
      </p>
      <NameAndDate today={workspace.today()} />
      <fieldset>
        <legend>选择项目</legend>
        {COMMON_PROJECTS.map(({ name }) => (
          <TickBox key={name} name="preset" value={name}>
            {name}
          </TickBox>
        ))}
      </fieldset>
      <label>
        其他项目（每行一个）
        <textarea class="m-input" name="others" maxLength={6480} placeholder="如：篮球运球" />
      </label>
      <TickBox name="checked">我已确认当前班级名单、考试日期和项目</TickBox>
    </Form>
  )
}

/** What was read from a file, and the exam that it is to become. */
export function FileBuild({
  workspace,
  file: { preview, projects },
}: {
  workspace: Workspace
  file: ReadFile
}) {
  const { students, issues } = preview
  // A student is labelled by number, else by uid, else as still to be identified.
  const firstStudents = students
    .slice(0, MOST_STUDENTS)
    .map(({ className, name, studentNumber, studentUid }) => ({
      text: `${className} · ${name} · ${studentNumber || studentUid || '身份待核对'}`,
    }))
  // Issues appear in the order of the preview, and those past the cap are only counted. The rules
  // start as a plain sum without total or level lines, the same scheme that collectLocalScheme
  // returns for 'sum' when no line is filled. The kind of each column goes along as sourceKind.
  return (
    <section id="local-final-preview" class="m-block final-form">
      <SectionHead title="预览表格并新建考试" />
      <p>
        识别 {students.length} 人、{projects.length} 个项目；错误 {issues.filter(isError).length} 条。
      </p>
      <Lines lines={issues.slice(0, MOST_ISSUES).map(issueLine)} />
      {issues.length > MOST_ISSUES && (
        <p class="m-muted">另有 {issues.length - MOST_ISSUES} 条提醒，请检查原文件。</p>
      )}
      <Fold title="查看前 20 名学生">
        <Lines lines={firstStudents} />
      </Fold>
      {preview.ok ? (
        <Form action={BUILD} onFilled={workspace.buildFromFile}>
          <NameAndDate today={workspace.today()} />
          <h3>计分方案</h3>
          <Rules
            scheme={{ mode: 'sum', maxTotal: null, bands: null }}
            projects={projects.map(({ name, kind }) => ({ name, sourceKind: kind }))}
          >
            <h3>逐项确认口径</h3>
            <p class="m-muted">
              “成绩”可能是计时、次数或已换算分数，无法按样本数值猜满分。只把教师确认“本列已是分数”的项目计入统计；其他原值留待配置。
            </p>
          </Rules>
          <TickBox name="checked">我已核对班级、姓名、项目列和拟使用的评分口径</TickBox>
        </Form>
      ) : (
        <Notice tone="bad">文件还有错误，暂不能建批。</Notice>
      )}
    </section>
  )
}

/**
 * Shared by both forms, so the exam's name and date have the same field names whichever way it is
 * built.
 */
const NameAndDate = ({ today }: { today: string }) => (
  <>
    <Field label="考试名称" name="name" maxLength={80} text={FIRST_NAME} />
    <Field label="日期" name="date" date text={today} />
  </>
)
