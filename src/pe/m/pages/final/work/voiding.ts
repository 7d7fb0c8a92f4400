/*
 * Takes a typed name to one student of the class, has the strike confirmed, and hands the computer
 * a request to void that student's results in the open exam. voidByName drives the steps in a
 * fixed order: find the student, gather the results to show, ask, then send. The choice, the
 * confirmation and the sending all go through life.wait, and a PageEnded on the way ends the run
 * without a message.
 */
import type { ReadonlySignal } from '@preact/signals'
import { errorText } from '../../../../../kit/text/error-text.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { Say } from '../../../recording/messages.ts'
import { PageEnded, type PageLife } from '../../../recording/page-life.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import { confirms, NOT_UNIQUE } from '../words.ts'
import type { Book } from './book.ts'
import { nameOf } from './exams.ts'
import { distinctName, type Pupil } from './pupils.ts'
import { rowOf } from './sheet.ts'
import { resultOf, type Standing } from './standings.ts'
import type { Submissions } from './submissions.ts'
import type { Voids } from './voids.ts'

export interface VoidingDeps {
  hub: Pick<MHub, 'sheet' | 'snack'>
  life: PageLife
  handOver: Pick<HandOver, 'has'>
  book: Book
  pupils: readonly Pupil[]
  standings: ReadonlySignal<ReadonlyMap<string, Standing>>
  submissions: Submissions
  voids: Voids
  say: Say
}

/** Asks the computer to strike the results that the student of this name has in the open exam. */
export async function voidByName(deps: VoidingDeps, typed: string): Promise<void> {
  const { hub, life, book, pupils, say } = deps
  const exam = book.exam.peek()
  const snack = (text: string) => hub.snack(text, { label: '知道了' })
  if (!life.holds()) return say('bad', '电脑配对已变化，请重新打开本页')
  if (!exam.id) return say('bad', '还没选考试，无法删除')
  if (!typed.trim()) return
  try {
    const pupil = await findPupil(deps, typed.trim())
    if (!pupil) return
    const name = distinctName(pupil, pupils)
    const results = resultsOf(deps, pupil)
    // Two or more results are announced as the whole exam and listed one by one; with one result
    // or none the question stands alone.
    const what = results.length > 1 ? '全部项目的成绩' : '的成绩'
    const question = `删除 ${name} 在「${exam.name || exam.id}」里${what}？电脑同步作废，原件留痕可追溯。`
    const list = results.length > 1 ? results.join('、') : ''
    if (!(await life.wait(confirms(hub, question, '删除', list)))) return
    await sendVoid(deps, pupil)
    snack(`已提交删除：${name}`)
  } catch (error) {
    // Reasons thrown by sendVoid arrive here too, so a void that was not handed over is shown with
    // its cause.
    if (!(error instanceof PageEnded)) snack(`删除未完成：${errorText(error, '请检查连接')}`)
  }
}

/** By a bare name the computer would strike every namesake of the school. */
async function findPupil({ hub, life, pupils, say }: VoidingDeps, name: string): Promise<Pupil | undefined> {
  const named = pupils.filter((pupil) => pupil.name === name || pupil.student.name === name)
  // Namesakes are told apart by number, so the numbers must differ: two students who both have
  // number 3 give a set of size 1 against 2 names, and the request is refused before a choice is
  // offered.
  const numbers = new Set(named.map(({ number }) => number))
  if (
    named.length === 0 ||
    numbers.size < named.length ||
    !named.every(({ uid, certain }) => uid && certain)
  ) {
    say('bad', NOT_UNIQUE)
    return undefined
  }
  if (named.length === 1) return named[0]
  const choices = named.map((pupil) => ({
    k: pupil.key,
    label: distinctName(pupil, pupils),
    hint: pupil.sex,
  }))
  const key = await life.wait(hub.sheet(`班里有 ${named.length} 位${name}，请按学号选择`, choices))
  // A key that matches nobody gives undefined, and voidByName then stops before it asks or sends.
  return named.find((pupil) => pupil.key === key)
}

/** What the void will strike, as far as the phone knows it: the computer's scores of the open item alone. */
function resultsOf({ book, standings }: VoidingDeps, pupil: Pupil): string[] {
  const exam = book.exam.peek()
  return exam.items.flatMap((item) => {
    // False for each item but the open one, so a standing cannot be listed under another item.
    const there = item === book.item.peek() && standings.peek().get(pupil.key)
    const here = book.sheetsOf({ exam, item }).flatMap((sheet) => rowOf(sheet, pupil)?.raw ?? [])
    // Rows on the phone win over the computer's standing, which fills in only when the sheets of
    // this item hold no result for the student.
    const results = here.length > 0 || !there ? here : [resultOf(there)]
    return results.map((result) => `${nameOf(item)}\u00a0${result}`)
  })
}

async function sendVoid(
  { life, handOver, book, submissions, voids }: VoidingDeps,
  pupil: Pupil,
): Promise<void> {
  const exam = book.exam.peek()
  // A result that followed the void would bring the student back.
  const isInOrder = await life.wait(submissions.sendSheets(voids.sheetsOf(exam)))
  // Stops before a void is stored, so a failure here leaves nothing to take back.
  if (!isInOrder) throw new Error(submissions.stuck.peek())
  // Adding notes the record numbers that the sheets carry at this moment as the ones to strike,
  // which is another reason to send the sheets first.
  const qid = voids.add(exam, pupil)
  await life.wait(submissions.send())
  // Success is judged by whether the hand-over holds this very number, not by what send returns.
  if (handOver.has({ qid })) return
  // Read before the request is dropped and sending starts again, as that may change the text.
  const reason = submissions.stuck.peek()
  // Without this the request would stay among the unsent ones and go out later, though the teacher
  // is told that it failed.
  voids.forget(qid)
  void submissions.send()
  throw new Error(reason)
}
