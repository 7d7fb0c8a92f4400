/*
 * Shows score rows, list rows, a result card, avatars and grade badges with fixed data. `results`
 * feeds the score rows, each in a different delivery state; the rest is written straight into the
 * markup. Nothing here keeps state, and the press handlers are empty functions.
 */
import { Avatar } from '../../../../../src/kit/ui/avatar.tsx'
import { Button, TextButton } from '../../../../../src/kit/ui/controls/button.tsx'
import { Card } from '../../../../../src/kit/ui/layout/card.tsx'
import { ListRow } from '../../../../../src/kit/ui/layout/list-row.tsx'
import { SectionHead } from '../../../../../src/kit/ui/layout/section-head.tsx'
import { type RecordState, ScoreRow } from '../../../../../src/kit/ui/scores/score-row.tsx'
import { Badge } from '../../../../../src/kit/ui/status/badge.tsx'
import { Progress } from '../../../../../src/kit/ui/status/progress.tsx'

/**
 * The written type checks each `state` against `RecordState`; without it the literals would widen
 * to string. Names serve as keys below, so they must differ. The last row covers an empty result.
 */
const results: { name: string; result: string; state: RecordState; status: string }[] = [
  { name: '江若水（20）', result: '186', state: 'committed', status: '电脑已保存' },
  { name: '孔令仪（21）', result: '171', state: 'received', status: '已发到电脑，待确认' },
  { name: '李沐阳（22）', result: '204', state: 'queued', status: '只在手机' },
  { name: '黄嘉诚（18）', result: '197', state: 'failed', status: '电脑未保存，手机原件保留' },
  { name: '贾文博（19）', result: '', state: 'unknown', status: '同步状态待核对' },
]

/**
 * Each entry is spread into `ScoreRow`, so a field added to `results` is passed as a prop as well.
 * Just the failed row gets buttons; for the others the condition yields false, which renders
 * nothing. Among the avatars, 𠮷 takes two UTF-16 units, so cutting the name by index would split
 * it, and `data:,` is a URL with no image in it, so that picture can't load. The teacher picture
 * is resolved against the URL of this module, not of the page.
 */
export const Records = () => (
  <>
    <section class="m-block">
      <SectionHead title="成绩走到哪一棒" />
      <div class="m-lanes">
        {results.map((row) => (
          <ScoreRow key={row.name} unit="厘米" {...row}>
            {row.state === 'failed' && (
              <>
                <Button look="small ghost">再传一次</Button>
                <Button look="small ghost">更正</Button>
              </>
            )}
          </ScoreRow>
        ))}
      </div>
    </section>
    <section class="m-block">
      <SectionHead title="一行一件事" />
      <div class="m-lanes">
        <ListRow icon="groups" title="班级数据" note="电脑名单 · 362 人" onPress={() => {}} />
        <ListRow title="电脑资料更新时间：07:52">
          <TextButton onPress={() => {}}>刷新</TextButton>
        </ListRow>
        <ListRow icon="inventory_2" title="我的登记" note="待核对 2 条" onPress={() => {}}>
          <Badge tone="warn">2</Badge>
        </ListRow>
      </div>
    </section>
    <Card title="李沐阳" aside={<Badge>良好</Badge>}>
      <p>
        <span class="m-num">85</span> 分 · 204 厘米
      </p>
      <Progress label="得分" value={85} max={100} />
    </Card>
    <section class="m-block">
      <SectionHead title="头像与等级" />
      <div class="m-row faces">
        <Avatar name="欧阳若曦" />
        <Avatar name="𠮷田" large />
        <Avatar
          name="王老师"
          picture={new URL('../../../../../src/kit/ui/art/teacher-m.svg', import.meta.url).href}
          large
        />
        <Avatar name="断图" picture="data:," large />
      </div>
      <div class="m-row pills">
        <Badge tone="good">优秀</Badge>
        <Badge>良好</Badge>
        <Badge tone="warn">及格</Badge>
        <Badge tone="bad">不及格</Badge>
        <Badge tone="neutral">免测</Badge>
      </div>
    </section>
  </>
)
