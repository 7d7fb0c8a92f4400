import type { ComponentChildren } from 'preact'
import { useLayoutEffect, useRef } from 'preact/hooks'
import { Icon } from '../icon.tsx'
import './field.css'

export interface SearchBoxProps {
  /** What is searched; also stands in the empty field, unless there is a hint. */
  label: string
  hint?: string | undefined
  /** Of the field. */
  id?: string | undefined
  value: string
  /** The text so far. Not called while Chinese input is still being composed. */
  onSearch: (text: string) => void
  /** One icon button at the end, for example the microphone. */
  children?: ComponentChildren
}

/** A field that searches while one types. */
export function SearchBox({ label, hint = label, id, value, onSearch, children }: SearchBoxProps) {
  const field = useRef<HTMLInputElement>(null)
  const composing = useRef(false)
  // The field keeps its own text: writing into it in the middle of a word would break the word off.
  useLayoutEffect(() => {
    if (field.current && !composing.current && field.current.value !== value) field.current.value = value
  }, [value])
  const tell = () => {
    const text = field.current?.value ?? ''
    if (!composing.current && text !== value) onSearch(text)
  }
  return (
    <div class="m-search m-grow">
      <Icon name="search" />
      <input
        class="m-input"
        id={id}
        ref={field}
        placeholder={hint}
        aria-label={label}
        enterkeyhint="search"
        autocomplete="off"
        onInput={tell}
        onCompositionStart={() => {
          composing.current = true
        }}
        onCompositionEnd={() => {
          composing.current = false
          tell()
        }}
      />
      {children}
    </div>
  )
}
