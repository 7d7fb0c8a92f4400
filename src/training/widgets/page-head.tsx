import type { ComponentChildren } from 'preact'
import { useTraining } from '../use-training.ts'

interface PageHeadProps {
  /** In small type. */
  label: string
  /** Left out inside a host, whose header names the page. */
  title: string
  /** The page's small actions. */
  children?: ComponentChildren
}

export function PageHead({ label, title, children }: PageHeadProps) {
  const integrated = useTraining().navigation.isIntegratedTraining()
  return (
    <div class="m-row">
      <div class="m-grow">
        <small>{label}</small>
        {!integrated && <h2>{title}</h2>}
      </div>
      {children}
    </div>
  )
}
