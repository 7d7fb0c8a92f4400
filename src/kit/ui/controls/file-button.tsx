import type { ComponentChildren } from 'preact'
import { useRef } from 'preact/hooks'

export interface FileButtonProps {
  /** Names the chooser for those who cannot see the button. */
  label: string
  accept: string
  /** Opens the rear camera, where the phone has one. */
  camera?: boolean | undefined
  disabled?: boolean | undefined
  /** The button's classes; a main action unless said. */
  look?: string | undefined
  /** The button was pressed. False: the chooser stays closed. */
  onOpen?: (() => boolean) | undefined
  onFile: (file: File) => void
  children: ComponentChildren
}

/** Opens the phone's chooser for one file. The same file can be chosen again. */
export function FileButton(props: FileButtonProps) {
  const { label, accept, camera, disabled, look = 'm-btn', onOpen, onFile, children } = props
  const chooser = useRef<HTMLInputElement>(null)
  const open = () => {
    if (onOpen?.() !== false) chooser.current?.click()
  }
  return (
    <>
      <button type="button" class={look} disabled={disabled} onClick={open}>
        {children}
      </button>
      <input
        hidden
        type="file"
        aria-label={label}
        accept={accept}
        capture={camera ? 'environment' : undefined}
        ref={chooser}
        onChange={({ currentTarget }) => {
          const file = currentTarget.files?.[0]
          currentTarget.value = ''
          if (file) onFile(file)
        }}
      />
    </>
  )
}
