/*
 * Shows a button for each field tool that fits the sport and sub-event, and hands the pressed one
 * to the caller. The choice is made by fieldToolsFor, which also gets the input type looked up
 * from the sub-event's key; the component keeps no state.
 */
import { SectionHead } from '../../kit/ui/layout/section-head.tsx'
import { findSubEvent } from '../catalogue/sub-events.ts'
import { type FieldTool, fieldToolsFor } from './field-tools.ts'
import { Icon } from './icon.tsx'
import './widgets.css'

export interface TrainingToolGridProps {
  sport: string
  /** The sub-event's key. */
  event: string
  onPick: (tool: Pick<FieldTool, 'id' | 'label'>) => void
}

export function TrainingToolGrid({ sport, event, onPick }: TrainingToolGridProps) {
  const tools = fieldToolsFor({ sport, event, inputType: findSubEvent(event)?.inputType })
  // Without a match the whole section goes, so no heading stands over an empty row.
  if (tools.length === 0) return null
  return (
    <section class="m-block">
      <SectionHead title="现场工具">
        <span class="m-muted">按当前项目自动匹配</span>
      </SectionHead>
      <div class="training-tools">
        {tools.map(({ id, label, icon }) => (
          <button key={id} type="button" class="m-btn small ghost" onClick={() => onPick({ id, label })}>
            <Icon name={icon} size={17} />
            {label}
          </button>
        ))}
      </div>
    </section>
  )
}
