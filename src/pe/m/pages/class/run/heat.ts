import { computed, type ReadonlySignal } from '@preact/signals'
import type { Say } from '../../../recording/messages.ts'
import { readResult, secondsText } from '../entry/results.ts'
import type { Scoring } from '../entry/scoring.ts'
import type { TestBook } from '../test/book.ts'
import { type ClassTest, type Lap, type Pupil, rowOf } from '../test/class-test.ts'

/** Times on their way from the stopwatch to the runners. */
export interface Heat {
  readonly laps: ReadonlySignal<readonly Lap[]>
  /** How many laps have their student. */
  readonly bound: ReadonlySignal<number>
  /** Why no new timing may start; empty when it may. */
  refusesStart(): string
  lap(ms: number): void
  /** The timing has ended. Without laps, its time is the result of one runner. */
  stop(ms: number): void
  bind(at: number, uid: string): boolean
  unbind(at: number): boolean
  /** Exchanges the runners of this lap and the next. */
  swap(at: number): boolean
  remove(at: number): boolean
  /** Adds a time that was typed. */
  insert(text: string): boolean
  clear(): boolean
  /** Takes over times that were measured on another page. */
  take(laps: readonly string[]): boolean
  /** Makes the laps that have their student into scores. */
  save(): void
}

interface Deps {
  book: TestBook
  scoring: Scoring
  pupils: readonly Pupil[]
  mayRecord(): boolean
  /** Hands over what was saved. */
  send(): void
  say: Say
}

export function createHeat({ book, scoring, pupils, mayRecord, send, say }: Deps): Heat {
  const laps = computed(() => book.test.value.laps)
  const nobody = { key: '', name: '' }

  const edit = (change: (laps: Lap[]) => Lap[] | undefined): boolean => {
    if (!mayRecord()) {
      say('warn', '当前课次或名单已变化，计次仍保留，请重新核对')
      return false
    }
    const next = change([...laps.peek()])
    return next !== undefined && book.change({ ...book.test.peek(), laps: next })
  }
  const replace = (at: number, owner: Pick<Lap, 'key' | 'name'>) =>
    edit((all) => all.map((lap, place) => (place === at ? { ...lap, ...owner } : lap)))

  return {
    laps,
    bound: computed(() => laps.value.filter(({ key }) => key).length),

    refusesStart() {
      if (!mayRecord()) return '请先核对本轮成绩和当前名单'
      const left = laps.peek().length
      return left > 0 ? `上一轮还有 ${left} 条成绩没处理，请先保存或清除本轮计时` : ''
    },
    lap(ms) {
      const test = book.test.peek()
      book.add({ ...test, laps: [...test.laps, { raw: secondsText(ms), ...nobody }] })
    },
    stop(ms) {
      const test = book.test.peek()
      if (test.laps.length > 0) return
      const { selected, inputs } = test
      const raw = secondsText(ms)
      book.add(selected ? { ...test, inputs: { ...inputs, [selected]: raw } } : { ...test, unassigned: raw })
    },

    bind(at, uid) {
      const pupil = pupils.find((one) => one.uid === uid)
      if (rowOf(book.test.peek(), uid)) {
        say('warn', '该学生本项目已录成绩，如需修改请先点他的名字改成绩')
        return false
      }
      const taken = laps.peek().some(({ key }) => key === uid)
      return !!pupil?.certain && !taken && replace(at, { key: uid, name: pupil.name })
    },
    unbind: (at) => replace(at, nobody),
    swap: (at) =>
      edit((all) => {
        const [first, second] = [all[at], all[at + 1]]
        if (!first || !second) return undefined
        all.splice(at, 2, { ...second, raw: first.raw }, { ...first, raw: second.raw })
        return all
      }),
    remove: (at) => edit((all) => all.filter((_, place) => place !== at)),
    insert(text) {
      const value = readResult(text, book.item.peek().preset)
      return value !== undefined && edit((all) => [...all, { raw: String(value), ...nobody }])
    },
    clear() {
      const count = laps.peek().length
      if (!edit(() => [])) return false
      say('ok', `已清除 ${count} 条计时成绩`, { ms: 4000 })
      return true
    },
    take: (times) => edit((all) => [...all, ...times.map((raw) => ({ raw, ...nobody }))]),

    save() {
      if (!mayRecord()) return say('warn', '当前课次或名单已变化，计次仍保留，请重新核对')
      const item = book.item.peek()
      let test: ClassTest = book.test.peek()
      let trouble = ''
      for (const lap of test.laps) {
        const pupil = pupils.find(({ uid }) => uid === lap.key)
        const raw = readResult(lap.raw, item.preset)
        if (!pupil || raw === undefined) continue
        const recorded = rowOf(test, pupil.uid)
          ? '该学生已有另一条登记，不能按同分数认领计次；请核对原记录'
          : scoring.record(test, item, pupil, raw)
        if (typeof recorded === 'string') trouble ||= recorded
        else test = { ...recorded, laps: recorded.laps.filter((one) => one !== lap) }
      }
      // One step: a lap is either still a lap or already a score, whatever happens to the phone.
      const saved = laps.peek().length - test.laps.length
      if (!book.change(test)) return
      if (trouble) say('warn', `本组未全部存入手机待传队列，剩余计次已保留：${trouble}`)
      else say('ok', `本组 ${saved} 人的成绩已保存`)
      send()
    },
  }
}
