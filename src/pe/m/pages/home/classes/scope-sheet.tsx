/*
 * Explains in a sheet why an entry cannot be opened for the selected class, and offers what can be
 * done instead. The scope from home.peScope decides the text and whether other classes are
 * suggested. With the phone's own roster the sheet leads to connecting a computer or to entries
 * that work without one; with a computer's configuration it offers to read the roster again.
 */
import { useState } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Sheet } from '../../../../../kit/ui/layers/sheet.tsx'
import { explainScope } from '../../../score-entry/class-scope/explain.ts'
import { switchTargets } from '../../../score-entry/class-scope/resolve.ts'
import type { HomeContext } from '../context.ts'
import type { SceneEntry } from '../scenes/entries.ts'
import { useRosterRefresh } from './use-roster-refresh.ts'

const MOST_TARGETS = 6

/** What can be recorded for a class of the phone's own. */
const withoutComputer = [
  { id: 'go-rollcall', name: '点名签到' },
  { id: 'go-class', name: '课堂测试' },
]

export interface ScopeSheetProps {
  home: HomeContext
  /** What the teacher wanted to open. */
  scene: SceneEntry
  onClose: () => void
}

/** Why the entry cannot be opened for the selected class, and the ways on. */
export function ScopeSheet({ home, scene, onClose }: ScopeSheetProps) {
  const { config, selected } = home
  const local = config.__local === true
  const entry = selected.value
  const scope = home.peScope()
  const { title, text } = explainScope(scope, { className: entry?.name, local, label: scene.title })
  const others = scope.state === 'removed' ? [] : otherClasses(home)
  // Wraps an action so that the sheet is closed first and does not stay over whatever the action
  // opens.
  const then = (act: () => void) => () => {
    onClose()
    act()
  }
  return (
    <Sheet title={title} onClose={onClose}>
      <div class="m-block">
        <p>{text}</p>
        {!entry && <Button onPress={then(home.chooseClass)}>选择班级</Button>}
        {others.map((other, at) => (
          <Button
            key={`${other.id}|${other.name}`}
            look={entry && at === 0 ? 'main' : 'ghost'}
            onPress={then(() => {
              // The class has to be selected before the entry is opened, since openScene works for
              // the selected class and would otherwise meet the old one again.
              home.selectClass(other)
              home.openScene(scene.id)
            })}
          >
            改用 {other.name} ›
          </Button>
        ))}
        {local ? (
          <Button look="ghost" href={home.connectionPage()}>
            连接电脑
          </Button>
        ) : (
          <RefreshButton home={home} />
        )}
        {local &&
          entry &&
          withoutComputer
            .filter(({ id }) => id !== scene.id)
            .map(({ id, name }) => (
              <Button key={id} look="ghost" onPress={then(() => home.openScene(id))}>
                改用{name} ›
              </Button>
            ))}
      </div>
    </Sheet>
  )
}

/** Reads the computer's classes anew; a failure stands on the button, which tries again. */
function RefreshButton({ home }: { home: HomeContext }) {
  const [failure, setFailure] = useState('')
  // A failure is not cleared when the button is pressed again; the busy text merely covers it
  // until the new attempt fails or the page reloads.
  const { busy, refresh } = useRosterRefresh(home, setFailure)
  return (
    <Button look="ghost" busy={busy} onPress={refresh}>
      {busy ? '正在刷新…' : failure ? `刷新失败：${failure}（点此重试）` : '刷新名单'}
    </Button>
  )
}

/**
 * Targets that findClass cannot settle are dropped. It returns the same entry object for the same
 * class, so the Set removes repeats, and the limit then counts different classes.
 */
function otherClasses({ config, findClass }: HomeContext) {
  const found = switchTargets(config).flatMap(({ name, classId }) => findClass(name, classId) ?? [])
  return [...new Set(found)].slice(0, MOST_TARGETS)
}
