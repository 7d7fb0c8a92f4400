import { publish } from '../../kit/publish.ts'
import badminton from './data/badminton.json' with { type: 'json' }
import basketball from './data/basketball.json' with { type: 'json' }
import football from './data/football.json' with { type: 'json' }
import gymnastics from './data/gymnastics.json' with { type: 'json' }
import olympics from './data/olympics.json' with { type: 'json' }
import pingpong from './data/pingpong.json' with { type: 'json' }
import rules from './data/rules.json' with { type: 'json' }
import swimming from './data/swimming.json' with { type: 'json' }
import tennis from './data/tennis.json' with { type: 'json' }
import track from './data/track.json' with { type: 'json' }
import volleyball from './data/volleyball.json' with { type: 'json' }
import type { QuizBank } from './question.ts'

/** The knowledge quiz of phone and computer. Large: a page fetches it on demand. */
export const PE_QUIZ_QUESTIONS = publish<QuizBank>('PE_QUIZ_QUESTIONS', {
  basketball,
  football,
  track,
  swimming,
  pingpong,
  badminton,
  volleyball,
  tennis,
  gymnastics,
  olympics,
  rules,
})
