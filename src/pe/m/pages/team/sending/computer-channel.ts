/*
 * Builds the channel that carries a team's work to the paired computer. The teams are read from
 * the configuration and replaced whenever a new one is followed. A submission is first kept in the
 * draft with its number, then handed over, and only then shown as sent; that order lets an
 * interrupted one be taken up again. Opening the channel settles such leftovers before it returns,
 * so the caller waits for them.
 */
import { signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import { EVENTS } from '../../../../team/events.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { followConfig } from '../../../recording/class/watch.ts'
import { draftIds } from '../../../recording/draft-ids.ts'
import { onReturn } from '../../../recording/on-return.ts'
import { PageEnded, type PageLife } from '../../../recording/page-life.ts'
import { createHandOver, type HandOver } from '../../../recording/sending/hand-over.ts'
import type { Outgoing } from '../../../recording/sending/outgoing.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import { followHub } from '../../../shell/hub-signals.ts'
import { sessionsForDate } from '../attendance/sessions.ts'
import type { Channel, Destination, Outcome } from '../channel.ts'
import { readTeams } from '../opening/teams.ts'
import { DRAFT_KIND, readDraft, writeDraft } from '../work/draft.ts'
import { sentCallsWith } from '../work/sent-calls.ts'
import type { Sheet } from '../work/sheet.ts'
import { afterSending, type TeamWork } from '../work/state.ts'
import { attendMessage, recordMessage, type TeamMessage } from './messages.ts'

interface Deps {
  env: Env
  hub: Pick<
    MHub,
    'submit' | 'receipt' | 'queuedText' | 'connection' | 'queueCount' | 'accountGeneration' | 'getConfig'
  >
  drafts: FormDrafts
  life: PageLife
}

const CONNECTED: Destination = { lead: '仅存电脑', text: '：提交后传到教学电脑的训练队，不会进入青禾练伴。' }
const OUT_OF_REACH: Destination = {
  tone: 'warn',
  lead: '仅存本机',
  text: '：电脑暂未连通，提交先存在手机，连上同一台电脑后补传；不会进入青禾练伴。',
}

const TEAM_GONE = '这支训练队已不存在或当前账号无法查看，草稿已保留；请刷新本页，重新选择队伍'

/**
 * `sentCalls` is worked out from the work as it was before sending, so a later attendance can go
 * on from it.
 */
const afterGiving = (work: TeamWork): TeamWork => ({ ...afterSending(work), sentCalls: sentCallsWith(work) })

/** Teams from the computer's configuration; what is sent goes through the outbox. */
export async function openComputerChannel(deps: Deps): Promise<Channel> {
  const { env, hub, life } = deps
  const handOver = createHandOver(env, deps)
  const { connection } = followHub(env.page, hub)
  const teams = signal(readTeams(life.config['teams']))
  followConfig({ page: env.page, hub, life }, (config) => {
    teams.value = readTeams(config['teams'])
  })
  // A failed request is let go: the teams already read stay in use.
  onReturn(env.page, life, () => void hub.getConfig().catch(() => undefined))

  async function send(sheet: Sheet, message: TeamMessage): Promise<Outcome> {
    const work = sheet.work.peek()
    // The number goes into the draft before anything leaves. If the app dies after this, the next
    // opening finds `outgoing` and gives it again under the same number, so the computer need not
    // take it for a second list.
    const outgoing = { ...handOver.number(), ...message }
    if (!sheet.keep({ ...work, outgoing }))
      throw new Error(`草稿未能保存，本次未发送（${sheet.trouble.peek()}）`)
    try {
      const reply = await handOver.give(outgoing.type, outgoing, { meta: outgoing.meta })
      sheet.show(afterGiving(work))
      // A queued submission counts as given, and the work has moved on already; only the tone and
      // the text differ.
      if (reply.queued) return { tone: 'warn', text: hub.queuedText('记录', reply) }
      return { tone: 'ok', text: '电脑已接收记录，可在电脑端核对' }
    } catch (error) {
      // After an ordinary failure the work from before the number is shown again, ready for
      // another try. When the page has ended nothing is put back, so `finishInterrupted` can still
      // find the outgoing message.
      if (!(error instanceof PageEnded)) sheet.show(work)
      throw error
    }
  }

  return {
    // A getter, so that each reader gets the latest teams; a plain property would hold those of
    // the opening.
    get teams() {
      return teams.value
    },
    events: Object.keys(EVENTS),
    draftTag: '',
    byHalfDay: false,
    words: {
      route: '发送到配对电脑',
      allPresent: '发到配对电脑，请核对队伍和课次',
      noTeams: {
        title: '电脑尚未下发训练队',
        message: '先在电脑“训练队”建队并加队员；若电脑已有队伍，请核对连接后刷新。',
      },
    },
    notice: await finishInterrupted(deps, handOver),
    destination: () => (connection.value.mode === 'connected' ? CONNECTED : OUT_OF_REACH),
    isCurrent: () => true,
    settle: (work) => work,
    // Looks in the latest teams, not in the sheet's own copy, since a team can vanish while its
    // sheet is open.
    refusal: (sheet) =>
      teams.peek().some(({ id }) => id === sheet.team.id) ? sessionRefusal(sheet) : TEAM_GONE,
    sendAttendance: (sheet, sid) => send(sheet, attendMessage(sheet, sheet.work.peek(), sid)),
    sendResults: (sheet, sid) => send(sheet, recordMessage(sheet, sheet.work.peek(), sid)),
  }
}

function sessionRefusal({ team, work }: Sheet): string {
  const { date, sessionId, tab } = work.peek()
  const choices = sessionsForDate(team, date)
  if (!sessionId) return tab === 'attend' && choices.length > 0 ? '请先选择本次训练课次' : ''
  // The id must match exactly one session of the day: none means that it is gone, and two would
  // leave open which is meant.
  const { length } = choices.filter(({ id }) => id === sessionId)
  if (length === 0) return '原课次已取消或删除，请在电脑端恢复课次后刷新；草稿已保留，也可在上方改选课次'
  return length > 1 ? '课次编号重复，请在电脑端核对后刷新' : ''
}

/** Gives the outbox, under its first number, whatever was on its way there when the app ended. */
async function finishInterrupted({ env, drafts, life }: Deps, handOver: HandOver): Promise<string> {
  const scope = life.binding.formScope
  // Resolves to whether the hand-over succeeded. An ended page is passed on as an error instead,
  // so the draft is not marked as failed.
  const giveAgain = (outgoing: Outgoing) =>
    handOver.give(outgoing.type, outgoing, { meta: outgoing.meta, localFirst: true }).then(
      () => true,
      (error) => (error instanceof PageEnded ? Promise.reject(error) : false),
    )
  let notice = ''
  for (const id of draftIds(env, drafts, { kind: DRAFT_KIND, scope })) {
    const draft = readDraft(drafts.read(DRAFT_KIND, id, scope))
    const outgoing = draft?.work.outgoing
    if (!draft || !outgoing) continue
    // An answer already noted in the draft is taken as it stands, even `false`; only without one
    // is the message given again.
    const isGiven = outgoing.given ?? (await giveAgain(outgoing))
    // Without its `outgoing` the draft is ordinary work again, and the next opening will not
    // resend it.
    const work = isGiven ? afterGiving(draft.work) : { ...draft.work, outgoing: undefined }
    drafts.write(DRAFT_KIND, id, writeDraft({ ...draft, work }), scope)
    notice = isGiven
      ? '上次中断的提交已按原编号继续，不用重新登记'
      : '上次的提交没有完成，内容仍在本机草稿，请核对后再提交'
  }
  return notice
}
