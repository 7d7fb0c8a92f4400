import { signal } from '@preact/signals'
import { listOf } from '../../../../../kit/plain-data.ts'
import { PE_M_SYNTH } from '../../../../analysis/demo/pe-m-synth.ts'
import type { AnalysisFeed } from '../../../../analysis/feed/feed.ts'
import { readFeedFile } from '../../../../analysis/feed/feed-file.ts'
import { PE_M_FEED } from '../../../../analysis/feed/pe-m-feed.ts'
import type { ComputerReader } from '../computer/computer.ts'
import { failureText } from '../failure-text.ts'
import type { IdentityClient } from '../identity/identity.ts'
import { type Demo, underStandard } from './demos.ts'
import { outboxRemarks, registrationRemarks, type Selection } from './selection.ts'

export type Sources = ReturnType<typeof createSources>

interface Deps {
  identity: Pick<IdentityClient, 'run'>
  computer: ComputerReader
  visible(): boolean
  /** The teacher's choice has come. */
  onChosen(selection: Selection): void
}

interface Loading {
  words: string
  /** Only what is on the screen already is read anew. */
  renewing: boolean
}

/** UTF-8 needs at most three bytes for a unit of text: a larger file is too long without being read. */
const BYTES_PER_UNIT = 3

/** Where the feed comes from. Only the latest choice counts, and one that fails leaves the feed before it. */
export function createSources({ identity, computer, visible, onChosen }: Deps) {
  const selection = signal<Selection>()
  /** Whether the other sources are laid out. */
  const choosing = signal(false)
  const loading = signal<Loading>()
  const failure = signal('')

  function cancel(): void {
    if (!loading.value) return
    if (loading.value.renewing) selection.value = undefined
    loading.value = undefined
    computer.cancel()
  }

  async function load(
    own: Loading,
    read: (wanted: () => boolean) => Promise<Selection | null>,
  ): Promise<void> {
    if (loading.value) computer.cancel()
    const wanted = () => loading.value === own
    loading.value = own
    if (!own.renewing) failure.value = ''
    try {
      const come = await read(wanted)
      if (!wanted() || !come) return
      selection.value = come
      if (own.renewing) return
      choosing.value = false
      onChosen(come)
    } catch (error) {
      if (!wanted()) return
      // Hidden once more, the page will read again on the next return.
      if (own.renewing && !visible()) return
      if (own.renewing) selection.value = undefined
      failure.value = failureText(error)
    } finally {
      if (wanted()) loading.value = undefined
    }
  }

  const choose = (words: string, read: Parameters<typeof load>[1]) => load({ words, renewing: false }, read)

  async function outbox(): Promise<Selection> {
    const { feed, summary } = await identity.run(({ key }) => PE_M_FEED.feedFromQueue({ ownerScope: key }))
    return { feed, remarks: outboxRemarks(summary), again: outbox }
  }

  async function merged(file: AnalysisFeed): Promise<Selection> {
    const { feed, remarks } = await outbox()
    try {
      // The outbox comes second: what was recorded last counts. A merge would drop what the file says that it lacks.
      const both = PE_M_FEED.mergeFeed(file, feed)
      for (const part of ['identity', 'fitness', 'final', 'entrance', 'team'] as const) {
        const { incomplete, incompleteReason, truncated } = file[part]
        Object.assign(both[part], { incomplete, incompleteReason, truncated })
      }
      const label = `合并：${file.source.fileName || '导入数据包'} + 本机待传登记`
      return { feed: both, label, remarks, again: () => merged(file) }
    } catch {
      throw new Error('数据包里有无法读取的记录，没有合并。')
    }
  }

  async function snapshot(requestId: string, address: string): Promise<Selection> {
    const { feed, label, scope } = await computer.read(requestId, address)
    return {
      feed: oldestFirst(feed),
      label,
      covers: scope,
      madeFor: scope,
      remarks: [],
      again: () => snapshot(requestId, address),
    }
  }

  async function registrations(requestId: string): Promise<Selection> {
    const { feed, label, scope, summary } = await computer.queueRead(requestId)
    const remarks = registrationRemarks(summary)
    return { feed, label, covers: scope, madeFor: scope, remarks, again: () => registrations(requestId) }
  }

  async function imported(file: File): Promise<Selection> {
    const most = PE_M_FEED.MAX_FILE_BYTES
    const text = await file.slice(0, (most + 2) * BYTES_PER_UNIT).text()
    const { feed, origin } = readFeedFile(text, file.name)
    return { feed: origin === 'computer' ? oldestFirst(feed) : feed, remarks: [`文件：${file.name}`] }
  }

  return {
    selection,
    choosing,
    loading,
    failure,
    cancel,
    dismissFailure(): void {
      failure.value = ''
    },
    reread: () => choose('正在重新读取…', async () => (await selection.value?.again?.()) ?? null),
    readOutbox: () => choose('正在读取本机待传登记…', outbox),
    importFile: (file: File) => choose('正在读取数据包…', () => imported(file)),
    mergeWithOutbox: (file: AnalysisFeed) => choose('正在合并…', () => merged(file)),
    readComputer: (requestId: string, address: string) =>
      choose('正在读取电脑资料…', () => snapshot(requestId, address)),
    readRegistrations: (requestId: string) =>
      choose('正在读取 APP 任务登记…', () => registrations(requestId)),
    makeDemo: ({ kind, business }: Demo, region: string) =>
      choose('正在生成演示数据…', async (wanted) => {
        const options = kind === 'entrance' ? underStandard(region) : {}
        const feed = await PE_M_SYNTH.generateAsync(kind, { ...options, isCancelled: () => !wanted() })
        return feed && { feed, madeFor: business, remarks: [] }
      }),
    /** Reads anew what belongs to the teacher, the outbox at first. A choice that is on its way goes before. */
    async renew(): Promise<void> {
      const again = selection.value ? selection.value.again : outbox
      if (again && !loading.value) await load({ words: '正在读取最新记录…', renewing: true }, again)
    },
  }
}

/** A computer lists its newest fitness batch first; every other source, and whatever reads a feed, the oldest. */
function oldestFirst(feed: AnalysisFeed): AnalysisFeed {
  return { ...feed, fitness: { ...feed.fitness, batches: [...listOf(feed.fitness?.batches)].reverse() } }
}
