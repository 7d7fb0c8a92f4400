import { EventOrder, SPORT_EVENTS } from '../../../catalogue/sports.ts'
import { getSubEvents, RUNNING_DISTANCES, type SubEvent } from '../../../catalogue/sub-events.ts'

/** An event and one of its items; without a key, its first. The sport follows from the event. */
export interface ItemChoice {
  group: string
  key?: string
}

/** Where a sport begins. One that the catalogue does not know counts as track. */
export const choiceOfSport = (sport = ''): ItemChoice => ({ group: SPORT_EVENTS[sport]?.[0] ?? 'sprint' })

/** An item under the first event that has it; nothing once it has left the catalogue. */
export function choiceOfItem(key: unknown): ItemChoice | undefined {
  for (const group of EventOrder) {
    const item = getSubEvents(group).find((one) => one.key === key)
    if (item) return { group, key: item.key }
  }
  return undefined
}

/** The item that is drawn, stored and sent: the event's first, once the chosen one has left the catalogue. */
export function itemOf({ group, key }: ItemChoice): SubEvent {
  const items = getSubEvents(group)
  const item = items.find((one) => one.key === key) ?? items[0] ?? RUNNING_DISTANCES[0]
  if (!item) throw new Error('The catalogue has no items')
  return item
}
