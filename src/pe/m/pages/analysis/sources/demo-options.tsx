/*
 * Offers the demo feeds, and the choice of the region whose standard the entrance demo is scored
 * by. A tap on a row hands the demo and the current region to sources.makeDemo.
 */
import { useMemo, useState } from 'preact/hooks'
import { ListRow } from '../../../../../kit/ui/layout/list-row.tsx'
import { DEMO_REGION, DEMOS, demoRegions } from './demos.ts'
import type { Sources } from './sources.ts'

export function DemoOptions({ sources }: { sources: Sources }) {
  const regions = useMemo(demoRegions, [])
  // Passed along with every demo, but makeDemo uses it only when the kind is 'entrance'.
  const [region, setRegion] = useState(DEMO_REGION)
  return (
    <>
      <div class="m-lanes">
        {DEMOS.map((demo) => (
          <ListRow
            key={demo.kind}
            title={demo.name}
            note={demo.note}
            onPress={() => sources.makeDemo(demo, region)}
          />
        ))}
      </div>
      <label class="m-block">
        <span class="m-muted">中考演示用的标准（2026 届）</span>
        <select class="m-input" value={region} onChange={(event) => setRegion(event.currentTarget.value)}>
          {regions.map(({ code, name }) => (
            <option key={code} value={code}>
              {name}
            </option>
          ))}
        </select>
      </label>
    </>
  )
}
