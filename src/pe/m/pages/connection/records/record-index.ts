import type { KeyStore, PageWorld } from '../../../../../kit/env/env.ts'
import { published } from '../../../../../kit/publish.ts'
import { errorText } from '../../../../../kit/text/error-text.ts'
import type { WatchTeacherContext } from '../../../hub/account/teacher-context.ts'
import { HubError } from '../../../hub/hub-error.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { lessonOfRecord } from '../../../shell/lessons/record-lesson.ts'
import { withLesson } from '../../../shell/lessons/resolution.ts'
import { wayToRecord } from './link.ts'
import { collectRecords, isHere, type RecordFilter, type RecordIndexRow, type RecordSource } from './rows.ts'
import { selectRecords } from './selection.ts'

/** Cards that are drawn at first, and once more for each press. */
const STEP = 20
/** Record numbers that the hub asks for at once. */
const RECEIPTS_AT_ONCE = 100

export const FILTERS: readonly RecordFilter[] = [
  'attention',
  'needs',
  'queued',
  'received',
  'committed',
  'all',
]

const CHANGED = '教师账号、学校或电脑已切换，请重新打开连接页核对记录。'
const UNREADABLE = '记录归属暂不能核对，请重新打开连接页；手机原件仍保留。'

type IndexHub = RecordSource &
  Pick<MHub, 'verifyNativeAccount' | 'flushQueue' | 'retryFailedClassscore' | 'refreshReceipts'> &
  Partial<
    Pick<
      MHub,
      'navigationToken' | 'accountGeneration' | 'formScope' | 'getConfig' | 'connection' | 'localDate'
    >
  >

export interface IndexWorld {
  page: Pick<PageWorld, 'open'>
  local: KeyStore
}

/** The place in the list to come back to. It names records, never students. */
export interface RecordListBookmark {
  qid: string
  filter: RecordFilter
  limit: number
  focused: boolean
  /** What a search had found; null when nothing was searched. */
  ids: string[] | null
}

export interface IndexOptions {
  hub: IndexHub
  /** Shows this record alone. */
  qid?: string | undefined
  /** With it the list outlasts a glance at another app; without it every change of the account ends it. */
  watchTeacher?: WatchTeacherContext | undefined
  onLeave?: ((bookmark: RecordListBookmark) => void) | undefined
  onClose?: (() => void) | undefined
}

/** What is being done; `retry` without a number is for all records. */
export type IndexWork = { kind: 'refresh' | 'leave' } | { kind: 'retry'; qid: string }

export interface IndexView {
  rows: readonly RecordIndexRow[]
  /** Those that pass filter, search and focus, in the order to show them. */
  selected: readonly RecordIndexRow[]
  filter: RecordFilter
  limit: number
  search: string
  focused: string
  /** An earlier result is shown. */
  among: boolean
  /** The record that the teacher has just come back from. */
  anchor: string
  canReturn: boolean
  message: string
  work: IndexWork | undefined
}

export interface IndexScreen {
  shown(): boolean
  show(shown: boolean): void
  /** Draws at once. */
  draw(view: IndexView): void
  /** Takes everything away, but for the warning. */
  clear(warning: string): void
  scrollTo(place: 'top' | 'anchor'): void
}

export interface MountedIndex {
  /** The host's own state has changed. */
  update(): void
  open(): void
  /** Goes back to a kept place; false when that record cannot be shown any more. */
  restore(bookmark: RecordListBookmark | null | undefined): boolean
  /** Stops the list for good. */
  pause(): void
}

export interface RecordIndex extends MountedIndex {
  close(): void
  choose(filter: RecordFilter): void
  search(text: string): void
  clearSearch(): void
  showMore(): void
  showAll(): void
  /** From a record's card to one that it belongs to. */
  showRelated(qid: string, from: string): void
  returnToList(): void
  refresh(): Promise<void>
  /** Sends again under the records' own numbers; without a number all that can be. */
  retry(qid?: string): Promise<void>
  /** Goes to the page where the record was made. */
  follow(qid: string): Promise<void>
}

export function createRecordIndex(
  options: IndexOptions,
  screen: IndexScreen,
  { page, local }: IndexWorld,
): RecordIndex {
  const { hub } = options
  const begin = {
    limit: STEP,
    search: '',
    among: null as ReadonlySet<string> | null,
    anchor: '',
  }
  let list = {
    ...begin,
    filter: undefined as RecordFilter | undefined,
    focused: String(options.qid ?? '').slice(0, 160),
    returnTo: null as RecordListBookmark | null,
    message: '',
    work: undefined as IndexWork | undefined,
  }
  let rows: readonly RecordIndexRow[] = []
  let identity: string | undefined
  let stopped = false
  let paused = false

  const stop = (warning: string) => {
    stopped = true
    rows = []
    watch?.stop()
    screen.clear(warning)
  }
  const watch = options.watchTeacher?.({
    returned: () => screen.shown() && paint(),
    gone: () => stop(CHANGED),
  })

  const identityNow = () => {
    try {
      return JSON.stringify([hub.accountGeneration?.(), hub.formScope?.(), hub.draftScope()])
    } catch {
      return undefined
    }
  }
  /** Whether the list may go on. While the teacher is being checked it may not, and is not judged either. */
  const isCurrent = () => {
    if (stopped || watch?.state() === 'checking') return false
    const now = identityNow()
    identity ??= now
    if (now !== undefined && now === identity) return true
    stop(CHANGED)
    return false
  }
  const isStillCurrent = async () => {
    await watch?.same()
    return isCurrent()
  }

  const read = () => {
    if (!isCurrent()) return false
    try {
      rows = collectRecords(hub)
      return true
    } catch {
      stop(UNREADABLE)
      return false
    }
  }
  const selection = (filter: RecordFilter) => selectRecords(rows, { ...list, filter })

  const paint = () => {
    if (!read()) return
    const follows = !list.focused && rows.some(({ state }) => state !== 'committed')
    list.filter ??= follows ? 'attention' : 'all'
    const { filter, among, returnTo, ...rest } = list
    screen.draw({
      ...rest,
      rows,
      filter,
      selected: selection(filter),
      among: among !== null,
      canReturn: returnTo !== null,
    })
  }

  const change = (changes: Partial<typeof list>) => {
    if (list.work || !isCurrent()) return false
    list = { ...list, ...changes }
    paint()
    return true
  }

  const bookmark = (qid: string): RecordListBookmark => {
    const { filter = 'all', limit, focused, search, among } = list
    const searched = search.trim() !== '' || among !== null
    const ids = searched ? selection(filter).map((row) => row.qid) : null
    return { qid, filter, limit, focused: focused !== '', ids }
  }

  /** One thing at a time. What it resolves to, or its failure, becomes the message. */
  const work = async (
    what: IndexWork,
    message: string,
    run: () => Promise<string | undefined>,
    failure: (error: unknown) => string,
  ) => {
    if (!change({ work: what, message })) return
    let outcome: string | undefined
    try {
      outcome = await run()
    } catch (error) {
      outcome = failure(error)
    }
    const current = await isStillCurrent()
    list = { ...list, work: undefined, message: outcome ?? '' }
    if (current) paint()
  }

  const refreshReceipts = async () => {
    const mine = collectRecords(hub).filter(({ target, qid }) => target === 'current' && qid)
    // Those whose state may still change come first.
    const ordered = [
      ...mine.filter(({ state }) => state !== 'committed'),
      ...mine.filter(({ state }) => state === 'committed'),
    ]
    let found = 0
    for (let at = 0; at < ordered.length; at += RECEIPTS_AT_ONCE) {
      const group = ordered.slice(at, at + RECEIPTS_AT_ONCE)
      found += (await hub.refreshReceipts(group.map(({ qid }) => qid))).length
      if (!(await isStillCurrent())) return undefined
    }
    return found > 0
      ? `已核对 ${found} 条电脑回执，是否入账请看每条记录的状态。`
      : '已核对当前清单，暂未读到电脑回执。请保留手机记录，稍后再刷新。'
  }

  const resend = async (qid: string) => {
    const all = collectRecords(hub)
    const wanted = all.filter((row) => row.retryMode && (!qid || row.qid === qid))
    if (wanted.some((row) => row.retryMode === 'queue')) {
      // One flush sends whatever waits: it must not take along what has to be looked at first.
      if (all.some((row) => row.pendingSend && row.retryMode !== 'queue')) {
        throw new HubError('还有来源或回执待核对的原件，请先在原电脑核对后再补传')
      }
      // The outbox keeps still while the computer counts as out of reach: ask whether it is back.
      if (hub.connection && hub.connection().mode !== 'connected') await hub.getConfig?.(true)
      if (!(await isStillCurrent())) return
      await hub.flushQueue()
    }
    for (const row of wanted.filter(({ retryMode }) => retryMode === 'classscore')) {
      if (!(await isStillCurrent())) return
      await hub.retryFailedClassscore(row.qid)
    }
  }

  const checkWithComputer = (what: IndexWork, message: string) =>
    work(
      what,
      message,
      async () => {
        await hub.verifyNativeAccount()
        if (!(await isStillCurrent())) return undefined
        if (what.kind === 'retry') await resend(what.qid)
        return (await isStillCurrent()) ? refreshReceipts() : undefined
      },
      (error) => `本次未完成：${errorText(error, '暂时连不上原电脑')}；手机原件仍保留。`,
    )

  const leaveFor = async (qid: string) => {
    if (!hub.getConfig) throw new HubError('无法刷新电脑名单，请回原电脑核对')
    const config = await hub.getConfig(true)
    if (!(await isStillCurrent())) return undefined
    const row = collectRecords(hub).find((one) => one.qid === qid)
    const link = row && wayToRecord(row, hub, local)
    if (!link) throw new HubError('名单、账号或原班级已变化，请核对原班级')
    const made = { ...row, peClassId: new URLSearchParams(link.split('?')[1]).get('pcid') ?? '' }
    const address = withLesson(link, hub.localDate && lessonOfRecord(local, config, hub.localDate(), made))
    options.onLeave?.(bookmark(qid))
    published<{ forward?(address: string): void }>('PE_M_NAV')?.forward?.(address)
    page.open(address)
    return undefined
  }

  const restore: RecordIndex['restore'] = (kept) => {
    if (!kept || !FILTERS.includes(kept.filter) || !read()) return false
    if (!rows.some((row) => row.qid === kept.qid && isHere(row))) return false
    list = {
      ...list,
      filter: kept.filter,
      limit: Math.max(STEP, Math.min(kept.limit || STEP, rows.length)),
      focused: kept.focused ? kept.qid : '',
      anchor: kept.qid,
      search: '',
      among: kept.ids ? new Set(kept.ids) : null,
      message: '',
    }
    screen.show(true)
    paint()
    screen.scrollTo('anchor')
    return true
  }

  return {
    update() {
      // A closed list costs nothing: it is read, and judged, when it is opened.
      if (screen.shown()) paint()
      else if (watch?.state() !== 'checking') identity ??= identityNow()
    },
    open() {
      if (paused) return
      screen.show(true)
      paint()
      screen.scrollTo('top')
    },
    restore,
    pause() {
      paused = true
      stop('')
      screen.show(false)
    },

    close() {
      if (list.work || !isCurrent()) return
      screen.show(false)
      options.onClose?.()
    },
    choose: (filter) => void change({ filter, limit: STEP, anchor: '' }),
    search(search) {
      if (!isCurrent()) return
      // Also while work is under way: the field shows what was typed.
      list = { ...list, ...begin, search }
      paint()
    },
    clearSearch: () => void change(begin),
    showMore: () => void change({ limit: list.limit + STEP }),
    showAll: () => void change({ focused: '', returnTo: null, filter: 'all', search: '', limit: STEP }),
    showRelated(qid, from) {
      if (list.work || !read() || !rows.some((row) => row.qid === qid && isHere(row))) return
      const returnTo = list.returnTo ?? bookmark(from)
      if (change({ ...begin, returnTo, focused: qid, filter: 'all', anchor: list.anchor })) {
        screen.scrollTo('top')
      }
    },
    returnToList() {
      const { returnTo } = list
      if (list.work || !isCurrent()) return
      list = { ...list, returnTo: null }
      if (!restore(returnTo)) paint()
    },
    refresh: () => checkWithComputer({ kind: 'refresh' }, '正在核对电脑回执…'),
    retry: (qid = '') => checkWithComputer({ kind: 'retry', qid }, '正在按原记录号重试…'),
    follow: (qid) =>
      work(
        { kind: 'leave' },
        '正在用原电脑名单核对入口…',
        () => leaveFor(qid),
        (error) => `本次没有跳转：${errorText(error, '电脑名单暂时无法核对')}。手机原件和回执仍保留。`,
      ),
  }
}
