/*
 * Draws the chips for choosing what is entered and who is listed, and puts the chosen filters into
 * words. The event picker keeps no state: it derives its chips from the place and reports a choice
 * to its caller. The roster filters write straight to the draft, and the summary reads those same
 * filters back with the number of athletes they leave.
 */
import { ChipRail } from '../../../../kit/ui/controls/chip.tsx'
import { ALL } from '../../../catalogue/class-labels.ts'
import {
  EVENT_LABELS,
  EVENT_SPORT,
  EventOrder,
  SPORT_EVENTS,
  SPORT_LABELS,
  SPORTS,
} from '../../../catalogue/sports.ts'
import { getSubEvents } from '../../../catalogue/sub-events.ts'
import { ChoiceChips } from '../choice-chips.tsx'
import { choiceOfSport, type ItemChoice } from './choice.ts'
import type { EntryPlace } from './place.ts'
import type { Entry } from './session.ts'

interface EventPickerProps {
  place: EntryPlace
  onChoose: (choice: ItemChoice) => void
}

/** Sport, event and item. Choosing a sport or an event gives a choice without an item's key. */
export function EventPicker({ place: { group, item }, onChoose }: EventPickerProps) {
  // The place holds no sport, so it is looked up from the group; an unknown group counts as track.
  const sport = EVENT_SPORT[group] ?? 'track'
  // Splits the group's items in two by slot, so that goalkeeper items get a rail of their own.
  // Custom items are marked with ⁺ in the label alone; the key stays as it is.
  const itemChips = (goalkeeper: boolean) =>
    getSubEvents(group)
      .filter(({ slot }) => (slot === 'gk') === goalkeeper)
      .map(({ key, label, custom }) => ({ key, label: custom ? `${label}⁺` : label }))
  const chooseItem = (key: string) => onChoose({ group, key })
  const goalkeeping = itemChips(true)
  // Pressing the sport or group already chosen does nothing, since it would otherwise replace the
  // current choice with one that has no item.
  return (
    <div class="m-block entry-chips">
      <ChipRail label="运动">
        <ChoiceChips
          options={SPORTS.map((key) => ({ key, label: SPORT_LABELS[key] }))}
          chosen={sport}
          onChoose={(key) => key !== sport && onChoose(choiceOfSport(key))}
        />
      </ChipRail>
      {sport === 'track' && (
        <ChipRail label="项目组">
          <ChoiceChips
            options={SPORT_EVENTS.track.map((key) => ({ key, label: EVENT_LABELS[key] }))}
            chosen={group}
            onChoose={(key) => key !== group && onChoose({ group: key })}
          />
        </ChipRail>
      )}
      <ChipRail label="小项">
        <ChoiceChips options={itemChips(false)} chosen={item.key} onChoose={chooseItem} />
      </ChipRail>
      {goalkeeping.length > 0 && (
        <ChipRail label="门将">
          <b class="entry-rail-mark">门将</b>
          <ChoiceChips options={goalkeeping} chosen={item.key} onChoose={chooseItem} />
        </ChipRail>
      )}
    </div>
  )
}

/**
 * `ALL` comes first and matches every athlete; the rest follow the catalogue's order of events.
 */
const GROUP_FILTERS = [
  { key: ALL, label: '全部组别' },
  ...EventOrder.map((key) => ({ key, label: `${EVENT_LABELS[key]}组` })),
]

export function RosterFilters({ entry: { draft, roster } }: { entry: Entry }) {
  // The class name serves as both key and label, so the filter stored in the draft is the text
  // that the summary shows.
  const classes = roster.classes.value.map((name) => ({ key: name, label: name }))
  return (
    <div class="m-block entry-chips">
      <ChipRail label="组别">
        <ChoiceChips
          options={GROUP_FILTERS}
          chosen={draft.filterEvent.value}
          onChoose={(filterEvent) => draft.edit({ filterEvent })}
        />
      </ChipRail>
      <ChipRail label="班级">
        <ChoiceChips
          options={[{ key: ALL, label: '全部班级' }, ...classes]}
          chosen={draft.filterClass.value}
          onChoose={(filterClass) => draft.edit({ filterClass })}
        />
      </ChipRail>
    </div>
  )
}

/** Such as 全部班级 · 短跑 · 18人. */
export function filterSummary({ draft, roster }: Entry): string {
  const className = draft.filterClass.value === ALL ? '全部班级' : draft.filterClass.value
  // A filter without an event label, as `ALL` is meant to be, reads as 全部组别.
  const group = EVENT_LABELS[draft.filterEvent.value] ?? '全部组别'
  return `${className} · ${group} · ${roster.visible.value.length}人`
}
