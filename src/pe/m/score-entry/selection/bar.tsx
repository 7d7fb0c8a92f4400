import type { ComponentChildren } from 'preact'
import '../../../../kit/ui/controls/chip.css'
import { ClassButton, type ClassButtonProps, ClassList } from '../../../../kit/ui/controls/class-picker.tsx'
import { type ClassEntry, type CurrentClass, classLabel, sameClass } from '../class-scope/score-classes.ts'
import '../score-entry.css'

export const STEPS = { class: '选班级', project: '选项目', entry: '登记' } as const

export type Step = keyof typeof STEPS

export interface ProjectChip {
  label: string
  on?: boolean | undefined
  hidden?: boolean | undefined
  disabled?: boolean | undefined
  title?: string | undefined
  /** Further attributes by name. */
  attrs?: Readonly<Record<string, string>> | undefined
  /** For pages drawn by components; others listen for the click. */
  onPress?: (() => void) | undefined
}

export interface ProjectRailSpec {
  /** Of the block; its row of chips has the same with `-rail` after it. */
  id?: string | undefined
  label?: string | undefined
  /** Empty when the rail mirrors buttons of the page. */
  chips?: readonly ProjectChip[] | undefined
}

/** What a page says of its selection bar. What the page adds to it are components, so names stay text. */
export interface SelectionBarOptions {
  domain: string
  entries: readonly ClassEntry[]
  current: CurrentClass
  /** Unless given: the class, or the project once there is a class. */
  step?: Step | undefined
  /** A test task of the computer decides on the class. */
  lockClass?: boolean | undefined
  localMode?: boolean | undefined
  /** Small print under a class in the list. */
  classNote?: ((entry: ClassEntry) => string) | undefined
  projects?: ProjectRailSpec | undefined
  /** Beside the class: a choice of batch, boys or girls. */
  side?: ComponentChildren
  /** Small print after the caption of the class. */
  classHint?: ComponentChildren
  /** Under the projects. */
  hint?: ComponentChildren
  extra?: ComponentChildren
  className?: string | undefined
}

/**
 * Which class, which project, how far the teacher is. What opens and closes in it is kept in its markup, by
 * `mountBar`, so that it does not matter whether a component or a text drew it.
 */
export function SelectionBarView(options: SelectionBarOptions) {
  const { domain, current, projects, hint, extra, className } = options
  const step = options.step ?? stepFor({ hasClass: !!(current.name || current.id), hasProject: false })
  return (
    <section class={className ? `se-bar ${className}` : 'se-bar'} data-se={domain} data-se-step={step}>
      <Steps step={step} projects={projects} />
      <ClassChooser {...options} />
      {projects && <ProjectRail {...projects} />}
      {hint}
      {extra}
      <p class="se-note" id="se-note" role="status" />
    </section>
  )
}

/** Where the teacher is on the way to the first result. Chosen chips say the same, so then it is only read out. */
export function Steps({ step, projects }: Partial<Pick<SelectionBarOptions, 'step' | 'projects'>>) {
  const chosen = projects?.chips?.some(({ on, hidden }) => on && !hidden)
  return (
    <ol class={chosen ? 'se-steps m-unseen' : 'se-steps'} aria-label="登记步骤">
      {Object.entries(STEPS).map(([name, label], at) => {
        const state = stateOf(name as Step, step)
        return (
          <li key={name}>
            {at > 0 && ' → '}
            <span class="se-step" data-step={state} aria-current={state === 'cur' ? 'step' : undefined}>
              {label}
            </span>
          </li>
        )
      })}
    </ol>
  )
}

export function ClassChooser(options: Omit<SelectionBarOptions, 'domain'>) {
  const { entries, current, lockClass, localMode, classNote, side, classHint } = options
  const classes = entries.map((entry) => ({
    key: keyOf(entry),
    name: classLabel(entry, entries),
    count: entry.count,
    note: classNote?.(entry),
    marks: { 'data-c': encodeURIComponent(entry.name), 'data-cid': entry.id },
  }))
  const chosen = entries.find((entry) => sameClass(entry, current, entries))
  const button: ClassButtonProps = {
    caption: classHint ? <>班级 · {classHint}</> : undefined,
    name: current.name && classLabel(current, entries),
    locked: lockClass ? '电脑任务锁定' : undefined,
  }
  return (
    <>
      {side ? (
        <div class="se-class-row">
          <ClassButton {...button} />
          {side}
        </div>
      ) : (
        <ClassButton {...button} />
      )}
      <ClassList
        classes={classes}
        current={chosen && keyOf(chosen)}
        empty={
          localMode
            ? '还没有本机班级，可先在手机导入班级名单。'
            : '电脑端还没有可用班级，请先连接电脑或在手机导入班级名单。'
        }
      />
    </>
  )
}

export const ProjectRail = ({
  id = 'se-proj',
  label = '登记项目，左右滑动查看更多',
  chips = [],
}: ProjectRailSpec) => (
  <div class="se-projects" id={id}>
    {/* biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and widths of its own */}
    <div class="se-rail m-rail" id={`${id}-rail`} role="group" aria-label={label}>
      {chips.map((chip) => (
        <ProjectChipButton key={chip.label} {...chip} />
      ))}
    </div>
    <button type="button" class="se-expand m-link" aria-expanded={false} hidden>
      全部项目
    </button>
  </div>
)

export const ProjectChipButton = ({ label, on, hidden, disabled, title, attrs, onPress }: ProjectChip) => (
  <button
    type="button"
    class={on ? 'se-chip m-chip on' : 'se-chip m-chip'}
    aria-pressed={!!on}
    hidden={!!hidden}
    disabled={!!disabled}
    title={title}
    onClick={onPress}
    {...attrs}
  >
    {label}
  </button>
)

export function stepFor({ hasClass, hasProject }: { hasClass: boolean; hasProject: boolean }): Step {
  if (!hasClass) return 'class'
  return hasProject ? 'entry' : 'project'
}

/** A step word that is none leaves all steps plain. */
export function stateOf(step: Step, current: string | undefined): 'done' | 'cur' | 'todo' {
  const order = Object.keys(STEPS)
  const [at, now] = [order.indexOf(step), order.indexOf(current ?? '')]
  if (at === now) return 'cur'
  return at < now ? 'done' : 'todo'
}

const keyOf = ({ id, name }: ClassEntry) => JSON.stringify([id, name])
