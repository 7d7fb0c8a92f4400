/*
 * Shows which source the current numbers rest on and lets the teacher switch to another. The strip
 * reads the session's signals: the shown feed and the choosing flag decide which parts are laid
 * out, and a tap starts a load in sources. While that load runs, or after it fails, a bar reports
 * it. A choice that succeeds sets choosing to false, which folds the list of sources away.
 */
import { useLayoutEffect } from 'preact/hooks'
import { entryOf } from '../../../../../kit/plain-data.ts'
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { FileButton } from '../../../../../kit/ui/controls/file-button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { ListRow } from '../../../../../kit/ui/layout/list-row.tsx'
import { Notice, Wait } from '../../../../../kit/ui/status/notice.tsx'
import type { Session } from '../session.ts'
import type { Shown } from '../shown.ts'
import { Fold } from '../views/fold.tsx'
import { ComputerPanel } from './computer-panel.tsx'
import { DemoOptions } from './demo-options.tsx'
import { SignInNotice } from './sign-in-notice.tsx'
import type { Sources } from './sources.ts'

const STATES = { queue: '未入账', 'native-queue': '预览', computer: '只读快照', file: '未核验' }

/** Says what the numbers rest on, and offers the other sources. */
export function SourceStrip({ session }: { session: Session }) {
  const { sources, teacher } = session
  const shown = session.shown.value
  // With nothing shown yet, the sources are laid out whatever the flag says, since there would be
  // nothing else to act on.
  const choosing = !shown || sources.choosing.value
  // A choice that has come makes room for its numbers.
  useLayoutEffect(() => {
    // A layout effect runs before the browser paints, so the numbers do not appear at the old
    // scroll position first. It also runs on mount when a feed is already shown.
    if (!choosing) scrollTo(0, 0)
  }, [choosing])

  return (
    <section class="m-block" aria-label="资料来源">
      {shown && <Current shown={shown} session={session} />}
      {teacher.value === 'none' && choosing && (
        <SignInNotice>登录教师账号后，才能读取本机登记和电脑资料。数据包和演示数据现在就能看。</SignInNotice>
      )}
      {choosing && <Choices session={session} />}
      <Progress sources={sources} />
    </section>
  )
}

function Current({
  session: { sources, teacher },
  shown: { source, selection },
}: {
  session: Session
  shown: Shown
}) {
  const choosing = sources.choosing.value
  // A demo gets no state word, whatever its kind, and a kind without an entry in STATES shows no
  // badge either.
  const state = source.demo ? undefined : entryOf(STATES, source.kind)
  // Merging reads the outbox through the teacher's identity, so a file alone is not enough: the
  // teacher must be known too.
  const mergeable = source.kind === 'file' && teacher.value === 'known'
  return (
    <div class={source.demo ? 'an-source demo' : 'an-source'}>
      <div class="m-row">
        <h2 class="m-grow">
          {source.label} {state && <span class="an-state">{state}</span>}
        </h2>
        <button
          type="button"
          class="m-link"
          aria-expanded={choosing}
          onClick={() => {
            // Only opens or closes the list; the current feed stays until another choice succeeds.
            sources.choosing.value = !choosing
          }}
        >
          换来源
          <Icon name="expand_more" />
        </button>
      </div>
      <p>{source.note}</p>
      {selection.remarks.map((remark) => (
        <p key={remark}>{remark}</p>
      ))}
      {selection.again && <TextButton onPress={sources.reread}>重新读取</TextButton>}
      {mergeable && (
        <TextButton onPress={() => sources.mergeWithOutbox(selection.feed)}>与本机待传登记合并</TextButton>
      )}
    </div>
  )
}

/**
 * The outbox and the computers need a known teacher, while files and demos are offered to
 * everyone. Fold is given functions, not elements, so it decides when ComputerPanel mounts, and
 * mounting is what starts the search for computers.
 */
function Choices({ session }: { session: Session }) {
  const { sources, teacher } = session
  const signedIn = teacher.value === 'known'
  return (
    <>
      <div class="m-lanes">
        {signedIn && (
          <ListRow
            icon="phonelink_ring"
            title="本机待传登记"
            note="还没传到电脑的成绩，不用联网"
            onPress={sources.readOutbox}
          />
        )}
        <FileButton label="分析数据包" accept=".json,application/json" look="" onFile={sources.importFile}>
          <Icon name="description" />
          <span class="m-grow">
            导入数据包
            <small>电脑端导出的「分析数据包」，5MB 以内</small>
          </span>
          <span aria-hidden="true">›</span>
        </FileButton>
      </div>
      {signedIn && <Fold title="读取电脑资料">{() => <ComputerPanel session={session} />}</Fold>}
      <Fold title="用演示数据试一试">{() => <DemoOptions sources={sources} />}</Fold>
      <Fold title="这些来源有什么不同">{Help}</Fold>
    </>
  )
}

const Help = () => (
  <>
    <p class="m-muted">本机待传登记只有还在手机上等着发送的成绩；电脑入账后，它们就从这里消失。</p>
    <p class="m-muted">
      电脑资料是电脑上已入账成绩的只读快照，一次提供一项业务，需要手机和电脑在同一个网络。
    </p>
    <p class="m-muted">数据包是电脑导出的文件，不在学校也能看，还可以与本机待传登记合并。</p>
    <p class="m-muted">本页只读，不会改动任何成绩。缺项、免测和异常的记录单独计数，不按 0 分计算。</p>
  </>
)

/** Stands at the foot of the screen, wherever in the list of sources the teacher has tapped. */
function Progress({ sources }: { sources: Sources }) {
  // Both signals can be set at once, because a renewal does not clear an older failure. The wait
  // is shown first, and a failure that still stands appears again once loading ends. Cancelling a
  // renewal also drops the feed on screen, whereas cancelling a choice keeps it.
  const loading = sources.loading.value
  const failure = sources.failure.value
  if (!loading && !failure) return null
  return (
    <div class="m-foot an-progress">
      {loading ? (
        <>
          <Wait>{loading.words}</Wait>
          <Button look="small ghost" onPress={sources.cancel}>
            取消
          </Button>
        </>
      ) : (
        <Notice tone="bad" action={<TextButton onPress={sources.dismissFailure}>知道了</TextButton>}>
          {failure}
        </Notice>
      )}
    </div>
  )
}
