/*
 * Draws the entries of the home page in two ways: as cards that open a page, and as switches that
 * hide or show an entry. The cards show the list they are given, so choosing and filtering are up
 * to the caller. The switches go over the full catalogue and work on the hidden ids kept in
 * `home.scenes`.
 */
import { useState } from 'preact/hooks'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { ListRow } from '../../../../../kit/ui/layout/list-row.tsx'
import type { HomeContext, HomePiece } from '../context.ts'
import { type SceneEntry, sceneEntries } from './entries.ts'

/** Entries as a list, each with what it is for. */
export const SceneCards = ({ home, scenes }: { home: HomeContext; scenes: readonly SceneEntry[] }) => (
  <div class="m-lanes home-scenes">
    {scenes.map((scene) => (
      <button
        key={scene.id}
        type="button"
        data-scene={scene.id}
        aria-label={`${scene.title}，${scene.sub}`}
        onClick={() => home.openScene(scene.id)}
      >
        <Icon name={scene.icon} />
        <span class="m-grow">
          <b>{scene.title}</b>
          <small>{scene.sub}</small>
        </span>
        <span aria-hidden="true">›</span>
      </button>
    ))}
  </div>
)

/** Lets the teacher choose which entries are shown. Stands among the settings. */
export const SceneManager: HomePiece = ({ home }) => {
  // Undefined until the first press, then true or false. The third value lets the row start with a
  // general invitation and read 入口管理 once the teacher has closed the list.
  const [managing, setManaging] = useState<boolean>()
  const { hidden, toggle } = home.scenes
  const [title, note] =
    managing === undefined
      ? ['管理工具入口', '选择需要显示的课堂工具']
      : managing
        ? ['完成', '退出入口管理']
        : ['入口管理', '管理底部导航之外的可见入口']
  return (
    <>
      <div class="m-lanes">
        <ListRow title={title} note={note} onPress={() => setManaging(!managing)} />
      </div>
      {managing && (
        <>
          <p class="m-muted">点入口即可隐藏或显示，修改立即保存；点“完成”退出管理。</p>
          <div class="m-lanes home-scenes">
            {sceneEntries.map(({ id, icon, title: name, sub }) => {
              // Hidden entries stay in this list, or there would be no way to bring them back.
              // Reading `hidden.value` here draws the switch anew after `toggle`.
              const off = hidden.value.includes(id)
              // `aria-pressed` stands for shown, so it is the reverse of `off`.
              return (
                <button key={id} type="button" aria-pressed={!off} onClick={() => toggle(id)}>
                  <Icon name={icon} />
                  <span class="m-grow">
                    <b>{name}</b>
                    <small>{off ? '已隐藏' : sub}</small>
                  </span>
                  <Icon name={off ? 'add' : 'remove'} />
                </button>
              )
            })}
          </div>
        </>
      )}
    </>
  )
}
