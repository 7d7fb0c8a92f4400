/*
 * Runs the page on which a phone is paired with the teacher's computer, and holds what it
 * displays. Its steps (refresh, resume, search, connect) exclude one another through the shared
 * work signal. Nothing from the phone's records is painted until the account check has set proven,
 * and hide withdraws that again when ownership is in doubt. Painting reads the hub afresh into a
 * single view and passes the result on to the transfers and the list of records. A manual refresh
 * or resume that loses the computer goes on to a search, which hands back to one of the two when
 * it succeeds.
 */
import { batch, type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import { errorText } from '../../../../kit/text/error-text.ts'
import { OWNER_REFUSAL } from '../../hub/account/owner-scope.ts'
import { localConfigOf } from '../../hub/config/local-config.ts'
import { errorFlags, HubError } from '../../hub/hub-error.ts'
import { pairingAddress } from '../../hub/link/pair-address.ts'
import type { HubConfig, PairOperation } from '../../hub/records.ts'
import type { LocalTransfer } from '../../hub/transfer/envelope.ts'
import { classesLeftBehind } from './left-behind.ts'
import { createMessages, type Messages } from './messages.ts'
import { createPairPanel, type OpenScanner, type PairPanel } from './pair-panel.ts'
import { createMyRecords, type RecordsParts } from './records/my-records.ts'
import { collectRecords, countRecords } from './records/rows.ts'
import {
  CHECKING,
  isPaired,
  type PageView,
  pairedText,
  recordsText,
  rosterLines,
  statusCard,
  UNPROVEN,
  UNREAD,
} from './state.ts'
import { createTeacher } from './teacher.ts'
import { createTransfers, type Transfers } from './transfers/create-transfers.ts'

/** What is under way. Another step of the connection waits until it has ended. */
export type Work = 'refresh' | 'resume' | 'search' | 'connect'

export interface ConnectionPage {
  readonly view: ReadonlySignal<PageView>
  readonly work: ReadonlySignal<Work | undefined>
  readonly message: Messages['shown']
  readonly panel: PairPanel
  readonly transfers: Transfers
  /** Does what the page was opened for. */
  start(): Promise<void>
  /**
   * Counts as the teacher's own request, so a computer out of reach is searched for, which start
   * does not do.
   */
  reconnect(): Promise<void>
  /**
   * Fetches the roster without sending the queue; with no pairing it shows the panel instead.
   */
  refreshRoster(): Promise<void>
  /** Pairs with the computer whose address stands in the panel. */
  connect(): Promise<void>
  openRecords(): Promise<void>
  /** Where the classes can be looked through. */
  classesAddress(): string
}

/**
 * The qid is left out because the page takes it from its own address.
 */
export interface PageParts extends Omit<RecordsParts, 'qid'> {
  env: Pick<Env, 'page' | 'clock' | 'app' | 'local'>
  /** Reads in short steps what the list of records is made of. */
  loadReceipts(): Promise<void>
  openScanner: OpenScanner
  pack: LocalTransfer['createBatches']
  /**
   * Answering false ends the pairing before the computer is contacted.
   */
  ask(question: string): Promise<boolean>
}

export function createConnectionPage(parts: PageParts): ConnectionPage {
  const { env, hub, watchTeacher } = parts
  const { page } = env
  const openedFor = (purpose: string) => page.address().hash === purpose
  const qid = page.address().searchParams.get('qid') ?? ''
  const view = signal(UNREAD)
  const work = signal<Work>()
  const messages = createMessages()
  const teacher = createTeacher(hub, watchTeacher)
  const panel = createPairPanel(parts.openScanner, messages)
  const records = createMyRecords({ ...parts, qid })
  const insideApp = () => env.app()?.isNative() === true
  // The arrow puts off the lookup of paint, which is declared further down; passing paint itself
  // would throw here.
  const transfers = createTransfers({ ...parts, insideApp, teacher, messages, repaint: () => paint() })

  /** It is proven whose the records on this phone are, and for which computer: they may be shown. */
  let proven = false
  /** Resolves when the list of records can be drawn at once. */
  let listReady: Promise<void> | undefined
  // Turns true once loading has ended, even in failure. Until then the view keeps the unread text
  // instead of a count.
  let canList = false
  /** The first word on the computer is still awaited. */
  let reading = true
  /** The saved pairing has to be admitted anew before anything else can work. */
  let mustResume = openedFor('#resume-current')
  let chromeMounted = false
  // Lets a refresh tell whether a roster was announced while it ran, by comparing the number
  // before and after.
  let configsHeard = 0
  /** The page works from the phone's own roster, which may grow while it is open. */
  let phoneOnly = false
  // Undefined means not counted yet, which must not be taken for 0: only a true 0 tells the
  // teacher that there are no records.
  let recordCount: number | undefined
  let paintsSoon = false

  const isConnected = () => hub.connection().mode === 'connected'

  // Withdraws the proof first, so later paints return at once until becomeProven has run again.
  const hide = (error: unknown) => {
    proven = false
    records.stop()
    transfers.hide()
    view.value = {
      ...view.value,
      card: UNPROVEN,
      roster: { ...view.value.roster, note: '名单归属尚未核对，原手机资料仍保留。请重新连接后刷新。' },
      records: '原件尚未核对',
    }
    // Can only be switched on here; a failure without the flag must not cancel an earlier demand.
    // A completed pairing clears it.
    mustResume ||= errorFlags(error).storageBootstrapRequired === true
    messages.unreached(errorText(error, '原电脑资料暂不能核对，请重新扫码；原件仍保留'))
  }

  const read = (given: HubConfig | undefined) => {
    const connection = hub.connection()
    const paired = isPaired(connection, hub.computerAddress())
    // Only a fresh config decides this. Repaints come without one and keep the last answer, so a
    // roster that grows on the phone is read anew each time.
    if (given) phoneOnly = given.__local === true
    const config = given ?? hub.cachedConfig() ?? (phoneOnly ? localConfigOf(hub.localRoster()) : null)
    // Read once, so that the counts and the transfers work from the same queue within one paint.
    const queue = hub.queueSummary()
    const { draftScope, weekLog, receiptRecordSummary } = hub
    const hubNow = { draftScope, weekLog, receiptRecordSummary, queueSummary: () => queue }
    const counts = canList ? countRecords(collectRecords(hubNow)) : undefined
    recordCount = counts?.all
    const checking = reading && connection.mode === 'connecting'
    // Whoever watches sees the card, the transfers and the panel change together, never halfway.
    batch(() => {
      view.value = {
        card: checking ? CHECKING : statusCard(connection, paired),
        paired,
        roster: rosterLines(config, connection.mode),
        records: counts ? recordsText(counts) : UNREAD.records,
      }
      transfers.update(isConnected(), queue)
      if (!paired) panel.open()
    })
  }

  const paint = (given?: HubConfig) => {
    // An unfinished check of the teacher also blocks painting, since its outcome may take the
    // proof away.
    if (!proven || teacher.checking()) return
    try {
      read(given)
      if (canList) records.update(openedFor('#records'))
    } catch (error) {
      hide(error)
    }
  }
  /** The hub speaks up several times in a row; the page answers once. */
  const paintSoon = () => {
    if (paintsSoon) return
    paintsSoon = true
    env.clock.frame(() => {
      // Falls before painting, so that an event raised meanwhile gets a frame of its own.
      paintsSoon = false
      paint()
    })
  }

  const confirmTeacher = () => teacher.unbroken(() => hub.verifyNativeAccount())

  // Runs after each successful check. Loading the receipts and mounting the chrome happen only the
  // first time.
  const becomeProven = () => {
    proven = true
    teacher.follow({
      returned: () => {
        paint()
        records.resume()
        transfers.returned()
      },
      gone: () => hide(new HubError(OWNER_REFUSAL)),
    })
    // A failed load is swallowed so that the list opens all the same; later calls reuse this
    // promise.
    listReady ??= parts
      .loadReceipts()
      .catch(() => undefined)
      .then(() => {
        canList = true
        paint()
        records.resume()
      })
    if (chromeMounted) return
    chromeMounted = true
    performance.mark('usable')
    hub.mountChrome({ autoSend: !openedFor('#scan') })
  }

  const refresh = async ({ send, manual }: { send: boolean; manual: boolean }) => {
    if (work.value) return
    work.value = 'refresh'
    const heardBefore = configsHeard
    let operation: PairOperation | undefined
    let lost = false
    try {
      await confirmTeacher()
      becomeProven()
      transfers.oldVersion.countOnce()
      // Taken only after the account check. If that check fails, operation stays undefined and the
      // failure is never put down to a changed pairing.
      operation = hub.pairOperationSnapshot()
      const config = await hub.getConfig(true)
      reading = false
      paint(config)
      records.resume()
      if (send) {
        hub.startAuto()
        await hub.flushQueue()
      }
      paint()
      if (isConnected()) messages.reached()
    } catch (error) {
      // Comes before the failure is judged, because tellFailure depends on proven, which the
      // teacher's absence can turn off.
      await teacher.same()
      reading = false
      lost = tellFailure(error, operation, configsHeard > heardBefore)
    }
    if (proven) records.resume()
    // Has to be released before the search, which would otherwise return at its own guard.
    work.value = undefined
    if (lost && manual) await search()
  }

  /** Says what went wrong if it still matters, and whether the computer may have moved. */
  const tellFailure = (error: unknown, operation: PairOperation | undefined, heard: boolean) => {
    const flags = errorFlags(error)
    const moved = operation !== undefined && !hub.pairOperationCurrent(operation)
    // Silent when the pairing has changed since, or when a roster arrived during the refresh and
    // the computer is connected: the error is out of date.
    if (moved || (flags.unreachable && heard && isConnected())) return false
    if (!proven || flags.storageBindingPending || flags.storageBindingUnavailable) {
      hide(error)
      return false
    }
    paint()
    messages.unreached(errorText(error, '连接失败，请稍后重试'))
    // A computer that refuses has been found, so searching is pointless; without a stored address
    // there is nothing to search for.
    const refused = flags.auth || flags.ownerMismatch || flags.computerAccountRequired
    return !refused && hub.computerAddress() !== ''
  }

  const resume = async ({ manual }: { manual: boolean }) => {
    if (work.value) return
    work.value = 'resume'
    let lost = false
    messages.progress('正在核对原电脑资料，请保持原电脑在线；手机原件仍保留。')
    try {
      await teacher.unbroken(hub.resumeSavedComputer)
      page.open('index.html', 'replace')
    } catch (error) {
      hide(error)
      lost = errorFlags(error).unreachable === true
    }
    work.value = undefined
    if (lost && manual) await search()
  }

  const search = async () => {
    if (work.value) return
    work.value = 'search'
    transfers.scoreIdentity.hide()
    messages.progress('正在寻找电脑…最长约 20 秒，只会核对已配对电脑的设备身份，不读取学生资料。')
    try {
      const result = await hub.rediscoverComputer({ manual: true })
      // Released early because resume and refresh both return while work is set. They run as not
      // manual, so a further failure cannot start the search over again.
      work.value = undefined
      if (result.ok) {
        messages.progress('已找回并核对原电脑，正在刷新名单。')
        await (mustResume ? resume({ manual: false }) : refresh({ send: true, manual: false }))
        return
      }
      paint()
      messages.unreached(result.message || '没有找到已配对的电脑，请确认同一热点/WiFi 后重新扫码配对。')
    } catch (error) {
      work.value = undefined
      messages.unreached(errorText(error, '寻找电脑失败，请重新扫码配对'))
    }
  }

  /** The first computer closes the way to what was begun without one. */
  const mayLeave = async () => {
    // Asked only before the first computer, and only if some class has unfinished work; an empty
    // list passes without a question.
    const classes = hub.computerAddress() === '' ? classesLeftBehind(env, hub) : []
    const question = `${classes.join('、')}还有没提交的标记或成绩，连上电脑后就打不开了。可以先回去提交，再来连接。现在就连接吗？`
    return classes.length === 0 || (await parts.ask(question))
  }

  const pair = async (address: string) => {
    // Claimed before the question is put, so no other step starts while the teacher decides. The
    // finally below frees it on each way out, a refusal included.
    work.value = 'connect'
    transfers.scoreIdentity.hide()
    try {
      if (!(await mayLeave())) return
      messages.progress('正在核对账号并读取电脑名单，请稍候。')
      const config = await teacher.unbroken(() => hub.connectComputer(address))
      if (openedFor('#resume-current')) return page.open('index.html', 'replace')
      mustResume = false
      // Has to precede paint, which does nothing while ownership is unproven.
      becomeProven()
      paint(config)
      hub.startAuto()
      panel.close()
      messages.ok(pairedText(config))
    } catch (error) {
      messages.bad(errorText(error, '连接失败，请检查同一网络与配对地址'))
    } finally {
      work.value = undefined
    }
  }

  page.listen('pe-m-hub', paintSoon)
  page.listen('pe-m-config', () => {
    // Counted even while unproven, as a running refresh compares the number; the message waits for
    // the proof.
    configsHeard += 1
    if (proven) messages.reached()
  })
  page.on('pageshow', async ({ restored }) => {
    // A page brought back from the browser's cache keeps its old state, while the teacher may have
    // changed, so the account is checked before repainting.
    if (!restored || !proven) return
    try {
      await confirmTeacher()
      paint()
      records.resume()
      transfers.returned()
    } catch (error) {
      hide(error)
    }
  })

  return {
    view,
    work,
    message: messages.shown,
    panel,
    transfers,
    async start() {
      // Opened for scanning, the page shows the scanner at once and then refreshes without sending
      // the queue.
      if (openedFor('#scan')) {
        panel.open()
        panel.scan()
      }
      if (mustResume) await resume({ manual: false })
      else await refresh({ send: !openedFor('#scan'), manual: false })
    },
    reconnect: () => (mustResume ? resume({ manual: true }) : refresh({ send: true, manual: true })),
    async refreshRoster() {
      if (view.value.paired) await refresh({ send: false, manual: true })
      else panel.show()
    },
    async connect() {
      if (work.value) return
      const address = panel.state.value.address.trim()
      try {
        const computer = hub.parseComputerAddress(address)
        // Only the app pairs in place; elsewhere the page goes to the pairing address. The catch
        // is for an address that cannot be parsed, as pair reports its own failures.
        if (insideApp()) await pair(address)
        else page.open(pairingAddress(computer))
      } catch (error) {
        messages.bad(errorText(error))
      }
    },
    classesAddress() {
      const token = hub.navigationToken()
      // An empty token leaves plain 'roster.html'; a token 'a b' gives 'roster.html?t=a%20b'.
      return `roster.html${token && `?t=${encodeURIComponent(token)}`}`
    },
    async openRecords() {
      if (!proven) return messages.bad('原电脑资料尚未核对，原件仍保留；请稍后重试或重新扫码。')
      await listReady
      // Brings recordCount up to date before it is compared with 0 below.
      paint()
      records.open()
      if (recordCount === 0) messages.ok('没有待处理记录')
    },
  }
}
