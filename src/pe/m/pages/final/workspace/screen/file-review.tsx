/*
 * Lets the teacher pick a score file and shows what the check found in it. FileReview hands the
 * file to check.previewFile and follows the shown signal, which holds either a text or a finished
 * review. Review lays out the classes, projects, students and issues as capped lists of lines, and
 * its submit button is permanently disabled.
 */
import { Button } from '../../../../../../kit/ui/controls/button.tsx'
import { Notice } from '../../../../../../kit/ui/status/notice.tsx'
import type { FinalFileReview } from '../../../../../final/score-file/review.ts'
import type { FileCheck } from '../file-check.ts'
import { FilePicker, isError, issueLine, Lines } from './pieces.tsx'

/**
 * The heading of the student list states 30 in fixed words, so the two must change together.
 */
const MOST_STUDENTS = 30
const MOST_ISSUES = 40

/** What a file holds of the open exam, and what is wrong with it. */
export function FileReview({ check }: { check: FileCheck }) {
  const shown = check.shown.value
  return (
    <>
      <p class="m-muted">把文件成绩补进当前考试，请先确认班级、项目和学生。</p>
      <FilePicker id="final-file" label="选择期末成绩文件" onFile={check.previewFile} />
      <div id="file-preview" class="m-block final-form" aria-live="polite">
        {typeof shown === 'string' ? shown : <Review {...shown} />}
      </div>
    </>
  )
}

function Review({ review, fileName }: { review: FinalFileReview; fileName: string }) {
  const { classes, projects, students, issues } = review
  const errors = issues.filter(isError)
  // Errors go first so that the cap cuts other issues before them. Of 45 issues with 3 errors at
  // the end, the list shows those 3 and 37 others, and the note below counts 5 more. Within each
  // group the order stays as it came.
  const worstFirst = [...errors, ...issues.filter((issue) => !isError(issue))]
  return (
    <>
      <p>
        <b>{fileName}</b> · 手机预览，文件没有上传
      </p>
      <p>
        识别 {students.length} 名学生、{projects.length} 个项目；{errors.length} 个错误。
        {review.ok ? '名单和项目预览已核对。' : '请先核对下列问题。'}
      </p>
      <h3>班级</h3>
      <Lines
        lines={or(
          '未识别到班级',
          classes.map(({ name, count }) => ({ text: `${name} · ${count} 人` })),
        )}
      />
      <h3>项目</h3>
      <Lines lines={or('未识别到项目', projects.map(projectLine))} />
      <h3>学生与成绩（前 30 人）</h3>
      <Lines lines={students.slice(0, MOST_STUDENTS).map((student) => studentLine(student, review))} />
      {students.length > MOST_STUDENTS && (
        <p class="m-muted">还有 {students.length - MOST_STUDENTS} 人未在此页展开，原文件未修改。</p>
      )}
      <h3>错误与提醒</h3>
      <Lines lines={or('手机里预览未发现格式错误', worstFirst.slice(0, MOST_ISSUES).map(issueLine))} />
      {issues.length > MOST_ISSUES && (
        <p class="m-muted">另有 {issues.length - MOST_ISSUES} 条提醒未展开，请在原文件中核对。</p>
      )}
      <Notice tone="warn">
        电脑端目前无法核对本批已有成绩和整份文件的覆盖冲突。文件暂不能从手机提交；可在电脑端导入原文件，或在本页逐人录入。
      </Notice>
      <Button disabled>文件提交暂不可用</Button>
    </>
  )
}

/**
 * Puts one explanatory line in place of an empty list.
 */
const or = (text: string, lines: { text: string }[]) => (lines.length > 0 ? lines : [{ text }])

const kindWord = (kind: string) => (kind === 'score' ? '得分' : '成绩')

function projectLine({ name, kind, status }: FinalFileReview['projects'][number]) {
  // Any status other than 'matched' is marked as bad.
  const isMatched = status === 'matched'
  return { text: `${name}（${kindWord(kind)}列）· ${isMatched ? '匹配当前考试' : '需核对'}`, bad: !isMatched }
}

function studentLine(student: FinalFileReview['students'][number], { projects }: FinalFileReview) {
  const { studentNumber, studentUid, name, className, status, values } = student
  const results = values.map(({ projectKey, raw }) => {
    // Values refer to projects by key; one whose key is not in the review is still listed, under a
    // general word.
    const project = projects.find(({ key }) => key === projectKey)
    return `${project ? project.name + kindWord(project.kind) : '项目'}：${raw || '未填'}`
  })
  const text = (
    <>
      <b>
        {studentNumber || studentUid || '无学号'} {name}
      </b>
      {` · ${className} · ${status === 'matched' ? '电脑名册已核对' : '身份待核对'}`}
      <br />
      {results.join(' · ')}
    </>
  )
  // The mark is narrower than the wording above: every status but 'matched' reads as identity to
  // be checked, yet only 'blocked' is marked bad.
  return { text, bad: status === 'blocked' }
}
