/*
 * Draws the class panel: the list of classes to choose from, and below it cards for the entries of
 * the class group that are not hidden. If all of them are hidden, a hint takes the place of the
 * cards.
 */
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import type { HomePiece } from '../context.ts'
import { SceneCards } from '../scenes/cards.tsx'
import { sceneEntries } from '../scenes/entries.ts'
import { ClassChoice } from './choice.tsx'

/** 班级: who is in it, and what is kept of it. */
export const ClassPanel: HomePiece = ({ home }) => {
  const { hidden, usesOf } = home.scenes
  // The filter makes a new array, so sorting by use leaves the shared sceneEntries in their order.
  const scenes = sceneEntries
    .filter(({ id, group }) => group === 'class' && !hidden.value.includes(id))
    .sort((one, other) => usesOf(other.id) - usesOf(one.id))
  return (
    <>
      <h1 class="m-bigtitle">
        班级 <small>班级身份与真实名单，随时查看和登记。</small>
      </h1>
      <section class="m-block">
        <SectionHead title="当前班级" />
        <ClassChoice home={home} classes={home.classes} />
      </section>
      <section class="m-block">
        <SectionHead title="班级工具" />
        {scenes.length > 0 ? (
          <SceneCards home={home} scenes={scenes} />
        ) : (
          <p class="m-muted">这一组入口已全部隐藏，可在“我的”中恢复。</p>
        )}
      </section>
    </>
  )
}
