/*
 * Two read-only blocks: a pair of figures, and a points board for the class. Both read the
 * school's signals while they render, so a new configuration or another class redraws them.
 * Members of the class are used only when certainMembers yields them; otherwise the count falls
 * back to the whole roster and the board to a line that explains why it is empty. Nothing is
 * ranked here: boardOf keeps the order that the configuration brings.
 */
import { useMemo } from 'preact/hooks'
import { fieldsOf, listOf } from '../../../../kit/plain-data.ts'
import { displayName } from '../../hub/config/display-name.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { HubConfig } from '../../hub/records.ts'
import { certainMembers } from './classes.ts'
import type { School } from './school.ts'
import { Section } from './section.tsx'

/** How much this phone recorded lately, and how many students there are. */
export function Figures({ school, hub }: { school: School; hub: Pick<MHub, 'weekLog'> }) {
  // An entry whose n is missing, zero or no number counts as one, so 3, undefined and 0 add up to
  // 5. The sum is taken again only for another hub object, not for entries logged while the page
  // is open.
  const recorded = useMemo(() => hub.weekLog().reduce((sum, { n }) => sum + (Number(n) || 1), 0), [hub])
  const roster = school.roster.value
  const active = school.active.value
  const members = certainMembers(roster, active)
  // Used only when no members came back. Either way the number is the length of the whole roster,
  // and the longer label warns that a class is chosen but this is not its size.
  const everyone = active ? '名单在册人数（班级未唯一，显示全部）' : '名单在册人数'
  return (
    <dl class="m-counts quick-figures">
      <div>
        <dt>本周登记（本机）</dt>
        <dd>{recorded}</dd>
      </div>
      <div>
        <dt>{members ? '本班在册人数' : everyone}</dt>
        <dd>{(members ?? roster).length}</dd>
      </div>
    </dl>
  )
}

/** The best of the class, as the computer has ranked them. */
export function HonourBoard({ school }: { school: School }) {
  const active = school.active.value
  const certain = active && certainMembers(school.roster.value, active)
  const rows = certain ? boardOf(school.config.value, active.id) : []
  return (
    <Section icon="emoji_events" title="积分光荣榜 · 累计净分前 10">
      {rows.length > 0 ? (
        <ol class="m-lanes quick-board">
          {rows.map(({ rank, name, total }) => (
            <li key={rank}>
              <span class="m-num quick-rank">{rank}</span>
              <span class="m-grow">{name}</span>
              <span>
                <b class="m-num">{total}</b> 分
              </span>
            </li>
          ))}
        </ol>
      ) : (
        <p class="m-card m-muted">
          {certain
            ? '还没有积分记录，电脑端记分后这里自动更新。'
            : '这个班在电脑上的名单还没对上，暂时看不到光荣榜；请在电脑「学生名册」里核对后刷新。'}
        </p>
      )}
    </Section>
  )
}

function boardOf(config: HubConfig, classId: string): { rank: number; name: string; total: number }[] {
  // A second entry for the same class leaves open which one holds, so neither is shown. String()
  // lets a numeric 7 match the id "7".
  const [board, rival] = listOf(config['pointsBoard'])
    .map(fieldsOf)
    .filter((entry) => String(entry['class_id']) === classId)
  // The rank is the place in the list, not worked out from the totals: two rows with equal totals
  // still get 1 and 2, which also keeps the list keys unique.
  return listOf(rival ? undefined : board?.['top'])
    .map(fieldsOf)
    .map((row, at) => ({
      rank: at + 1,
      name: displayName(row['name']) || '—',
      total: Number(row['total']) || 0,
    }))
}
