/*
 * Shows the sheet that `watch.sheet` asks for: the timed events by sport, or the athletes for one
 * lap. Other views open a sheet by setting that signal, and closing sets it back to undefined.
 * Choices go through `watch`, which holds the round.
 */
import { useState } from 'preact/hooks'
import { Chip } from '../../../../../kit/ui/controls/chip.tsx'
import { SearchBox } from '../../../../../kit/ui/controls/search-box.tsx'
import { Sheet } from '../../../../../kit/ui/layers/sheet.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import { SPORT_LABELS } from '../../../../catalogue/sports.ts'
import { hasLap } from '../round.ts'
import type { Watch } from '../session.ts'
import { timedEventsBySport } from '../timed-events.ts'
import { RunnerButton, runnerNote } from './runner-button.tsx'

interface PickerProps {
  watch: Watch
  onClose(): void
}

export function Pickers({ watch }: { watch: Watch }) {
  const sheet = watch.sheet.value
  const close = () => (watch.sheet.value = undefined)
  if (!sheet) return null
  if (sheet === 'event') return <EventPicker watch={watch} onClose={close} />
  // Only the form with a `lapId` is left at this point, so the picker knows which lap it binds.
  return <AthletePicker watch={watch} lapId={sheet.lapId} onClose={close} />
}

/**
 * The sheet closes only if `selectEvent` accepts the choice; after a refusal it stays open for
 * another one. The chips are disabled once the event is locked.
 */
const EventPicker = ({ watch, onClose }: PickerProps) => (
  <Sheet title="选择计时项目" onClose={onClose}>
    {timedEventsBySport().map(({ sport, items }) => (
      <section key={sport} class="m-block">
        <SectionHead title={SPORT_LABELS[sport]} />
        <div class="stopwatch-events">
          {items.map(({ key, label }) => (
            <Chip
              key={key}
              chosen={key === watch.round.value.event}
              disabled={watch.eventLocked.value}
              onPress={() => watch.selectEvent(key) && onClose()}
            >
              {label}
            </Chip>
          ))}
        </div>
      </section>
    ))}
  </Sheet>
)

function AthletePicker({ watch, lapId, onClose }: PickerProps & { lapId: string }) {
  const [search, setSearch] = useState('')
  const round = watch.round.value
  // An empty search matches all names, and spaces around the text are ignored. Runners who already
  // have a lap in this round are left out, including the one bound to this very lap, so one runner
  // does not get two times.
  const free = watch.roster.runners.value.filter(
    ({ id, name }) => name.includes(search.trim()) && !hasLap(round, id),
  )

  // Unlike the event picker, this closes without looking at what `assignLap` returns.
  function pick(athleteId: string): void {
    watch.assignLap(lapId, athleteId)
    onClose()
  }

  return (
    <Sheet title="将计次绑定给哪位队员" onClose={onClose}>
      <div class="m-block">
        <SearchBox label="搜索姓名" value={search} onSearch={setSearch} />
        {free.length === 0 && <p class="m-sheet-hint">没有可登记的匹配队员</p>}
        <div class="stopwatch-runners">
          {free.map((runner) => (
            <RunnerButton
              key={runner.id}
              name={runner.name}
              note={runnerNote(runner)}
              onPress={() => pick(runner.id)}
            />
          ))}
        </div>
      </div>
    </Sheet>
  )
}
