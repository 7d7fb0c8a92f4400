import type { ComponentChildren } from 'preact'
import { useLayoutEffect, useRef, useState } from 'preact/hooks'
import { Icon } from '../icon.tsx'
import './class-picker.css'

export interface ClassChoice {
  /** Tells classes of the same name apart. */
  key: string
  name: string
  count: number
  /** Small print under the name. */
  note?: string | undefined
  /** Marks for whoever answers presses on the whole list. */
  marks?: Readonly<Record<`data-${string}`, string>> | undefined
}

export interface ClassButtonProps {
  /** Small line over the class. */
  caption?: ComponentChildren
  /** Name of the class that is chosen. */
  name?: string | undefined
  /** Why the class cannot be changed now. */
  locked?: string | undefined
  open?: boolean | undefined
  onPress?: (() => void) | undefined
}

export interface ClassListProps {
  classes: readonly ClassChoice[]
  /** Key of the class that is chosen. */
  current?: string | undefined
  /** Stands in the list when there is no class. */
  empty: string
  open?: boolean | undefined
  onPick?: ((key: string) => void) | undefined
}

export interface ClassPickerProps
  extends Pick<ClassButtonProps, 'caption' | 'locked'>,
    Omit<ClassListProps, 'open' | 'onPick'> {
  onPick: (key: string) => void
}

/** Shows the class at hand and opens the list of the others. */
export function ClassPicker({ classes, current, caption, locked, empty, onPick }: ClassPickerProps) {
  const [open, setOpen] = useState(false)
  const picker = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    if (open) picker.current?.querySelector('.on')?.scrollIntoView({ block: 'nearest' })
  }, [open])
  const close = () => {
    setOpen(false)
    picker.current?.querySelector('button')?.focus({ preventScroll: true })
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only listens for Escape from the controls inside
    <div
      class="se-bar"
      ref={picker}
      onKeyDown={(event) => {
        if (!open || event.key !== 'Escape') return
        event.preventDefault()
        close()
      }}
    >
      <ClassButton
        caption={caption}
        name={classes.find(({ key }) => key === current)?.name}
        locked={locked}
        open={open}
        onPress={() => setOpen(!open)}
      />
      <ClassList
        classes={classes}
        current={current}
        empty={empty}
        open={open}
        onPick={(key) => {
          close()
          if (key !== current) onPick(key)
        }}
      />
    </div>
  )
}

export const ClassButton = ({ caption = '班级', name, locked, open = false, onPress }: ClassButtonProps) => (
  <button
    type="button"
    id="se-class-btn"
    disabled={locked !== undefined}
    aria-expanded={open}
    aria-controls="se-class-list"
    onClick={onPress}
  >
    <Icon name="groups" />
    <small>{caption}</small>
    <b>{name || '尚未选择班级'}</b>
    <span>
      {locked ?? '切换'}
      {locked === undefined && <Icon name="expand_more" />}
    </span>
  </button>
)

export const ClassList = ({ classes, current, empty, open = false, onPick }: ClassListProps) => (
  // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and widths of its own
  <div id="se-class-list" class="m-lanes" role="group" aria-label="选择班级" hidden={!open}>
    {classes.map(({ key, name, count, note, marks }) => (
      <button
        key={key}
        type="button"
        class={key === current ? 'se-class-opt on' : 'se-class-opt'}
        aria-pressed={key === current}
        onClick={onPick && (() => onPick(key))}
        {...marks}
      >
        <span class="m-grow">
          {name}（{count}）{note && <small>{note}</small>}
        </span>
      </button>
    ))}
    {classes.length === 0 && <p class="m-muted">{empty}</p>}
  </div>
)
