/*
 * Draws the 记录 panel: a search field, a banner on the class, and blocks of class records, recent
 * registrations, analyses and training. The single query filters all four lists on each render,
 * three of them fixed and one read from the hub. A block of fixed entries vanishes when nothing in
 * it matches, while the recent one also stays without a search, to show its empty state. Presses
 * go through the home context, which opens the pages.
 */
import type { ComponentChildren } from 'preact'
import { useState } from 'preact/hooks'
import { TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import { StatusWord } from '../../../../../kit/ui/scores/score-row.tsx'
import { EmptyState } from '../../../../../kit/ui/status/empty-state.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { classSummary } from '../classes/summary.ts'
import type { HomeContext, HomePiece } from '../context.ts'
import { EntryRow } from '../frame/entry-row.tsx'
import { useHubNews } from '../frame/hub-news.ts'
import { PanelHeading } from '../frame/panel-heading.tsx'
import { matches, PanelSearch } from '../frame/panel-search.tsx'
import { analyses, classRecords, type RecordsEntry, trainingRecords } from './entries.ts'
import { type RecentRecord, recentRecords } from './recent.ts'

/** All that stands in 记录. */
export const RecordsPanel: HomePiece = ({ home }) => {
  const [query, search] = useState('')
  useHubNews(home)
  const { hub, inApp, panel } = home
  // Blanks alone are no search: the banner and the empty recent block stay, as with an empty
  // field.
  const searching = query.trim() !== ''
  // The log is read only while this panel is the one shown and `sameTeacher` holds; otherwise the
  // list is empty and reads like a phone without registrations. Reading `panel.value` here also
  // draws the panel anew when another one is chosen.
  const recent = panel.value === 'records' && home.sameTeacher() ? recentRecords(hub) : []
  // The block's heading is handed to `matches` along with the entry's own words, so a search can
  // also hit the name of the block. `more` adds words that count for each entry of the block.
  const find = (title: string, entries: readonly RecordsEntry[], more = '') =>
    entries.filter(({ title: name, note, words }) => matches(query.trim(), title, name, note, words, more))

  const notes = find('班级记录', classRecords)
  // Searches just the rows that `recentRecords` returns, at most eight, and not the whole log. The
  // status counts too, so a teacher can search for what has not yet reached the computer.
  const latest = recent.filter((row) =>
    matches(query.trim(), '手机近期登记', row.title, row.note, row.status),
  )
  // The button 历史报告 stands in this block's heading, and only in the app. A search for it has to
  // keep at least one entry, or the block would vanish together with the button.
  const reports = find('成绩分析', analyses, inApp ? '历史报告 已保存报告' : '')
  const growth = find('训练成长', trainingRecords)
  const toConnection = () => home.openPage(home.connectionPage())
  return (
    <>
      <PanelHeading home={home} title="记录" text="每一次记录，都有去处。" />
      <PanelSearch
        label="搜索近期登记或分析入口"
        value={query}
        onSearch={search}
        empty={notes.length + latest.length + reports.length + growth.length === 0}
      />
      {!searching && <ClassBanner home={home} />}
      <Entries home={home} title="班级记录" entries={notes}>
        <span class="m-muted">记下来会回到电脑</span>
      </Entries>
      {(!searching || latest.length > 0) && (
        <section class="m-block">
          <SectionHead title="手机近期登记">
            <TextButton onPress={toConnection}>查看状态 ›</TextButton>
          </SectionHead>
          <div class="m-lanes" id="records-list">
            {latest.map((row) => (
              <Recent key={row.key} row={row} onPress={() => home.openPage(row.address)} />
            ))}
            {latest.length === 0 && (
              <EmptyState icon="inventory_2" title="暂无近期登记" hint="完成一次登记后，可在这里回看。" />
            )}
          </div>
          <p class="m-muted">手机里的记录和电脑上的成绩，请分别查看。</p>
          <TextButton onPress={toConnection}>查看待发送的记录 ›</TextButton>
        </section>
      )}
      <Entries home={home} title="成绩分析" entries={reports}>
        {inApp ? (
          <TextButton onPress={() => home.openPage('analysis.html?history=1')}>历史报告 ›</TextButton>
        ) : (
          <span class="m-muted">查看已授权的成绩与分析</span>
        )}
      </Entries>
      <Entries
        home={home}
        title="训练成长"
        entries={growth}
        closed={inApp ? undefined : '请在澜跃 APP 中打开'}
      >
        <span class="m-muted">成绩与提交状态分别核对</span>
      </Entries>
      <p class="m-muted home-close">记录 · 评价 · 成长</p>
    </>
  )
}

interface EntriesProps {
  home: HomeContext
  title: string
  /**
   * Also gives the key of each row by its title, so two entries of one list must not share a
   * title.
   */
  entries: readonly RecordsEntry[]
  /** Why none of them can be opened here. */
  closed?: string | undefined
  /** Stands beside the title. */
  children: ComponentChildren
}

/**
 * Without entries there is no heading either, and `children` goes with it. A `closed` text takes
 * the place of each entry's note and leaves the rows without a press handler, so that the reason
 * is read where the press would fail.
 */
const Entries = ({ home, title, entries, closed, children }: EntriesProps) =>
  entries.length > 0 ? (
    <section class="m-block">
      <SectionHead title={title}>{children}</SectionHead>
      <div class="m-lanes">
        {entries.map((entry) => (
          <EntryRow
            key={entry.title}
            icon={entry.icon}
            title={entry.title}
            note={closed ?? entry.note}
            onPress={closed ? undefined : () => entry.open(home)}
          />
        ))}
      </div>
    </section>
  ) : null

/**
 * The whole row is one button. The arrow is decoration and is kept from screen readers.
 */
const Recent = ({ row, onPress }: { row: RecentRecord; onPress: () => void }) => (
  <button type="button" onClick={onPress}>
    <span class="m-grow">
      <b>{row.title}</b>
      <small>{row.note}</small>
      <StatusWord state={row.state}>{row.status}</StatusWord>
    </span>
    <span aria-hidden="true">›</span>
  </button>
)

const ClassBanner: HomePiece = ({ home }) => {
  // Without a summary, as for a class that has no students, both texts fall back to general ones
  // and no warning is drawn. Reading `selected.value` makes the banner follow the selected class.
  const summary = classSummary(home.config, home.selected.value)
  return (
    <>
      <section>
        <h2>{summary?.title ?? '先核对，再回看。'}</h2>
        <p class="m-muted">{summary?.text ?? '让每一次记录，成为下一次进步的依据。'}</p>
      </section>
      {summary?.watch && <Notice tone="warn">{summary.watch}</Notice>}
    </>
  )
}
