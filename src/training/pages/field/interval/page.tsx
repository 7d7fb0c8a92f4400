/*
 * Puts the interval timer, its editable preset and the rule settings on one page. Timer and Preset
 * share one session: the typed inputs feed the timer's face until a run starts, and the run then
 * locks the inputs until a reset. The page tells the session when the identity may have changed,
 * when the network is back and when the page is shown, and closes it on leaving. RuleSettings
 * works on its own.
 */
import { useLayoutEffect, useMemo } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { useSchoolScope } from '../../../page-kit/scope.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { usePageShow } from '../../../runtime/page/life.ts'
import { useTraining } from '../../../use-training.ts'
import { ConflictPanel } from './conflict-panel.tsx'
import { DEFAULT_PRESET, describePreset, intervalView, presetOf } from './intervals.ts'
import { RuleSettings } from './rule-settings.tsx'
import { createIntervalSession, type IntervalSession } from './session.ts'
import '../../../../kit/ui/controls/field.css'
import './interval.css'

const PHASES = { work: '运动', rest: '休息', done: '完成' }

/**
 * The names are keys of the typed inputs, and serve both to read a field and to build the change
 * passed to edit.
 */
const FIELDS = [
  ['work', '运动（秒）'],
  ['rounds', '轮数'],
  ['rest', '休息（秒）'],
] as const

export function IntervalTimer() {
  useRequireAuth()
  const services = useTraining()
  const scope = useSchoolScope()
  // The countdown lives inside the session, so a session made anew on each render would lose the
  // run.
  const session = useMemo(() => createIntervalSession(services), [services])

  // A new scope is only a hint: the session compares identities itself and does nothing if the old
  // one still holds.
  useLayoutEffect(session.followIdentity, [session, scope])
  useLayoutEffect(() => services.env.page.on('online', session.pull), [services, session])
  // The effect returns close as its cleanup and does not call it, so the session is closed when it
  // is replaced or the page goes.
  useLayoutEffect(() => session.close, [session])
  usePageShow(session.pull)

  return (
    <div class="m-main">
      <Timer session={session} />
      <Preset session={session} />
      <RuleSettings />
    </div>
  )
}

function Timer({ session }: { session: IntervalSession }) {
  const { countdown } = session
  const run = countdown.preset.value
  const running = countdown.running.value
  // A run keeps the preset it started with. Before that the face previews the typed inputs, and
  // falls back to the default while they are no valid preset.
  const preset = run ?? presetOf(session.inputs.value) ?? DEFAULT_PRESET
  // The face rounds the remaining time up: with 100 ms of work left it still reads 1 second, and 0
  // appears only when the run is done.
  const { phase, round, remainingMs } = intervalView(preset, countdown.elapsed.value)
  return (
    <>
      <div class={running ? `interval-face ${phase}` : 'interval-face'} role="timer">
        <b>{PHASES[phase]}</b>
        <p>
          <span class="m-num">{Math.ceil(remainingMs / 1000)}</span>秒
        </p>
        <p>{`第 ${round} / ${preset.rounds} 轮`}</p>
      </div>
      <div class="interval-actions">
        {!run && <Button onPress={session.start}>开始</Button>}
        {running && <Button onPress={countdown.pause}>暂停</Button>}
        {run && !running && phase !== 'done' && <Button onPress={countdown.resume}>继续</Button>}
        <Button look="ghost" onPress={session.reset}>
          重置
        </Button>
      </div>
    </>
  )
}

function Preset({ session }: { session: IntervalSession }) {
  const { navigation } = useTraining()
  // Paused and finished runs count as well, since their preset stays until the reset. The fields
  // therefore stay locked after the last round.
  const hasRun = session.countdown.preset.value !== undefined
  const busy = session.busy.value
  const conflict = session.conflict.value
  return (
    <section class="m-block">
      <div class="interval-fields">
        {FIELDS.map(([name, label]) => (
          <label key={name}>
            <span class="m-muted">{label}</span>
            <input
              class="m-input m-num"
              inputMode="numeric"
              value={session.inputs.value[name]}
              disabled={hasRun}
              onInput={(event) => session.edit({ [name]: event.currentTarget.value })}
            />
          </label>
        ))}
      </div>
      <Button look="small ghost" disabled={hasRun || busy} onPress={session.save}>
        {busy ? '处理中…' : '保存预设'}
      </Button>
      {hasRun && <p class="m-muted">计时进行中不能修改预设，重置后可修改。</p>}
      {session.notice.value && <Notice>{session.notice.value}</Notice>}
      {session.signedOut.value && (
        <Button
          look="ghost"
          onPress={() => navigation.navigateTraining('/packages/passwordLogin/index?role=teacher')}
        >
          重新登录
        </Button>
      )}
      {conflict && (
        <ConflictPanel
          conflict={conflict}
          keepLabel="保留本地"
          disabled={hasRun || busy}
          onRefresh={session.refreshConflict}
          onResolve={session.resolve}
        >
          {session.conflicts.value > 1 && <b>云端又有新修改，请再次核对后选择。</b>}
          {!conflict.remote && <b>云端暂时读不到，本机输入已保留，请重试读取。</b>}
          <p>{`本地：${describePreset(conflict.local)}`}</p>
          <p>
            {`云端：${conflict.remote ? describePreset(conflict.remote) : '无法读取'}（修订 ${conflict.remoteRevision ?? '未知'}）`}
          </p>
        </ConflictPanel>
      )}
    </section>
  )
}
