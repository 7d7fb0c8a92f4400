import { entryOf } from '../../../../../kit/plain-data.ts'
import { roundHalfUp } from '../../../../../pe/team/values.ts'
import { parseScoreInput } from '../../../../catalogue/scores.ts'

const RUNS = ['100m', '200m', '400m', '600m', '800m', '1000m', '1500m', '3000m']
const JUMPS = { hj: 'high_jump', lj: 'long_jump', sttj: 'sttj' }
const THROWS = { sb: 'softball', sp: 'shot_put' }

const PLAIN = /^\d+(?:\.\d+)?$/
const MINUTES = /^(\d+)[′':分：](\d+(?:\.\d+)?)[″"秒]?$/
/** One digit only: 3′25″45 may mean hundredths, and nobody can tell now. */
const TENTHS = /^(\d+)[′'](\d+)[″"](\d)$/
const LENGTH = /^(\d+(?:\.\d+)?|\.\d+)\s*(?:(cm|厘米)|(m|米))?$/i
const LARGEST = 100_000

/** The item that an event of the phone's team page is here; nothing for one that cannot be taken over. */
export const itemKeyOf = (oldEvent: string): string | undefined =>
  RUNS.includes(oldEvent) ? oldEvent : entryOf({ ...JUMPS, ...THROWS }, oldEvent)

/** What was typed on the team page, as seconds or metres. Fails rather than guess. */
export function scoreInput(raw: string, oldEvent: string): string {
  const text = raw.trim()
  if (!text) throw new Error('旧成绩原值缺失或格式无法核对')
  const isRun = RUNS.includes(oldEvent)
  const value = isRun ? secondsOf(text) : metresOf(text, entryOf(JUMPS, oldEvent) !== undefined)
  if (!(value > 0 && value <= LARGEST)) throw new Error('旧成绩原值或单位无法安全换算')
  const converted = String(value)
  if (!PLAIN.test(converted) || parseScoreInput(converted, isRun ? 'time' : 'dist') !== value) {
    throw new Error('当前录分页无法识别旧成绩')
  }
  return converted
}

function secondsOf(text: string): number {
  const rounded = (seconds: number) => roundHalfUp(seconds * 1000) / 1000
  if (PLAIN.test(text)) return rounded(Number(text))
  const [, minutes, seconds, tenths = 0] = MINUTES.exec(text) ?? TENTHS.exec(text) ?? []
  if (!(Number(seconds) < 60)) return Number.NaN
  return rounded(Number(minutes) * 60 + Number(seconds) + Number(tenths) / 10)
}

function metresOf(text: string, isJump: boolean): number {
  const [, digits, centimetres, metres] = LENGTH.exec(text) ?? []
  if (!isJump) return centimetres ? Number.NaN : Number(digits)
  if (!centimetres && !metres) throw new Error('旧跳跃成绩未写明米或厘米，单位有歧义')
  return roundHalfUp(Number(digits) * (metres ? 100 : 1)) / 100
}
