/*
 * Renders the side column of controls from `state` and reports what is clicked through `press`,
 * which takes the name of an action and its arguments. Nothing here keeps state of its own, so a
 * control shows a new position once a changed `state` is rendered. Settings with one value out of
 * several go through `Choice`, which turns them into radio buttons; single actions are plain
 * buttons. The pairing address appears both as a QR code and as a link, so a phone can scan it and
 * a browser on the same machine can open it.
 */
import encodeQR from 'qr'
import { defaultOwner, otherSchool, otherTeacher } from '../../owners.ts'
import type { DeskState, Press } from './desk.ts'

/**
 * The place in this list is the value of the radio button, used both to find the present owner and
 * to sign in the chosen one. Picking the second entry gives 1 and signs in `owners[1]`; "nobody"
 * gives -1, where `owners[-1]` is undefined and so becomes null. `findIndex` also yields -1 when
 * no owner is set, which selects that same option. Account and workspace must both match.
 */
const owners = [defaultOwner, otherTeacher, otherSchool]

/** The computer itself: how phones reach it, and what can be made to go wrong with it. */
export function Panel({ state, press }: { state: DeskState; press: Press }) {
  // `impostors` is listed with the port as key, so a port may occur in it once at most.
  const { pairingAddress, deviceId, settings, trouble, impostors } = state
  return (
    <aside>
      <section class="pairing">
        <h2>手机登记</h2>
        <img alt="配对二维码" src={encodeQR(pairingAddress, 'data-url', { scale: 4 })} />
        <a href={pairingAddress} target="_blank" rel="noreferrer">
          {pairingAddress}
        </a>
        <button type="button" onClick={() => press('renewToken')}>
          换配对码
        </button>
      </section>

      <Choice
        title="谁登录了电脑"
        chosen={owners.findIndex(
          ({ accountId, workspaceId }) =>
            accountId === settings.owner?.accountId && workspaceId === settings.owner.workspaceId,
        )}
        options={[
          ...owners.map(({ teacherName, schoolName }, place) => ({
            value: place,
            label: `${teacherName}，${schoolName}`,
          })),
          { value: -1, label: '没有人登录' },
        ]}
        choose={(place) => press('signIn', owners[place] ?? null)}
      />
      <Choice
        title="登记什么时候入账"
        chosen={settings.commitDelay}
        options={[
          { value: 0, label: '马上' },
          { value: 5000, label: '5 秒后' },
          { value: null, label: '由我逐条决定' },
        ]}
        choose={(delay) => press('commitAfter', delay)}
      />
      <Choice
        title="电脑怎么回答手机"
        chosen={trouble.silent ? -1 : trouble.delayMs}
        options={[
          { value: 0, label: '马上' },
          { value: 3000, label: '慢 3 秒' },
          { value: -1, label: '不回答' },
        ]}
        choose={(delay) => {
          // Silence and delay are two settings behind one row of radio buttons, with -1 standing
          // for silence. Choosing 3000 first ends the silence and then sets the delay; choosing -1
          // turns silence on and sends no delay, so a negative number never reaches
          // `delayReplies`. Ending the silence matters because `chosen` looks at `silent` before
          // `delayMs`.
          press('goSilent', delay < 0)
          if (delay >= 0) press('delayReplies', delay)
        }}
      />

      <section>
        <h2>让它出状况</h2>
        <div class="buttons">
          <button type="button" disabled={trouble.dropNext !== ''} onClick={() => press('dropNextReply')}>
            {trouble.dropNext ? '下一份登记的回执会丢掉' : '丢掉下一份登记的回执'}
          </button>
          <button type="button" onClick={() => press('move')}>
            换一个端口
          </button>
          <button type="button" onClick={() => press('move', { impostor: true })}>
            换端口，旧端口留给冒充者
          </button>
          <button type="button" onClick={() => press('changeDeviceKey')}>
            重装电脑（换设备密钥）
          </button>
        </div>
        {impostors.map(({ port, requests, tokens, records }) => (
          <p key={port}>
            端口 {port} 的冒充者收到 {requests} 次询问，其中带配对码 {tokens} 次，带登记 {records} 次。
          </p>
        ))}
        <p class="fine">设备编号 {deviceId}</p>
      </section>

      <section>
        <h2>改电脑上的资料</h2>
        <div class="buttons">
          <button type="button" onClick={() => press('changeRoster')}>
            五年级3班转来一名学生
          </button>
          <button type="button" onClick={() => press('changeTimetable')}>
            取消今天的一节课
          </button>
          <button type="button" onClick={() => press('changeTasks')}>
            改测试任务的规则
          </button>
          <button type="button" onClick={() => press('removeExams')}>
            删掉所有期末考试
          </button>
        </div>
      </section>

      <EntranceExam press={press} />

      <Choice
        title="APP 读到哪一类分析数据"
        chosen={settings.analysisScope}
        options={[
          { value: 'fitness', label: '体质健康' },
          { value: 'final', label: '期末成绩' },
          { value: 'entrance', label: '体育中考' },
          { value: 'team', label: '训练' },
        ]}
        choose={(scope) => press('chooseAnalysisScope', scope)}
      />
      <section>
        <a href="analysis-feed.json" download="分析数据包.json">
          下载分析数据包
        </a>
      </section>
    </aside>
  )
}

/**
 * Takes no `state`: these are actions to fire, and the buttons do not show which standard or seal
 * is in force.
 */
function EntranceExam({ press }: { press: Press }) {
  // Each label doubles as the key of its button, so two entries must not share one. The actions
  // are wrapped in functions so that they run on the click and not while the list is built.
  const buttons: [label: string, act: () => void][] = [
    ['封账「手机登记」', () => press('sealEntrance', true)],
    ['解封「手机登记」', () => press('sealEntrance', false)],
    ['杭州 2026 届', () => press('chooseEntranceStandard', '330100', 2026)],
    ['杭州 2027 届', () => press('chooseEntranceStandard', '330100', 2027)],
    ['台州 2026 届', () => press('chooseEntranceStandard', '331000', 2026)],
    ['成都 2026 届（没有评分表）', () => press('chooseEntranceStandard', '510100', 2026)],
    ['发布自定义标准', () => press('publishEntranceStandard')],
    ['九年级1班转来一名学生', () => press('changeRoster', 'c901')],
  ]
  return (
    <section>
      <h2>体育中考</h2>
      <div class="buttons">
        {buttons.map(([label, act]) => (
          <button key={label} type="button" onClick={act}>
            {label}
          </button>
        ))}
      </div>
    </section>
  )
}

/**
 * A group of radio buttons for one setting. The title is also the `name` that ties the buttons
 * together in the browser, so two groups on the page need different titles, or choosing in one
 * would clear the other. `Value` is inferred from the options, which lets `choose` receive the
 * very type that the setting has, null included.
 */
function Choice<Value extends string | number | null>(props: {
  title: string
  chosen: Value
  options: { value: Value; label: string }[]
  choose(value: Value): void
}) {
  // The comparison is strict, so 0 and null remain separate choices, as the booking delay needs. A
  // `chosen` value that is not among the options leaves the whole group unchecked.
  return (
    <fieldset>
      <legend>{props.title}</legend>
      {props.options.map(({ value, label }) => (
        <label key={value} class="check">
          <input
            type="radio"
            name={props.title}
            checked={value === props.chosen}
            onChange={() => props.choose(value)}
          />
          {label}
        </label>
      ))}
    </fieldset>
  )
}
