/*
 * Draws the inputs for one to-do, for a new item and an edited one alike. It keeps no state: the
 * values come from `item`, and each change goes out as an object with just the changed field,
 * which the owner has to merge into the item.
 */
import { TextField } from '../../recording/forms/fields.tsx'
import type { TodoItem } from './list.ts'

interface Props {
  /** What the fields' ids begin with. */
  id: string
  item: TodoItem
  disabled: boolean
  /** A new item is kept short; an edited one may grow. */
  limited?: boolean
  onChange(changed: Partial<TodoItem>): void
  /**
   * Reaches the title field only; the other inputs are not given it.
   */
  onEnter(): void
}

export function ItemFields({ id, item, disabled, limited, onChange, onEnter }: Props) {
  // With the prefix `edit`, the date field gets the id `edit-date`; `DraftList` finds the title by
  // such an id.
  const field = (name: keyof TodoItem) => ({
    id: `${id}-${name}`,
    value: item[name],
    disabled,
    onChange: (value: string) => onChange({ [name]: value }),
  })
  return (
    <>
      <TextField
        {...field('title')}
        label="要做什么"
        placeholder="如：给三（2）班补测跳远"
        limit={limited ? 60 : undefined}
        onEnter={onEnter}
      />
      <p class="m-muted">安排时间 · 可选</p>
      <div class="form-pair">
        <TextField {...field('date')} label="日期" type="date" />
        <TextField {...field('clock')} label="时间" type="time" />
      </div>
      <TextField
        {...field('note')}
        label="备注（可选）"
        placeholder="地点或准备事项"
        rows={2}
        limit={limited ? 200 : undefined}
        counted={limited}
      />
    </>
  )
}
