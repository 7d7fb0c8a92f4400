import { useLayoutEffect, useRef, useState } from 'preact/hooks'
import { Icon } from './icon.tsx'
import './class-picker.css'

export interface ClassChoice {
  /** Tells classes of the same name apart. */
  key: string
  name: string
  count: number
  /** Small print under the name. */
  note?: string | undefined
}

export interface ClassPickerProps {
  classes: readonly ClassChoice[]
  /** Key of the class that is chosen. */
  current?: string | undefined
  /** Small line over the class. */
  caption?: string | undefined
  /** Why the class cannot be changed now. */
  locked?: string | undefined
  /** Stands in the list when there is no class. */
  empty: string
  onPick: (key: string) => void
}

/** Shows the class at hand and opens the list of the others. */
export function ClassPicker({ classes, current, caption = '班级', locked, empty, onPick }: ClassPickerProps) {
  const [open, setOpen] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  const list = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    if (open) list.current?.querySelector('.on')?.scrollIntoView({ block: 'nearest' })
  }, [open])
  const close = () => {
    setOpen(false)
    button.current?.focus({ preventScroll: true })
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only listens for Escape from the controls inside
    <div
      class="se-bar"
      onKeyDown={(event) => {
        if (!open || event.key !== 'Escape') return
        event.preventDefault()
        close()
      }}
    >
      <button
        type="button"
        id="se-class-btn"
        ref={button}
        disabled={locked !== undefined}
        aria-expanded={open}
        aria-controls="se-class-list"
        onClick={() => setOpen(!open)}
      >
        <Icon name="groups" />
        <small>{caption}</small>
        <b>{classes.find(({ key }) => key === current)?.name ?? '尚未选择班级'}</b>
        <span>
          {locked ?? '切换'}
          {locked === undefined && <Icon name="expand_more" />}
        </span>
      </button>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and widths of its own */}
      <div id="se-class-list" class="m-lanes" role="group" aria-label="选择班级" hidden={!open} ref={list}>
        {classes.map(({ key, name, count, note }) => (
          <button
            key={key}
            type="button"
            class={key === current ? 'se-class-opt on' : 'se-class-opt'}
            aria-pressed={key === current}
            onClick={() => {
              close()
              if (key !== current) onPick(key)
            }}
          >
            <span class="m-grow">
              {name}
              {note && <small>{note}</small>}
            </span>
            {count} 人
          </button>
        ))}
        {classes.length === 0 && <p class="m-muted">{empty}</p>}
      </div>
    </div>
  )
}
