/*
 * Draws the roll-call page when there is no list to call. The class name in the address decides
 * first: without one, the students in the config are grouped into classes, and each group becomes
 * a link back to this page with its name and id. With one, the state of the opening picks between
 * a refusal and an empty class. The hub's navigation token goes into every link built here.
 */
import { Button } from '../../../../kit/ui/controls/button.tsx'
import type { MHub } from '../../hub/mhub-api.ts'
import type { HubConfig } from '../../hub/records.ts'
import type { ClassOpening } from '../../recording/class/opening.ts'
import { readClassAddress } from '../../recording/class/roster.ts'
import { draftIdOf } from '../../recording/roll-call-drafts.ts'
import { PageFrame } from '../../recording/start-page.tsx'
import { EmptyClass } from '../../score-entry/class-scope/empty-class.tsx'
import { ClassRefusal } from '../../score-entry/class-scope/refusal.tsx'
import type { ClassScope } from '../../score-entry/class-scope/resolve.ts'
import { pageLink } from '../../score-entry/page-link.ts'
import { MFORM } from '../../shell/drafts/form-drafts.ts'

interface Props {
  config: HubConfig
  opened: ClassOpening<ClassScope>
  hub: MHub
  address: URL
}

/** Stands in place of the list when there is no class, or none that could be called. */
export function NoRollCall({ config, opened, hub, address }: Props) {
  const token = hub.navigationToken()
  const { className } = readClassAddress(address)
  return (
    <PageFrame page="rollcall" title="课堂点名" address={address} token={token}>
      {className ? (
        <Refusal config={config} opened={opened} hub={hub} address={address} />
      ) : (
        <ClassChoice config={config} token={token} />
      )}
    </PageFrame>
  )
}

function Refusal({ config, opened, hub, address }: Props) {
  const token = hub.navigationToken()
  const { className: name, classId: id } = readClassAddress(address)
  if (opened.state !== 'open') {
    // Only the 'no-pe-class' state hands on its scope; for other refusals ClassRefusal gets
    // undefined.
    const scope = opened.state === 'no-pe-class' ? opened.scope : undefined
    return (
      <ClassRefusal
        config={config}
        current={{ name, id }}
        scope={scope}
        token={token}
        page="rollcall"
        label="点名签到"
        verb="点名"
      />
    )
  }
  // The draft is only looked up, never applied or removed, so marks taken from an earlier list
  // stay in storage while the note tells the teacher of them.
  const kept = MFORM.read('rollcall', draftIdOf(opened.roster.key)) !== null
  return (
    <EmptyClass token={token} note={kept ? '检测到旧名单点名草稿，名单已变化，已保留但未套用' : undefined}>
      <Button look="ghost" href={pageLink('index', { tab: 'class', t: token })}>
        换班级
      </Button>
    </EmptyClass>
  )
}

/** The page was opened for no class: never the whole school, but a choice. */
function ClassChoice({ config, token }: { config: HubConfig; token: string }) {
  const groups = groupByClass(config)
  const source = config.__local ? '手机里的班级名单' : '电脑端学生名册'
  // True when two groups carry one name, such as 三1班 under the ids c1 and c2. Their links then
  // show the id as well, since they would otherwise look alike; a group without an id shows none.
  const shared = (name: string) => groups.filter((group) => group.name === name).length > 1
  return (
    <section class="m-block">
      <div class="m-head">
        <h2>选一个班开始点名</h2>
      </div>
      {groups.length === 0 && (
        <p>
          {config.__local
            ? '手机上还没有班级名单。'
            : '电脑端还没有班级名单——请先在电脑端「学生名册」导入，再回手机刷新。'}
        </p>
      )}
      {groups.length === 0 && config.__local && (
        <Button href={pageLink('local-roster', { t: token })}>在手机导入班级名单</Button>
      )}
      <div class="m-lanes">
        {groups.map(({ name, id, count }) => (
          <a key={`${id} ${name}`} href={pageLink('rollcall', { c: name, cid: id, t: token })}>
            <b class="m-grow">{name}</b>
            {count}人{id && shared(name) && ` · 编号 ${id}`}
            <span aria-hidden="true">›</span>
          </a>
        ))}
      </div>
      {groups.length > 0 && <p class="m-muted">名单来自{source}；从课堂页进入会自动带上当前班级。</p>}
    </section>
  )
}

/**
 * Counts students per class in one pass. The id identifies a class where there is one, otherwise
 * the name does, so students of one class name with and without an id land in two groups.
 */
function groupByClass({ students = [] }: HubConfig): { name: string; id: string; count: number }[] {
  const groups = new Map<string, { name: string; id: string; count: number }>()
  for (const { className: name, classId: id = '' } of students) {
    // A student without a class name is in no group and no count. If that holds for all of them,
    // the result is empty and the page shows the import hint.
    if (!name) continue
    const key = id ? `id:${id}` : `name:${name}`
    // The latest student's name replaces the earlier one: two students with id c1, named 三1班 and
    // then 三年1班, give one group called 三年1班 with a count of 2.
    groups.set(key, { name, id, count: (groups.get(key)?.count ?? 0) + 1 })
  }
  // Sorts by the prefixed key as plain text, so classes with an id come before those without, and
  // id:10 stands before id:2. Map keys are unique, so the comparison needs no case for equal ones.
  return [...groups].sort(([one], [other]) => (one < other ? -1 : 1)).map(([, group]) => group)
}
