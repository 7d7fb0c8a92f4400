import { useLayoutEffect, useRef } from 'preact/hooks'
import { TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { SearchBox } from '../../../../../kit/ui/controls/search-box.tsx'

export interface PanelSearchProps {
  /** What is searched; also stands in the empty field, unless there is a hint. */
  label: string
  hint?: string | undefined
  value: string
  onSearch: (text: string) => void
  /** The text was looked for, and nothing was found. */
  empty: boolean
}

/** Searches one panel of the home page. While it does, the panel leaves out what is only there to be looked at. */
export function PanelSearch({ label, hint, value, onSearch, empty }: PanelSearchProps) {
  const row = useRef<HTMLDivElement>(null)
  const searching = value.trim() !== ''
  useLayoutEffect(() => {
    row.current?.closest('[data-panel]')?.toggleAttribute('data-searching', searching)
  }, [searching])
  const clear = () => {
    onSearch('')
    row.current?.querySelector('input')?.focus()
  }
  return (
    <div ref={row}>
      <SearchBox label={label} hint={hint} value={value} onSearch={onSearch} />
      <div role="status">
        {searching && empty && (
          <div class="m-row">
            <span class="m-grow">没有找到匹配项，试试其他关键词</span>
            <TextButton onPress={clear}>清空搜索</TextButton>
          </div>
        )}
      </div>
    </div>
  )
}

/** Whether every piece of the query stands somewhere in these words. An empty query fits everything. */
export function matches(query: string, ...words: readonly (string | undefined)[]): boolean {
  const text = words.filter(Boolean).join(' ').toLowerCase()
  return query
    .toLowerCase()
    .split(/\s+/)
    .every((piece) => text.includes(piece))
}
