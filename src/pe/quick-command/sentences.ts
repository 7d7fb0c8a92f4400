import type { AttendanceStatus } from './command.ts'
import { cnNumber } from './numerals.ts'

/** What a sentence says about whom, before any roster is asked. In points and growth more words may follow the name. */
export type Sentence =
  | { form: 'timer'; word: string }
  | { form: 'leave'; who: string; days: number }
  | { form: 'points'; who: string; delta: number }
  | { form: 'attendance'; who: string; status: AttendanceStatus; reason: string }
  | { form: 'adaptation'; who: string; word: string }
  | { form: 'growth'; who: string; dir: '进步' | '退步' }

const ATTEND_WORDS: readonly { words: string[]; status: AttendanceStatus }[] = [
  { words: ['到了', '到校', '出勤', '来上课', '来了', '到'], status: '到' },
  { words: ['没有来', '没来', '缺勤', '缺席', '旷课', '未到'], status: '缺勤' },
  { words: ['迟到', '迟了'], status: '迟到' },
  { words: ['病假', '事假', '请假'], status: '请假' },
]

const ADAPT_WORDS = [
  '见习|免练|免体',
  '身体不舒服|不太舒服|不舒服|不适',
  '肚子疼|肚子痛|腹痛|脚疼|脚痛|腿疼|腿痛|膝盖疼',
  '头晕|头疼|发烧|发热',
  '崴脚|拉伤|扭伤|受伤',
].join('|')

const NAME = '给?(.{1,15}?)'
const TARGET = '给?(.{1,18}?)'
const NUMBER = '([一二两三四五六七八九十]|\\d{1,3})'
const ATTENDS = ATTEND_WORDS.flatMap(({ words }) => words).join('|')

interface Pattern {
  /** Has to match the whole sentence. */
  shape: string
  read(...slots: (string | undefined)[]): Sentence | undefined
}

/** In the order of their precedence. */
const PATTERNS: readonly Pattern[] = [
  {
    shape: '(?:开始|打开|启动|来个|来)(.+)',
    read: (word = '') => ({ form: 'timer', word }),
  },
  {
    shape: `${NAME}[要想]?请了?个?假?${NUMBER}天(?:假|的假)?`,
    read(who = '', number = '') {
      const days = amountOf(number)
      return days ? { form: 'leave', who, days } : undefined
    },
  },
  {
    shape: `${TARGET}([加减扣])了?${NUMBER}?分数?`,
    read(who = '', verb = '', number = '1') {
      const points = amountOf(number)
      return points ? { form: 'points', who, delta: verb === '加' ? points : -points } : undefined
    },
  },
  {
    // 李明早就到了 is not about 明早.
    shape: `${NAME}(?:今天|今日|本节课|这节课)?(?:早就(?:已经)?(?=[到来]))?(${ATTENDS})(?:了|一下)?`,
    read(who = '', word = '') {
      const status = ATTEND_WORDS.find(({ words }) => words.includes(word))?.status
      return (
        status && { form: 'attendance', who, status, reason: word === '病假' || word === '事假' ? word : '' }
      )
    },
  },
  {
    shape: `${NAME}(?:今天|今日)?(${ADAPT_WORDS})了?`,
    read: (who = '', word = '') => ({ form: 'adaptation', who, word }),
  },
  {
    shape: `${TARGET}(?:有明显的|明显的|有)?(?:(进步|提高)|退步|下降|下滑)(?:了|很多|许多|明显|不少)?`,
    read: (who = '', better = '') => ({ form: 'growth', who, dir: better ? '进步' : '退步' }),
  },
]

/** Reads a sentence without white space by the first pattern that fits it. */
export function readSentence(said: string): Sentence | undefined {
  for (const { shape, read } of PATTERNS) {
    const match = new RegExp(`^${shape}$`, 'u').exec(said)
    const sentence = match && read(...match.slice(1))
    if (sentence) return sentence
  }
  return undefined
}

const STOP = '[，,、。.；;：:！!？?…—～~-]'
const AROUND_REASON = new RegExp(`^(?:${STOP}|因为|因|由于|在|的|表现好|表现)+|${STOP}+$`, 'g')
const AROUND_PROJECT = new RegExp(`^(?:${STOP}|[的在])+|${STOP}+$`, 'g')

/** What points are given for, from the words after the name. */
export function reasonIn(words: string): string {
  return words.replace(AROUND_REASON, '') || '课堂表现'
}

/** What a student is better or worse at, from the words after the name. */
export function projectIn(words: string): string {
  return words.replace(AROUND_PROJECT, '') || '综合表现'
}

/** Days and points go from 1 to 99. */
function amountOf(word: string): number | undefined {
  const amount = cnNumber(word)
  return amount && amount <= 99 ? amount : undefined
}
