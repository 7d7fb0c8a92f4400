/*
 * Lays the page out from top to bottom: the box for a sentence or a preset action with its cards
 * and lists, then the figures, the board and the exam lookup, and last a fold that refers to the
 * computer. It creates no state and passes on what it is given.
 */
import '../../../../kit/ui/controls/chip.css'
import '../../../../kit/ui/controls/field.css'
import './quick.css'
import { Icon } from '../../../../kit/ui/icon.tsx'
import type { MHub } from '../../hub/mhub-api.ts'
import { PageFrame } from '../../recording/start-page.tsx'
import type { Box } from './box/box.ts'
import { CardArea } from './box/cards.tsx'
import { LogList } from './box/log-list.tsx'
import { ParkedList } from './box/parked-list.tsx'
import { Presets, SentenceField, Tip } from './box/sentence.tsx'
import { Figures, HonourBoard } from './figures.tsx'
import type { Lookup } from './lookup/lookup.ts'
import { LookupPanel } from './lookup/panel.tsx'
import type { School } from './school.ts'

/**
 * The box cards, the figures and the board must share one school; with separate ones, a class
 * chosen in the cards would not reach the figures.
 */
interface PageProps {
  box: Box
  school: School
  lookup: Lookup
  /**
   * The token goes to the frame, the week's log to the figures.
   */
  hub: Pick<MHub, 'navigationToken' | 'weekLog'>
  address: URL
}

export const QuickPage = ({ box, school, lookup, hub, address }: PageProps) => (
  <PageFrame page="quick" title="速查 · 数据" address={address} token={hub.navigationToken()}>
    <div class="quick-box">
      <p class="m-muted quick-intro">说一句或点常用动作，先在手机核对</p>
      <SentenceField box={box} />
      <Tip box={box} />
      <CardArea box={box} school={school} />
      <Presets box={box} />
      <ParkedList box={box} school={school} />
      <LogList box={box} />
    </div>
    <Figures school={school} hub={hub} />
    <HonourBoard school={school} />
    <LookupPanel lookup={lookup} />
    <details class="m-fold">
      <summary>
        电脑端数据：体测 / 训练 / 期末
        <Icon name="expand_more" />
      </summary>
      <p>四率、训练 PB 与期末汇总目前请到电脑端工作台查看。</p>
    </details>
  </PageFrame>
)
