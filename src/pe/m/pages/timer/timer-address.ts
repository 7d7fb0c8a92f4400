import type { TimerMode } from '../../timing/timer/state.ts'

/** What the page was opened for. */
export interface TimerAddress {
  /** Nothing when the address leaves it open. */
  mode: TimerMode | undefined
  /** The class, as the stopwatch and the laps are marked with it. */
  source: string
  home: string
}

const MODES = ['stopwatch', 'countdown', 'interval'] as const

export function readAddress({ searchParams: query }: URL): TimerAddress {
  return {
    mode: MODES.find((mode) => mode === query.get('mode')),
    source: JSON.stringify(['c', 'cid', 'pcid'].map((name) => query.get(name) ?? '')),
    home: link('index.html', { tab: 'class', c: query.get('c'), cid: query.get('cid'), t: query.get('t') }),
  }
}

export function withoutMode(address: URL): string {
  const kept = new URL(address)
  kept.searchParams.delete('mode')
  return kept.href
}

/** The class that a round of laps belongs to. */
export function classOf(source: string): { c: string; cid: string; pcid: string } {
  const [c, cid, pcid] = JSON.parse(source) as string[]
  return { c: c ?? '', cid: cid ?? '', pcid: pcid ?? '' }
}

/** The in-class test of that class, opened the way in which this page was opened: for its own class, in its lesson. */
export function classPage(source: string, address: URL): string {
  const { searchParams: query } = address
  const lesson = source === readAddress(address).source ? query.get('lesson') : null
  return link('class.html', { ...classOf(source), t: query.get('t'), lesson })
}

function link(page: string, parts: Readonly<Record<string, string | null>>): string {
  const query = new URLSearchParams(
    Object.entries(parts).flatMap(([name, value]) => (value ? [[name, value]] : [])),
  )
  return [page, query.toString()].filter(Boolean).join('?')
}
