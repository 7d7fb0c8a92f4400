/*
 * Lists the records that phones have sent, the latest arrival on top, with the buttons to book or
 * refuse them. `Records` chooses between the list and a hint, `Row` draws one record according to
 * its state, and `gist` condenses its data into a line. The data comes from phones as unknown
 * values, so its shape is tested before most of it is shown. The full content can be unfolded
 * below each row.
 */
import type { ReceivedRecord } from '../inbox.ts'
import type { DeskState, Press } from './desk.ts'
import { Written } from './lesson.tsx'

/**
 * A type without an entry here is shown under its raw name.
 */
const typeNames: Record<string, string> = {
  avatar: '头像',
  class_note: '课堂笔记',
  class_tools: '课堂工具',
  classscore: '随堂测试',
  entrance: '体育中考',
  final: '期末成绩',
  final_config: '期末项目',
  fitness: '体质健康',
  leave_close: '销假',
  listen: '听课记录',
  meet_score: '赛事比分',
  perf_result: '赛事成绩',
  points: '积分',
  queueview: '队列照片',
  rollcall: '点名',
  roster: '学生名单',
  santiao_result: '三跳成绩',
  snap: '随手拍',
  syncsnap: '同步数据',
  team_attend: '训练考勤',
  team_record: '训练成绩',
  todo: '待办',
  todo_complete: '完成待办',
}

export function Records({ state, press }: { state: DeskState; press: Press }) {
  // `settings` is needed just for the empty list, where the hint depends on whether somebody is
  // signed in.
  const { records, settings } = state
  return (
    <section>
      <h2>收到的登记 {records.length > 0 && <span class="count">{records.length}</span>}</h2>
      {records.length === 0 ? (
        <p class="empty">
          {settings.owner
            ? '还没有登记。用手机扫二维码打开页面，记一笔就会出现在这里。'
            : '没有人登录电脑，现在看不到任何人的登记。'}
        </p>
      ) : (
        <ul class="rows">
          {[...records].reverse().map((record) => (
            <Row key={record.qid} record={record} press={press} />
          ))}
        </ul>
      )}
    </section>
  )
}

/**
 * The state decides the buttons: a waiting record can be refused or booked, a failed one can still
 * be booked, and a committed one offers neither.
 */
function Row({ record, press }: { record: ReceivedRecord; press: Press }) {
  const { qid, type, data, at, posts, state, businessId, reason } = record
  const { className } = data
  return (
    <li>
      <div class="what">
        <strong>{typeNames[type] ?? type}</strong>
        {typeof className === 'string' && <span>{className}</span>}
        <time>{new Date(at).toLocaleTimeString('zh-CN')}</time>
        {posts > 1 && <span class="posts">来过 {posts} 次</span>}
        <span class="gist">{gist(data)}</span>
      </div>
      <div class="state" data-state={state}>
        {state === 'hub_received' && '等待入账'}
        {state === 'committed' && '已入账'}
        {state === 'failed' && `没有入账：${reason}`}
      </div>
      <div class="actions">
        {state === 'hub_received' && (
          <button type="button" onClick={() => press('refuse', qid)}>
            拒收
          </button>
        )}
        {state !== 'committed' && (
          <button type="button" class="main" onClick={() => press('accept', qid)}>
            {state === 'failed' ? '修好并入账' : '入账'}
          </button>
        )}
      </div>
      <Written record={record} />
      <details>
        <summary>{businessId ?? qid}</summary>
        <pre>{JSON.stringify({ qid, type, data }, null, 2)}</pre>
      </details>
    </li>
  )
}

/** What tells records of one class apart; empty where only their whole text does. */
function gist(data: ReceivedRecord['data']): string {
  const { projectName, unit, scores, present, absent, late, leave } = data
  // Anything but an array counts as an empty list, so a record lacking one of these fields adds
  // nothing to the line.
  const named = (list: unknown) => (Array.isArray(list) ? (list as { name: string; score?: number }[]) : [])
  // A score of 9 for 小明 with the unit 米 becomes "小明 9 米".
  const results = named(scores).map(({ name, score }) => `${name} ${score} ${unit}`)
  // The keys are the words put behind the names: 小明 in `absent` gives "小明缺勤". Their order here is
  // the order in the line.
  const away = Object.entries({ 到: present, 缺勤: absent, 迟到: late, 请假: leave }).flatMap(
    ([word, list]) => named(list).map(({ name }) => `${name}${word}`),
  )
  // A correction from 8.1 to 7.9 with the unit 秒 reads "更正 8.1 → 7.9 秒"; without `raw` just the
  // old value is left, as in "作废 8.1 秒". The filter tests for undefined, so a new value of 0 is
  // still shown.
  const changed = changes.flatMap(([key, words]) => {
    const change = data[key] as { base_raw: number; raw?: number } | undefined
    return change
      ? `${words} ${[change.base_raw, change.raw].filter((value) => value !== undefined).join(' → ')} ${unit}`
      : []
  })
  // Empty parts are dropped before joining, so a record without a project, or with nothing but a
  // project, gets no stray separator.
  return [projectName, [...results, ...away, ...changed].join('、')].filter(Boolean).join(' · ')
}

/**
 * Pairs of the field in the data and the word shown for it.
 */
const changes = [
  ['correction', '更正'],
  ['void_score', '作废'],
] as const
