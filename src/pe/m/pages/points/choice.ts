import { computed, type ReadonlySignal, signal } from '@preact/signals'
import { attempt } from '../../../../kit/attempt.ts'
import type { KeyStore } from '../../../../kit/env/env.ts'
import { fieldsOf, listOf } from '../../../../kit/plain-data.ts'
import { applyRules, type PointsRule } from '../../../points/rules.ts'
import type { HubConfig } from '../../hub/records.ts'
import type { PointsDraft } from './drafts/format.ts'

/** What the next tap is given for, and under which day. */
export interface Choice {
  readonly scenes: readonly string[]
  readonly scene: ReadonlySignal<string>
  /** The rules of that scene. */
  readonly offered: ReadonlySignal<readonly PointsRule[]>
  readonly rule: ReadonlySignal<PointsRule | undefined>
  readonly date: ReadonlySignal<string>
  showScene(scene: string): void
  pickRule(rule: PointsRule): void
  pickDate(date: string): void
  /** A date picked by hand holds until the end of the day on which it was picked. */
  refreshDate(): void
  /** What a draft keeps of it. */
  kept(): Pick<PointsDraft, 'date' | 'dateSelectedOn' | 'ruleId'>
}

interface Deps {
  local: KeyStore
  config: HubConfig
  draft: PointsDraft
  lessonDate: string | undefined
  today(): string
}

const LAST_RULE_KEY = 'pe-m-points-last-rule'
const OWN_SCENE = '体育课'

export function createChoice({ local, config, draft, lessonDate, today }: Deps): Choice {
  const rules = applyRules(listOf(config['pointsRules']).map(fieldsOf))
  const all = [...new Set(rules.map(({ scene }) => scene))]
  const scenes = all.includes(OWN_SCENE) ? [OWN_SCENE, ...all.filter((scene) => scene !== OWN_SCENE)] : all
  const withId = (id: string) => rules.find(({ rule_id }) => rule_id === id)
  const remembered = attempt(() => local.get(LAST_RULE_KEY))
  const usual = remembered ? withId(remembered) : rules.find(({ scene }) => scene === OWN_SCENE)
  const rule = signal(withId(draft.ruleId) ?? usual ?? rules[0])
  const scene = signal(rule.peek()?.scene ?? '')

  let dateSelectedOn = !lessonDate && draft.date && draft.dateSelectedOn === today() ? today() : ''
  const date = signal(lessonDate ?? (dateSelectedOn ? draft.date : today()))

  return {
    scenes,
    scene,
    offered: computed(() => rules.filter((other) => other.scene === scene.value)),
    rule,
    date,
    showScene(next) {
      scene.value = next
    },
    pickRule(next) {
      rule.value = next
      attempt(() => local.set(LAST_RULE_KEY, next.rule_id))
    },
    pickDate(next) {
      date.value = next || date.peek()
      dateSelectedOn = today()
    },
    refreshDate() {
      if (lessonDate || dateSelectedOn === today()) return
      dateSelectedOn = ''
      date.value = today()
    },
    kept: () => ({ date: date.peek(), dateSelectedOn, ruleId: rule.peek()?.rule_id ?? '' }),
  }
}
