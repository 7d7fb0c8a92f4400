/*
 * Draws one match as a card: its heading line, a badge, a delete button and a score that opens the
 * match when pressed. An official match shows a won, drawn or lost badge and offers a dialog for
 * its final score, while any other kind shows whether it is running. The card fetches and stores
 * nothing itself: deleting and saving go through the `book` handed down by the page, and the
 * dialog closes only once `saveScore` reports success.
 */
import { useState } from 'preact/hooks'
import { Button, TextButton } from '../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../kit/ui/icon.tsx'
import { Dialog } from '../../../../kit/ui/layers/dialog.tsx'
import { Badge } from '../../../../kit/ui/status/badge.tsx'
import type { MatchRecord } from '../../../api/endpoints/matches.ts'
import { ScoreLine } from '../score-line.tsx'
import { resultOf, shownScore, topLine } from './entries.ts'
import type { MatchBook } from './use-matches.ts'

interface MatchProps {
  match: MatchRecord
  book: MatchBook
}

/**
 * Each entry is spread straight into `Badge`, so its keys must be props of that component, and
 * `resultOf` must give one of these three letters.
 */
const MATCH_RESULT_BADGES = {
  W: { tone: 'good', children: '胜' },
  D: { tone: 'neutral', children: '平' },
  L: { tone: 'bad', children: '负' },
} as const

export function MatchCard({ match, book, onOpen }: MatchProps & { onOpen(): void }) {
  // The editor is mounted only while this is true, so each opening fills its fields from the match
  // again and a cancelled edit is forgotten.
  const [scoring, setScoring] = useState(false)
  const live = match.status === 'live'
  return (
    <article class="m-card matches-card">
      <div class="m-row">
        <span class="m-grow m-muted">{topLine(match)}</span>
        {match.kind === 'official' ? (
          <>
            <Badge {...MATCH_RESULT_BADGES[resultOf(match)]} />
            <TextButton onPress={() => setScoring(true)}>录比分</TextButton>
          </>
        ) : (
          <Badge tone={live ? 'good' : 'neutral'}>{live ? '进行中' : '已结束'}</Badge>
        )}
        <button
          type="button"
          class="matches-round"
          aria-label="删除比赛"
          onClick={() => book.remove(match.id)}
        >
          <Icon name="delete" />
        </button>
      </div>
      <button type="button" class="matches-open" onClick={onOpen}>
        <ScoreLine nameA={match.teamAName} nameB={match.teamBName} score={shownScore(match)} />
        {match.title && <small>{match.title}</small>}
      </button>
      {scoring && <ScoreEditor match={match} book={book} onClose={() => setScoring(false)} />}
    </article>
  )
}

function ScoreEditor({ match, book, onClose }: MatchProps & { onClose(): void }) {
  // The score on the card serves as the starting text where no final score is recorded. With `??`,
  // a recorded final score of 0 stays 0 instead of giving way to it.
  const [shownA, shownB] = shownScore(match)
  const [textA, setTextA] = useState(String(match.finalScoreA ?? shownA))
  const [textB, setTextB] = useState(String(match.finalScoreB ?? shownB))
  // A function returning markup, not a component: a component defined here would be a new type on
  // each render, and the input would lose focus while typing. The raw text is kept, since
  // `saveScore` does the checking and the conversion to numbers.
  const field = (side: string | undefined, text: string, setText: (text: string) => void) => (
    <input
      class="m-input m-num"
      inputMode="numeric"
      aria-label={`${side}比分`}
      value={text}
      onInput={(event) => setText(event.currentTarget.value)}
    />
  )
  return (
    <Dialog title="录入终比分" closesBeside onClose={onClose}>
      <p class="m-muted">{`${match.teamAName} vs ${match.teamBName}`}</p>
      <div class="m-row matches-pair">
        {field(match.teamAName, textA, setTextA)}
        <b>:</b>
        {field(match.teamBName, textB, setTextB)}
      </div>
      <div class="m-row matches-buttons">
        <Button look="ghost" onPress={onClose}>
          取消
        </Button>
        <Button onPress={async () => (await book.saveScore(match.id, [textA, textB])) && onClose()}>
          保存
        </Button>
      </div>
    </Dialog>
  )
}
