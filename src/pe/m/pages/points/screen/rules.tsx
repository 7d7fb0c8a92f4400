/*
 * Draws the scene chips, the reasons offered in the chosen scene, and a line naming the current
 * reason and what an undo would take back. It keeps no state: it reads the session's signals while
 * rendering and hands presses to showScene and chooseRule, so the session decides whether a press
 * has any effect.
 */
import { ChipRail } from '../../../../../kit/ui/controls/chip.tsx'
import type { PointsSession } from '../session.ts'
import { currentRuleText, ruleName, signed, undoTargetText } from '../words.ts'

interface Props {
  session: PointsSession
}

/** The reasons, by scene. Looking at another scene leaves the chosen reason as it is. */
export function Rules({ session }: Props) {
  // The scene list is a plain array fixed for the session, while the other three are signals and
  // have to be read through .value here to redraw on change.
  const { scenes, scene, offered, rule } = session
  return (
    <section class="points-rules" aria-label="积分规则">
      <h2>① 选理由</h2>
      {scenes.length > 1 && (
        <ChipRail label="场景">
          {scenes.map((name) => (
            <button
              key={name}
              type="button"
              class="points-scene"
              aria-pressed={name === scene.value}
              onClick={() => session.showScene(name)}
            >
              {name || '其他'}
            </button>
          ))}
        </ChipRail>
      )}
      <div class="points-reasons">
        <ChipRail key={scene.value} label="理由">
          {offered.value.map((one) => (
            <button
              key={one.rule_id}
              type="button"
              class={one.delta < 0 ? 'm-chip minus' : 'm-chip'}
              aria-pressed={one === rule.value}
              onClick={() => session.chooseRule(one)}
            >
              {ruleName(one)} <span class="m-num">{signed(one.delta)}</span>
            </button>
          ))}
        </ChipRail>
      </div>
      <RuleLine session={session} />
    </section>
  )
}

function RuleLine({ session: { rule, last, standing } }: Props) {
  return (
    <p class="points-line">
      <b>{currentRuleText(rule.value)}</b>
      <span>
        {undoTargetText(last.value)} {standing.latestUndo.value}
      </span>
    </p>
  )
}
