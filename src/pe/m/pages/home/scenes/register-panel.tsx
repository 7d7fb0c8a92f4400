/*
 * Draws the tab where a teacher picks a class and opens something to record. The search text and
 * the open state of the class list are signals on `home`, so a change to either draws the panel
 * again. A search puts matching classes and scenes where the grouped cards stand, and clearing it
 * brings the groups back. Picking a class from the full list or from the matches runs the same
 * closing step, which folds the list and empties the search.
 */
import { TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { classLabel } from '../../../score-entry/class-scope/score-classes.ts'
import { lessonLabel, resolveLesson, withLesson } from '../../../shell/lessons/resolution.ts'
import { ClassChoice } from '../classes/choice.tsx'
import type { HomeContext, HomePiece } from '../context.ts'
import { PanelHeading } from '../frame/panel-heading.tsx'
import { PanelSearch } from '../frame/panel-search.tsx'
import { TeacherArt } from '../teacher/picture.tsx'
import { SceneCards } from './cards.tsx'
import { matchesScene, registerGroups, sceneEntries, scenesIn } from './entries.ts'

/** 课堂: for which class, and what is to be recorded. */
export const RegisterPanel: HomePiece = ({ home }) => {
  const search = home.classSearch.value.trim()
  // Undefined means that nobody is searching, and the groups are shown. A search without matches
  // gives two empty lists instead, and only that makes the search field report `empty`.
  const found = search ? find(home, search) : undefined
  const closeChoice = () => {
    home.classListOpen.value = false
    home.classSearch.value = ''
  }
  return (
    <>
      <PanelHeading home={home} title="课堂" text="选择班级，开始今天的课堂记录。" />
      <PanelSearch
        label="搜索班级或登记场景"
        hint="搜索班级或工具"
        value={home.classSearch.value}
        onSearch={(text) => {
          home.classSearch.value = text
          // Typing folds the full class list, which would otherwise stand above the matches and
          // could show the same classes twice.
          home.classListOpen.value = false
        }}
        empty={found !== undefined && found.classes.length + found.scenes.length === 0}
      />
      <section class="m-row home-greet">
        <div class="m-grow">
          <h2>先点名，再开课。</h2>
          <small>让每一堂体育课更有序、更高效。</small>
        </div>
        <TeacherArt home={home} />
      </section>
      <CurrentClassPicker home={home} />
      {home.classListOpen.value && <ClassChoice home={home} classes={home.classes} onPicked={closeChoice} />}
      <EnteredLesson home={home} />
      {found ? (
        <>
          {found.classes.length > 0 && (
            <ClassChoice home={home} classes={found.classes} onPicked={closeChoice} />
          )}
          {found.scenes.length > 0 && <SceneCards home={home} scenes={found.scenes} />}
        </>
      ) : (
        <SceneGroups home={home} />
      )}
    </>
  )
}

/** Classes by their name, or by their number where that is what tells them apart. */
function find(home: HomeContext, search: string) {
  // Expects a trimmed text that is not empty, since every name contains the empty string and all
  // classes would match. Scenes hidden by the teacher stay hidden in a search too, and
  // `go-analysis` is left out whatever the text.
  const text = search.toLowerCase()
  const { classes, scenes } = home
  return {
    classes: classes.filter((entry) => {
      // The entry counts itself, so more than one means a namesake. With ids 3 and 13 both named
      // 三班, typing 13 finds the second alone; a class whose name is unique is not found by its id.
      const shared = classes.filter(({ name }) => name === entry.name).length > 1
      return entry.name.toLowerCase().includes(text) || (shared && entry.id.toLowerCase().includes(text))
    }),
    scenes: sceneEntries.filter(
      (scene) =>
        scene.id !== 'go-analysis' && !scenes.hidden.value.includes(scene.id) && matchesScene(scene, text),
    ),
  }
}

const CurrentClassPicker: HomePiece = ({ home }) => {
  const { classes, classListOpen, selected } = home
  const entry = selected.value
  // A press folds the list when it is open and otherwise hands over to `home.chooseClass`. Unlike
  // `closeChoice`, it leaves the search text alone.
  const press = () => {
    if (classListOpen.peek()) classListOpen.value = false
    else home.chooseClass()
  }
  return (
    <div class="m-lanes">
      <button type="button" id="register-class-picker" aria-expanded={classListOpen.value} onClick={press}>
        <Icon name="groups" />
        <span class="m-grow">
          <small>当前班级</small>
          <b>{entry ? classLabel(entry, classes) : '尚未选择班级'}</b>
        </span>
        <span class="home-turn">切换班级 ⇄</span>
      </button>
    </div>
  )
}

const EnteredLesson: HomePiece = ({ home }) => {
  const { config, hub, selected } = home
  const lesson = home.lesson.value
  // Without a selected class the empty object keeps the destructuring from throwing, and the
  // lesson is resolved with an undefined id and name.
  const { id, name } = selected.value ?? {}
  if (!lesson) return null
  // The lesson is resolved again at each drawing, for the class selected now and the hub's present
  // date. One that does not resolve gets no notice, so the teacher is not told of a lesson that
  // does not fit.
  const resolution = resolveLesson(config, withLesson('', lesson), {
    classId: id,
    className: name,
    peClassId: home.peScope().peClassId,
    date: hub.localDate(),
  })
  if (!resolution.ok) return null
  return <Notice>正在操作：{lessonLabel(resolution)}。点名、随堂测试和积分将沿用本节课。</Notice>
}

const SceneGroups: HomePiece = ({ home }) => {
  const hidden = home.scenes.hidden.value
  // A group with nothing left to show loses its heading as well, and when no group is left the
  // hint about restoring entries appears. The link to the analysis depends on `go-final` belonging
  // to the group, not on its being visible: it stays as long as another entry keeps the group
  // alive.
  const groups = registerGroups.filter((group) => scenesIn(group, hidden).length > 0)
  return (
    <>
      <div class="home-panel" id="scenes-register">
        {groups.map((group) => (
          <section key={group.title} class="m-block">
            <SectionHead title={group.title}>
              <span class="m-muted">{group.note}</span>
            </SectionHead>
            <SceneCards home={home} scenes={scenesIn(group, hidden)} />
            {group.ids.includes('go-final') && !hidden.includes('go-fitness-analysis') && (
              <TextButton onPress={() => home.openScene('go-fitness-analysis')}>
                查看成绩分析（体质健康、期末、中考） ›
              </TextButton>
            )}
          </section>
        ))}
        {groups.length === 0 && <p class="m-muted">课堂入口已全部隐藏，可在“我的”中恢复。</p>}
      </div>
      <p class="m-muted home-close">
        让每一堂体育课更高效
        <br />
        把时间留给课堂，把记录交给澜跃。
      </p>
    </>
  )
}
