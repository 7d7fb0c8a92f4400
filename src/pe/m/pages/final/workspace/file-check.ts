/*
 * Reads a chosen score file on the phone, reviews it against the open exam and the class roster,
 * and publishes either the review or a line of text in one signal. The variable latest ties the
 * steps together: a result is shown only while its file is still the one chosen last.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import { listOf } from '../../../../../kit/plain-data.ts'
import { type FinalFileReview, reviewAgainstConfig } from '../../../../final/score-file/review.ts'
import type { ClassRoster } from '../../../recording/class/roster.ts'
import { PageEnded, type PageLife } from '../../../recording/page-life.ts'
import type { Exam } from '../work/exams.ts'
import { failureText, readScoreFile } from './files.ts'

/** Holds a score file against the open exam. Nothing of it is kept or sent. */
export interface FileCheck {
  /** The review of the file chosen last, or a word on why there is none. */
  readonly shown: ReadonlySignal<{ review: FinalFileReview; fileName: string } | string>
  previewFile(file: File): Promise<void>
}

interface Deps {
  life: PageLife
  roster: ClassRoster
  exam: ReadonlySignal<Exam>
}

export function createFileCheck({ life, roster, exam }: Deps): FileCheck {
  const { className, classId, students } = roster
  const shown = signal<FileCheck['shown']['value']>('')
  let latest: File | undefined

  // The callback also runs once on subscribing, when latest is still undefined, so the text stays
  // empty. On a later switch, clearing latest makes a check that is still running drop its result.
  exam.subscribe(() => {
    if (latest) shown.value = '考试已切换，请重新选择文件核对。'
    latest = undefined
  })

  async function check(file: File): Promise<FinalFileReview> {
    const preview = await life.wait(readScoreFile(file, { className }))
    // A roster without a class id keeps all classes. Ids are compared as text, so a numeric 12 in
    // the config matches '12'.
    const classes = life.config.classes?.filter(
      ({ id, class_id }) => !classId || String(id ?? class_id) === classId,
    )
    const finalBatches = listOf(life.config['finalBatches']).map((batch) => Object(batch) as object)
    return reviewAgainstConfig(preview, {
      className,
      batchId: exam.peek().id,
      classes,
      students,
      finalBatches,
    })
  }

  return {
    shown,
    async previewFile(file) {
      if (!life.holds()) return
      latest = file
      shown.value = '正在手机里读取文件并核对名单…'
      try {
        const review = await check(file)
        // If file A is slow and B is chosen meanwhile, A finishes with latest at B and is ignored.
        if (latest === file) shown.value = { review, fileName: file.name || '未命名文件' }
      } catch (error) {
        if (latest === file && !(error instanceof PageEnded))
          shown.value = `文件预览失败：${failureText(error)}`
      }
    },
  }
}
