/*
 * Draws the whole list of records from one `view` and sends each press back to `index`, which is
 * expected to bring a new view. Counts come from all `rows`, the cards from `selected` cut to
 * `limit`, so the chips keep their totals while a search narrows the list. `Actions` offers
 * refresh and retry above the cards, and `Nothing` explains an empty selection. No state is kept
 * here between two drawings.
 */
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { Chip, ChipRail } from '../../../../../kit/ui/controls/chip.tsx'
import { SearchBox } from '../../../../../kit/ui/controls/search-box.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { RecordCard } from './card.tsx'
import { FILTERS, type IndexView, type RecordIndex } from './record-index.ts'
import { countRecords, isHere, type RecordFilter, type RecordIndexRow } from './rows.ts'
import './records.css'

/**
 * Keyed by `RecordFilter`, so a new filter does not compile until it has a label here.
 */
const FILTER_LABELS: Readonly<Record<RecordFilter, string>> = {
  attention: '待跟进',
  needs: '需处理',
  queued: '待传 / 本机',
  received: '已收待核对',
  committed: '已入账',
  all: '全部',
}

export interface RecordListProps {
  /**
   * `rows` is everything, `selected` what filter, search and focus have left of it; mixing them up
   * would falsify the counts.
   */
  view: IndexView
  /**
   * Several of its methods are passed on as bare functions, such as `index.close`, so they must
   * work without `this`.
   */
  index: RecordIndex
  /**
   * An empty string means that the record has no page to go to; the card then leaves out its link.
   */
  hrefOf: (row: RecordIndexRow) => string
}

/** All records of the teacher's on this phone: where each is, and what to do for it. */
export function RecordList({ view, index, hrefOf }: RecordListProps) {
  const { rows, selected, filter, limit, focused, search, work } = view
  const counts = countRecords(rows)
  // Stands for the `attention` filter, both in the summary and on its chip: 12 records with 9
  // committed leave 3 to follow up.
  const open = counts.all - counts.committed
  // With 45 selected and a limit of 20, 20 cards are drawn, the text gives both numbers, and the
  // button below offers 20 more; at a limit of 40 it offers the last 5.
  const shown = selected.slice(0, limit)
  // Worked out once for all cards; each card then picks the changes that name its own number.
  const changes = rows.filter((row) => row.originalQid && isHere(row))
  // Looks through all `rows`, not just the selected ones, so an original hidden by the filter
  // still counts. It must have the same type and pass `isHere`; otherwise the card says that there
  // is no receipt to check against.
  const hasOriginal = ({ originalQid, type }: RecordIndexRow) =>
    Boolean(originalQid) && rows.some((row) => row.qid === originalQid && row.type === type && isHere(row))
  return (
    <section class="m-block records">
      <SectionHead title="我的登记">
        <TextButton onPress={index.close}>收起</TextButton>
      </SectionHead>
      <p>
        待跟进 <b>{open}</b> 条 · 已入账 {counts.committed} 条
      </p>
      <ChipRail label="按电脑回执筛选">
        {FILTERS.map((one) => (
          <Chip key={one} chosen={one === filter} onPress={() => index.choose(one)}>
            {FILTER_LABELS[one]} {one === 'attention' ? open : counts[one]}
          </Chip>
        ))}
      </ChipRail>
      <Actions view={view} index={index} />
      {!focused && rows.length > 0 && (
        <>
          <small class="m-muted" aria-hidden="true">
            查找登记 · 多个词用空格隔开
          </small>
          <SearchBox
            label="查找登记 · 多个词用空格隔开"
            hint="班级、项目、失败原因或记录号"
            value={search}
            onSearch={index.search}
          />
        </>
      )}
      {view.among && (
        <p class="m-row">
          <span class="m-grow">上次找到的记录</span>
          <TextButton onPress={index.clearSearch}>清除筛选</TextButton>
        </p>
      )}
      {view.message && (
        <Notice tone={view.message.startsWith('本次') ? 'warn' : undefined}>{view.message}</Notice>
      )}
      {view.canReturn && (
        <Button look="small ghost" onPress={index.returnToList}>
          返回原清单
        </Button>
      )}
      {focused && (
        <p class="m-row">
          <span class="m-grow">正在查看指定记录号 {focused}</span>
          <TextButton onPress={index.showAll}>查看全部记录</TextButton>
        </p>
      )}
      {selected.length > 0 ? (
        <p class="m-muted">
          {search.trim() ? '找到' : '当前筛选'} {selected.length} 条
          {selected.length > shown.length && `，先显示 ${shown.length} 条`}
        </p>
      ) : (
        <Nothing view={view} index={index} />
      )}
      <ul class="m-lanes">
        {shown.map((row) => (
          <RecordCard
            key={row.qid || `${row.type} ${row.at}`}
            row={row}
            changes={changes}
            hasOriginal={hasOriginal(row)}
            href={hrefOf(row)}
            visited={row.qid !== '' && row.qid === view.anchor}
            focused={focused !== ''}
            busy={work !== undefined}
            onFollow={() => index.follow(row.qid)}
            onRetry={() => index.retry(row.qid)}
            onShow={(qid) => index.showRelated(qid, row.qid)}
          />
        ))}
      </ul>
      {selected.length > shown.length && (
        <Button look="ghost" onPress={index.showMore}>
          再显示 {Math.min(20, selected.length - shown.length)} 条
        </Button>
      )}
      <details class="m-fold">
        <summary>
          状态与重试说明
          <Icon name="expand_more" />
        </summary>
        <p>已收到不等于已入账。电脑核对保存后，再刷新回执。</p>
        <p>重试仅按原记录号、原去向处理当前全部可重试项；已收到或入账不重发，手机原件按原有规则保留。</p>
      </details>
    </section>
  )
}

function Actions({ view, index }: Omit<RecordListProps, 'hrefOf'>) {
  const { rows, filter, focused, search, among, work } = view
  // Retrying without a number is offered only while nothing narrows the list: no single record, no
  // search, no earlier findings, and one of the two broad filters. On a narrowed list the button
  // could be taken to mean just the records in sight.
  const wholeList = !focused && !search && !among && (filter === 'all' || filter === 'attention')
  // Counted over all rows, so the number on the button does not depend on how many cards are
  // shown; at 0 the button is left out.
  const retries = wholeList ? rows.filter(({ retryMode }) => retryMode).length : 0
  return (
    <div class="m-row">
      <Button
        look="small ghost"
        disabled={work !== undefined}
        busy={work?.kind === 'refresh'}
        onPress={index.refresh}
      >
        刷新电脑回执
      </Button>
      {retries > 0 && (
        <Button
          look="small"
          disabled={work !== undefined}
          busy={work?.kind === 'retry' && !work.qid}
          onPress={() => index.retry()}
        >
          按原号重试（{retries}）
        </Button>
      )}
    </div>
  )
}

/**
 * The narrowest reason goes first: a single record asked for, then a search, then earlier
 * findings, then the filter. With a search inside earlier findings the teacher is therefore told
 * about the search.
 */
function Nothing({ view, index }: Omit<RecordListProps, 'hrefOf'>) {
  if (view.focused) return <p>当前账号未找到这条记录。请核对原手机、原账号和记录号。</p>
  if (view.search.trim()) {
    return (
      <>
        <p>当前筛选没有匹配记录。姓名仅能匹配摘要或失败说明中已有的文字。</p>
        <Button look="small ghost" onPress={index.clearSearch}>
          清除搜索
        </Button>
      </>
    )
  }
  if (view.among) return <p>上次找到的记录中，暂时没有符合当前状态的登记。</p>
  return (
    <p>
      {view.filter === 'all'
        ? '还没有登记记录。完成点名或录分后，可在这里核对去向。'
        : '此状态下没有记录，可切换查看全部。'}
    </p>
  )
}
