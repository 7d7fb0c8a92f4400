/*
 * Draws the school's own test items, each with rename and delete, then a rename card and a form
 * for adding one. The parts hold no state of their own: they read the signals of `items` and write
 * back through them, which is how a press in a row opens the card below the list. Sending,
 * checking and reloading are left to `items`.
 */
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Chip } from '../../../../kit/ui/controls/chip.tsx'
import { ChoiceList } from '../../../../kit/ui/controls/choice-list.tsx'
import { Card } from '../../../../kit/ui/layout/card.tsx'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import type { UniverseItem } from '../../../api/endpoints/sports.ts'
import { SPORT_LABELS } from '../../../catalogue/sports.ts'
import { ChipChoice } from '../../../widgets/form/chip-choice.tsx'
import { TextField } from '../../../widgets/form/text-field.tsx'
import { CUSTOM_ITEM_UNITS, type CustomItems, LONGEST_ITEM_NAME } from './custom-items.ts'

/**
 * The value is what is stored as the item's `sport`; the label is only for display.
 */
const SPORT_OPTIONS = ['track', 'basketball', 'football'].map((value) => ({
  value,
  label: SPORT_LABELS[value],
}))

export const CustomItemsCard = ({ items }: { items: CustomItems }) => (
  <section class="m-block">
    <SectionHead title="自定义测试项" />
    <p class="m-muted">
      {
        '补充学校专属测试项（如 30米冲刺、防守滑步）；创建后在成绩录入、达标线、秒表登记中立即可用。田径自定义项对全部田径主项的孩子可见。'
      }
    </p>
    <div class="m-lanes school-list">
      {items.list.value.map((item) => (
        <ItemRow key={item.key} item={item} items={items} />
      ))}
    </div>
    <RenameEditor items={items} />
    <AddForm items={items} />
  </section>
)

/**
 * Renaming is blocked in every row while a rename is being sent, because a rename that succeeds
 * clears the shared editor whichever item it then holds.
 */
function ItemRow({ item, items }: { item: UniverseItem; items: CustomItems }) {
  // A sport without an entry in `SPORT_LABELS` is shown by its raw key.
  const { sport = '', label, unit, higherBetter } = item
  return (
    <ListRow
      title={`${SPORT_LABELS[sport] ?? sport} · ${label}`}
      note={`${unit} · ${higherBetter ? '越大越好' : '越小越好'}`}
    >
      <Button
        look="small ghost"
        disabled={items.renaming.value}
        onPress={() => (items.editor.value = { item, name: label })}
      >
        改名
      </Button>
      <Button look="small ghost" bad onPress={() => items.remove(item)}>
        删除
      </Button>
    </ListRow>
  )
}

function RenameEditor({ items: { editor, renaming, rename } }: { items: CustomItems }) {
  if (!editor.value) return null
  // Typing replaces the pair but carries the same `item` along, so the card's title keeps the old
  // label while the name changes.
  const { item, name } = editor.value
  return (
    <Card title={`重命名测试项：${item.label}`}>
      <TextField
        bare
        label="新名称"
        placeholder="新名称（1-20字）"
        maxLength={LONGEST_ITEM_NAME}
        value={name}
        disabled={renaming.value}
        onType={(typed) => (editor.value = { item, name: typed })}
      />
      <div class="training-actions">
        <Button look="small ghost" disabled={renaming.value} onPress={() => (editor.value = undefined)}>
          取消改名
        </Button>
        <Button look="small" disabled={renaming.value} onPress={() => rename(item, name)}>
          保存名称
        </Button>
      </div>
    </Card>
  )
}

/**
 * Choosing a unit also sets the direction: '秒' makes lower better, and '米' makes higher better.
 * The chip can turn that round afterwards, until a unit is chosen again. The name field stays open
 * during an add, so the next name can be typed already.
 */
function AddForm({ items }: { items: CustomItems }) {
  const form = items.form.value
  const adding = items.adding.value
  return (
    <div class="m-card">
      <ChipChoice
        label="运动类别"
        layout={3}
        options={SPORT_OPTIONS}
        chosen={form.sport}
        onChoose={(sport) => items.edit({ sport })}
      />
      <TextField
        bare
        label="测试项名称"
        placeholder="名称（如 30米冲刺）"
        maxLength={LONGEST_ITEM_NAME}
        value={form.name}
        onType={(name) => items.edit({ name })}
      />
      <ChoiceList label="单位" value={form.unit} onChoose={items.chooseUnit}>
        {CUSTOM_ITEM_UNITS.map((unit) => (
          <option key={unit}>{unit}</option>
        ))}
      </ChoiceList>
      <div class="m-row">
        <span class="m-grow">数值越大越好</span>
        <Chip chosen={form.higherBetter} onPress={() => items.edit({ higherBetter: !form.higherBetter })}>
          {form.higherBetter ? '越大越好 ✓' : '越小越好（计时类）'}
        </Chip>
      </div>
      <Button look="ghost" busy={adding} disabled={adding} onPress={items.add}>
        添加测试项
      </Button>
    </div>
  )
}
