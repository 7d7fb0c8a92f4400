/*
 * Draws a story, which is a set of key numbers and a list of sections made of blocks. Each section
 * first estimates its height from its blocks, so that it can hold its room while off the screen,
 * and then draws every block by its kind. A fold contains sections of its own, so the drawing
 * calls itself, but only once the fold is open.
 */
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import type { Block, KeyNumber, Section } from '../findings.ts'
import { BarChart, RateBars } from './bars.tsx'
import { Fold } from './fold.tsx'
import { laidOutWhenSeen } from './off-screen.ts'
import { Table } from './table.tsx'

const HEAD_REMS = 6

interface KeyNumbersProps {
  numbers: readonly KeyNumber[]
  onGroup?: (key: string) => void
}

/** Each number with what it is counted out of; one that counts students leads to them. */
export const KeyNumbers = ({ numbers, onGroup }: KeyNumbersProps) => (
  <div class="an-numbers">
    {numbers.map(({ label, value, basis, group, tone }) => {
      // A value made only of digits and signs, such as 85%, 12/30 or a lone dash, gets the number
      // style; one with a space or a word in it gets the word style.
      const inside = (
        <>
          <b class={/^[\d+.%/—-]+$/.test(value) ? 'm-num' : 'an-word'}>{value}</b>
          <span>{label}</span>
          <small>{basis}</small>
        </>
      )
      // A number becomes a button only if it names a group and the caller can show groups. In a
      // person's sheet no `onGroup` is passed, so all stay plain.
      return group && onGroup ? (
        <button key={label} type="button" class={tone} onClick={() => onGroup(group)}>
          {inside}
        </button>
      ) : (
        <div key={label} class={tone}>
          {inside}
        </div>
      )
    })}
  </div>
)

/**
 * Titles serve as keys, so they should differ within one list.
 */
export const Sections = ({ sections }: { sections: readonly Section[] }) => (
  <>
    {sections.map(({ title, note, blocks }) => (
      <section key={title} class="m-block an-section" style={laidOutWhenSeen(sectionRems(blocks))}>
        {title && <SectionHead title={title} />}
        {note && <p class="m-muted">{note}</p>}
        {blocks.map((block, at) => (
          <Drawn key={at} block={block} />
        ))}
      </section>
    ))}
  </>
)

/**
 * A section with one table of ten rows is taken as 6 + 11 × 2.5 = 33.5rem, the header counting as
 * a row.
 */
const sectionRems = (blocks: readonly Block[]) =>
  blocks.reduce((sum, block) => sum + blockRems(block), HEAD_REMS)

/**
 * Rough guesses that only reserve room. A fold counts as 3 whatever it holds, since its sections
 * are not built while it is closed.
 */
function blockRems(block: Block): number {
  if (block.kind === 'table') return (block.rows.length + 1) * 2.5
  if (block.kind === 'rates') return block.rates.length * 3.2
  if (block.kind === 'entries') return block.entries.length * 4.5
  return block.kind === 'chart' ? 11 : 3
}

function Drawn({ block }: { block: Block }) {
  switch (block.kind) {
    case 'text':
      return <p class="m-muted">{block.text}</p>
    case 'rates':
      return <RateBars rates={block.rates} />
    case 'chart':
      return <BarChart {...block} />
    case 'table':
      return <Table columns={block.columns} rows={block.rows} />
    case 'fold':
      return <Fold title={block.title}>{() => <Sections sections={block.sections()} />}</Fold>
    case 'entries':
      return (
        <ul class="m-lanes an-entries">
          {block.entries.map(({ title, text, tone }, at) => (
            <li key={at} class={tone}>
              <span class="m-grow">
                <b>{title}</b>
                {text && <small>{text}</small>}
              </span>
            </li>
          ))}
        </ul>
      )
  }
}
