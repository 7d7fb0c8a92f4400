/*
 * Lets a score be typed on an on-screen keypad in one of four notations. The chips choose `kind`,
 * which picks the extra keys and the unit in the preview. The keys change `text`, which the
 * read-only input shows.
 */
import { useState } from 'preact/hooks'
import { Button } from '../../../../../src/kit/ui/controls/button.tsx'
import { Chip, ChipRail } from '../../../../../src/kit/ui/controls/chip.tsx'
import { Icon } from '../../../../../src/kit/ui/icon.tsx'
import { SectionHead } from '../../../../../src/kit/ui/layout/section-head.tsx'
import { type Key, Keypad } from '../../../../../src/kit/ui/scores/keypad.tsx'

/**
 * Extra keys for each notation; the order here is also the order of the chips.
 */
const kinds = { 厘米: [], 秒: ['.'], 分秒: ['.', ':'], 体前屈: ['.', '±'] } as const
type Kind = keyof typeof kinds

export function ResultEntry() {
  const [kind, setKind] = useState<Kind>('厘米')
  const [text, setText] = useState('178')
  // ⌫ drops the last character, so 178 becomes 17, and an empty text stays empty. Any other key is
  // appended as it is: 5 makes 1785. Changing the notation keeps the text, so the preview goes
  // from 178 厘米 to 178 秒.
  const press = (key: Key) => setText((old) => (key === '⌫' ? old.slice(0, -1) : old + key))
  return (
    <section class="m-block">
      <SectionHead title="登记成绩" />
      <ChipRail label="成绩的写法">
        {(Object.keys(kinds) as Kind[]).map((name) => (
          <Chip key={name} chosen={name === kind} onPress={() => setKind(name)}>
            {name}
          </Chip>
        ))}
      </ChipRail>
      <div class="m-entry">
        <button type="button" class="m-who">
          <b>当前学生：林若溪（23）</b>
          <span>
            换人
            <Icon name="expand_more" />
          </span>
          <small>已录 22 人 · 待录 23 人 · 待传 5 人 · 电脑还没处理 7 人</small>
        </button>
        <div class="m-field">
          <input id="result" value={text} readOnly aria-label="手动输入成绩" placeholder="成绩" />
          <p id="score-input-preview">{text && `${text} ${kind}`}</p>
        </div>
        <Keypad label="成绩数字键盘" extra={kinds[kind]} onKey={press} />
      </div>
      <Button onPress={() => setText('')}>保存并下一位</Button>
    </section>
  )
}
