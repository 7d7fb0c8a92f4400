/*
 * Draws the card that the box currently holds, with one component for each kind, and an empty area
 * when there is none. The components keep no state of their own: a press calls the box or the
 * school, and the signals read while drawing bring the next card. Scores may take two steps, first
 * the page and then the class, with the same `Way` passed through both.
 */
import { useLayoutEffect, useRef } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Card } from '../../../../../kit/ui/layout/card.tsx'
import type { QuickCommand } from '../../../../quick-command/command.ts'
import { type ClassEntry, classChoices, withId } from '../classes.ts'
import type { School } from '../school.ts'
import type { Box } from './box.ts'
import { leadsToFitness, type Way } from './ways-on.ts'

const SCORE_PAGES = [
  { label: '随堂测试', address: 'class.html' },
  { label: '体质健康', address: 'fitness.html' },
  { label: '期末成绩', address: 'final.html' },
  { label: '体育中考', address: 'entrance.html' },
]

interface Props {
  box: Box
  school: School
}

/** The answer to the last check. It comes into view: a preset or a parked sentence may lie far below. */
export function CardArea({ box, school }: Props) {
  const card = box.card.value
  const area = useRef<HTMLDivElement>(null)
  // It runs once the new card is in the document and before the browser paints, so the card is not
  // first seen out of place. Each check makes a new card object, so repeating the same sentence
  // scrolls again.
  useLayoutEffect(() => {
    if (card) area.current?.scrollIntoView({ block: 'nearest' })
  }, [card])
  return (
    <div id="qc-card" ref={area}>
      {card?.kind === 'confirm' && <Confirmation box={box} command={card.order.command} />}
      {card?.kind === 'scores' && <ScorePages box={box} cls={school.active.value} text={card.text} />}
      {card?.kind === 'classes' && <Classes box={box} school={school} way={card.way} />}
      {card?.kind === 'unclear' && <Unclear hint={card.hint} />}
    </div>
  )
}

function Confirmation({ box, command }: { box: Box; command: QuickCommand }) {
  // Both buttons are locked while a record is on its way: it can be neither confirmed twice nor
  // seemingly cancelled.
  const busy = box.executing.value
  // A timer command opens a page, so its button does not promise to carry something out.
  const label = command.type === 'timer' ? '打开' : '确认执行'
  return (
    <Card title={command.confirm.title}>
      <ul>
        {command.confirm.lines.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
      <p class="m-muted">指令在手机解析。点名可先存手机，积分和销假需连接电脑后提交。</p>
      <div class="quick-answer">
        <Button look="ghost" disabled={busy} onPress={box.cancel}>
          取消
        </Button>
        <Button disabled={busy} onPress={box.confirm}>
          {busy ? '正在核对…' : label}
        </Button>
      </div>
    </Card>
  )
}

/**
 * Without an active class, the text announces the choice of class as the next step. `box.go`
 * receives the original text as `scoreText` and compares it with the field before leaving.
 */
const ScorePages = ({ box, cls, text }: { box: Box; cls: ClassEntry | undefined; text: string }) => (
  <Card title="要登记到哪里？">
    <p>{cls ? withId(cls) : '下一步选班'}。选好项目，3 分钟内点“智能录入”带入原文。逐行核对后才登记。</p>
    <div class="quick-pair">
      {SCORE_PAGES.map(({ label, address }) => (
        <Button key={address} look="ghost" onPress={() => box.go({ address, scoreText: text })}>
          {label}
        </Button>
      ))}
    </div>
  </Card>
)

function Classes({ box, school, way }: Props & { way: Way }) {
  const choices = classChoices(school.classes.value, leadsToFitness(way))
  // The class must be chosen first: `go` looks at the active class and, finding none, would put up
  // this same card again.
  const pick = (cls: ClassEntry) => {
    school.choose(cls)
    box.go(way)
  }
  return (
    <Card title={way.scoreText ? '先选择登记班级' : '先选择本次体测班级'}>
      {choices.length === 0 && <p>暂无可核对的班级，请先在“我的”管理本机名单，或连接电脑同步名单。</p>}
      <div class="quick-pair">
        {choices.map(({ cls, label }) => (
          <Button key={label} look="small ghost" onPress={() => pick(cls)}>
            {label}
          </Button>
        ))}
      </div>
    </Card>
  )
}

const Unclear = ({ hint }: { hint: readonly string[] }) => (
  <Card title="这句还听不懂" note="支持的说法：">
    <ul>
      {hint.map((line) => (
        <li key={line}>· {line}</li>
      ))}
    </ul>
  </Card>
)
