/*
 * Runs `parse` over tables of short Chinese sentences and checks which become a command, which are
 * parked until a student is picked, and which are refused. The sentences are read against small
 * rosters whose names contain, repeat or sound like one another, with a fixed clock and a pinyin
 * matcher built from the app's own data. Later tests hand parked commands on to `attachStudent`,
 * and a few call the helpers for names, scopes and numerals directly. Where `toMatchObject`
 * compares, a row lists only the fields that matter to it.
 */
import { expect, test } from 'vitest'
import table from '../m/score-entry/pinyin/data/pinyin-data.json'
import { pinyinIndex } from '../m/score-entry/pinyin/keys.ts'
import { matchNames } from '../m/score-entry/pinyin/match.ts'
import { attachStudent } from './confirm-card.ts'
import { splitStudent } from './mentions.ts'
import { cnNumber, normClass } from './numerals.ts'
import { parse } from './parse.ts'
import type { NameMatcher, QuickContext } from './roster.ts'
import { filterScoped, scopedKey, tagScoped } from './scopes.ts'

const keysOf = pinyinIndex(table)
/**
 * Adapts `matchNames` to the `NameMatcher` shape. Each row carries its roster entry as `ref`, so a
 * hit leads back to the entry itself, and the key uses the place in the list because two entries
 * may share a name.
 */
const matcher: NameMatcher = (token, roster) => {
  const rows = roster.map((ref, place) => ({ name: ref.name, ref, refKey: `idx:${place}` }))
  return {
    hits: matchNames(token, rows, keysOf).map(({ student, score }) => ({ student: student.ref, score })),
  }
}

/**
 * 张三 is also the beginning of 张三丰, who is listed twice as s2 and s3, while 张子轩 and 张梓轩 sound
 * alike. All nine are in c51, so adding a name here changes the headcount of 9 expected below.
 */
const names = ['王浩宇', '张三', '张三丰', '张三丰', '张子轩', '张梓轩', '欧阳锦程', '李未', '陈天明']
const students = names.map((name, place) => ({
  student_uid: `s${place}`,
  name,
  className: '五年级1班',
  classId: 'c51',
}))
/**
 * Months count from zero, so this is 30 September 2026 at 8:00 local time. On the last day of a
 * month, a leave of two days has to end on 2026-10-01.
 */
const context: QuickContext = { students, classes: ['五年级1班'], matcher, now: new Date(2026, 8, 30, 8) }
const of = (name: string) => ({ student: { status: 'ok', student: { name } } })

test.each<[string, object]>([
  ['王浩宇 请假两天', { type: 'leave', ...of('王浩宇'), days: 2, date: '2026-09-30', endDate: '2026-10-01' }],
  ['给张三请了12天的假', { ...of('张三'), days: 12 }],
  ['张三请假', { type: 'attendance', status: '请假', reason: '' }],
  ['张三病假', { status: '请假', reason: '病假' }],
  ['王浩宇今天没来', { ...of('王浩宇'), status: '缺勤' }],
  ['王浩宇未到', { status: '缺勤' }],
  ['汪浩雨迟到了', { ...of('王浩宇'), status: '迟到' }],
  ['王浩宇到了', { status: '到' }],
  ['王浩宇不太舒服', { type: 'peadapt', word: '不太舒服' }],
  ['张三加分', { type: 'behavior', ...of('张三'), delta: 1, reason: '课堂表现' }],
  ['王浩宇因为在打闹扣了2分', { ...of('王浩宇'), delta: -2, reason: '打闹' }],
  ['汪浩雨课堂纪律加两分', { ...of('王浩宇'), reason: '课堂纪律' }],
  ['浩宇课堂纪律加2分', { ...of('王浩宇'), reason: '课堂纪律' }],
  ['王浩加2分', { ...of('王浩宇'), reason: '课堂表现' }],
  ['张梓轩加2分', of('张梓轩')],
  ['欧阳锦程帮助同学加2分', { ...of('欧阳锦程'), reason: '帮助同学' }],
  ['李未加2分', of('李未')],
  ['王浩宇请假两天。', { ...of('王浩宇'), days: 2 }],
  ['张三今天没来！', { ...of('张三'), status: '缺勤' }],
  ['王浩宇请病假', { ...of('王浩宇'), reason: '病假' }],
  ['王浩宇脚扭伤', { ...of('王浩宇'), word: '扭伤' }],
  ['王浩宇发烧请假三天', { ...of('王浩宇'), days: 3 }],
  ['今天王浩宇没来', { ...of('王浩宇'), status: '缺勤' }],
  ['王浩宇同学又迟到了', of('王浩宇')],
  ['今天陈天明没来', of('陈天明')],
  ['王浩宇，到了', { ...of('王浩宇'), status: '到' }],
  ['王浩宇已经到了', { ...of('王浩宇'), status: '到' }],
  ['汪浩雨同学也按时到校', { ...of('王浩宇'), status: '到' }],
  ['今天浩宇刚来了', { ...of('王浩宇'), status: '到' }],
  ['五年级一班的王浩宇上午提前到校', { ...of('王浩宇'), status: '到' }],
  ['王浩宇后来到了', { ...of('王浩宇'), status: '到' }],
  ['陈天明早就到了', { ...of('陈天明'), status: '到' }],
  ['王浩宇全勤到校', { status: '到' }],
  ['王浩宇今天的体育课没来', { ...of('王浩宇'), status: '缺勤' }],
  ['王浩宇，左脚扭伤', { ...of('王浩宇'), word: '扭伤' }],
  ['王浩宇，左食指受伤', { word: '受伤' }],
  ['王浩宇，高烧请假一天', { ...of('王浩宇'), days: 1 }],
  ['王浩宇，纪律好加2分', { ...of('王浩宇'), reason: '纪律好' }],
  ['王浩宇，加2分', { ...of('王浩宇'), reason: '课堂表现' }],
  ['王浩宇，因为跑得快，帮助同学，加2分', { reason: '跑得快，帮助同学' }],
  ['王浩宇，跳远进步了', { ...of('王浩宇'), project: '跳远' }],
  ['王浩宇身体不舒服请假一天', { type: 'leave', ...of('王浩宇'), days: 1 }],
  ['王浩宇跳远认真，帮助张三加2分', { ...of('王浩宇'), reason: '跳远认真，帮助张三' }],
  ['陈天名同学又迟到了', of('陈天明')],
  ['天明迟到', of('陈天明')],
  ['王浩宇跑得快，王浩宇加2分', { ...of('王浩宇'), delta: 2 }],
  ['王浩宇上次扣了1分，这次加2分', { ...of('王浩宇'), delta: 2 }],
  ['王浩宇帮助张三加2分', { ...of('王浩宇'), reason: '帮助张三' }],
  ['王浩宇不认真扣2分', { ...of('王浩宇'), reason: '不认真' }],
  ['王浩宇没带器材扣1分', { ...of('王浩宇'), reason: '没带器材' }],
  ['张三的跳远有明显的进步', { type: 'growth', dir: '进步', project: '跳远' }],
  ['王浩宇下滑了', { dir: '退步', project: '综合表现' }],
  ['给五一班减5分', { type: 'classpoints', classId: 'c51', delta: -5, headcount: 9 }],
  ['来个倒计时', { type: 'timer', href: 'timer.html?mode=countdown' }],
  ['开始五十米', { mode: 'fitness', href: 'fitness.html?p=run_50m_s' }],
])('%s is a command', (sentence, cmd) => {
  // Fields that a row leaves out are not compared, so a short row such as 王浩宇未到 proves the status
  // but not the student.
  expect(parse(sentence, context)).toMatchObject({ ok: true, cmd })
})

test.each([
  ['今天王浩宇没来', '王浩宇'],
  ['今天王浩雨没来', '王浩宇'],
  ['今天王浩没来', '王浩'],
  ['王浩迟到', '王浩'],
])('%s means %s, and no namesake of a part', (sentence, name) => {
  // The full name 王浩 is also the beginning of 王浩宇. With both in the roster, 王浩迟到 must mean the
  // pupil of that exact name, and 今天王浩雨没来 must still reach 王浩宇 by sound.
  const namesake = { student_uid: 'x', name: '王浩', className: '六年级2班', classId: 'c62' }
  expect(parse(sentence, { ...context, students: [...students, namesake] })).toMatchObject({ cmd: of(name) })
})

// The columns are the sentence, the reason, the raw name and the number of candidates. 张三丰迟到
// offers both namesakes, but 张三丰加2分 offers none, because points and growth are parked without
// candidates. The raw name is all that the pattern took as the name, so 今天 stays in 今天张三丰.
test.each([
  ['张三丰迟到', 'ambiguous', '张三丰', 2],
  ['张紫萱迟到', 'ambiguous', '张紫萱', 2],
  ['王浩宇张三迟到', 'ambiguous', '王浩宇张三', 2],
  ['今天张三丰没来', 'ambiguous', '今天张三丰', 2],
  ['赵六见习', 'no_student', '赵六', 0],
  ['赵六到了', 'no_student', '赵六', 0],
  ['王浩然加2分', 'no_student', '王浩然', 0],
  ['张三丰加2分', 'no_student', '张三丰', 0],
  ['欧阳跳远进步了', 'no_student', '欧阳跳远', 0],
  ['给五年级十一班加2分', 'no_student', '五年级十一班', 0],
])('%s is parked', (text, reason, rawName, length) => {
  expect(parse(text, context)).toMatchObject({ reason, pending: { text, rawName, candidates: { length } } })
})

// Several rows fail on the patterns alone: 十二 is two characters where a number may have one
// Chinese numeral, 100 is above the limit of 99, and 0 points count as no amount. 开始张三迟到 is taken
// as a timer with an unknown word, and no later pattern is tried.
test.each([
  '王浩宇没来上课',
  '王浩宇今天没到',
  '王浩宇没有进步',
  '王浩宇没有明显进步',
  '王浩宇不加分',
  '张三请十二天假',
  '张三请100天假',
  '张三加0分',
  '开始张三迟到',
  '王浩宇请三天病假',
  '王浩宇请两天事假',
  '王浩宇明天请假三天',
  '王浩宇昨天迟到',
  '陈天明天天迟到',
  '王浩宇和张三迟到',
  '王浩宇不能来上课',
  '王浩宇妈妈来了',
  '王浩宇奶奶来了',
  '王浩宇晚到了',
  '王浩宇快到了',
  '王浩宇加2分，张三扣1分',
  '王浩宇加2分。章三扣1分',
  '王浩宇，张三加2分',
  '王浩宇，章三加2分',
  '王浩宇加2分，左磊扣1分',
  '王浩宇，安静怡加2分',
  '王浩宇加2分，纪律差扣1分',
  '王浩宇的第二节课老师没来',
  '王浩宇点名后来到了',
  '王浩宇很认真，给张三加2分',
  '王浩宇耐力有待提高',
  '王浩宇耐力有待大幅提高',
  '王浩宇跳远需要进一步提高',
  '王浩宇体重不再下降',
  '除了王浩宇都到了',
  '取消王浩宇的请假',
  '王浩宇不用请假',
  '王浩宇的同桌没来',
  '给王浩宇和张三加2分',
  '给王浩宇和章三加2分',
  '张三丰和王浩宇加2分',
  '王浩宇张三加2分',
  '王浩宇、张三跳远进步了',
  '王浩宇不能加分',
  '王浩宇不应该扣分。',
])('%s is not understood', (sentence) => {
  expect(parse(sentence, context)).toMatchObject({ reason: 'no_match', hint: { length: 5 } })
})

/**
 * Many of these names hide in one another or in other words: 李思 in 李思佳, 江月 in 江月怡, the weekday 周一
 * in 周一诺 and the holiday 国庆 in 李国庆. Three pupils share the given name 雨涵.
 */
const pupils =
  '王浩宇 王浩 李浩然 吴皓宇 李思 李思佳 李雨涵 张雨涵 时雨涵 周一诺 江月 江月怡 李国庆 高毅 陈晨 陈明 陈明明 张三 阿依古丽·买买提'
const school: QuickContext = {
  ...context,
  students: pupils.split(' ').map((name) => ({ student_uid: name, name, className: '六年级1班' })),
}

// One name on the right means a finished command for that pupil, several names are the candidates
// of a parked one in their order, and an empty text means parked with nobody to offer.
test.each([
  ['下午浩宇没来', '王浩宇'],
  ['王浩雨没来', '王浩宇'],
  ['王浩又没来', '王浩'],
  ['李思家里有事请假', '李思'],
  ['李思加练受伤', '李思佳 李思'],
  ['江悦已经到了', '江月'],
  ['江悦疑似骨折请假', '江月怡 江月'],
  ['李思佳家里有事请假', '李思佳'],
  ['六一班的雨涵没来', '李雨涵 张雨涵 时雨涵'],
  ['高一3班浩然没来', '李浩然'],
  ['王浩然家里有事请假', ''],
  ['欧阳浩然没来', ''],
  ['王浩涵没来', ''],
  ['陈晨跑步时摔倒受伤', '陈晨'],
  ['今天阿依古丽买买提没来', '阿依古丽·买买提'],
  ['周一诺请假一天', '周一诺'],
  ['江月请假', '江月'],
  ['李国庆请假三天', '李国庆'],
  ['国庆没来', '李国庆'],
  ['今天周三王浩宇没来', '王浩宇'],
  ['12号王浩宇没来', '王浩宇'],
  ['王浩宇在3号跑道受伤', '王浩宇'],
  ['王浩宇体温38.5请假一天', '王浩宇'],
  ['12号没来', ''],
  ['王浩宇跟张三打架扣2分', '王浩宇'],
  ['王浩宇上节课没来扣1分', '王浩宇'],
  ['今天给浩宇加2分', '王浩宇'],
  ['雨涵加2分', ''],
  ['推王浩宇扣1分', ''],
  ['小胖给王浩宇起外号扣1分', ''],
  ['课上周一诺讲话扣1分', '周一诺'],
  ['上课时雨涵没来', '李雨涵 张雨涵 时雨涵'],
])('%s means: %s', (sentence, names) => {
  const result = parse(sentence, school)
  // Timer and class commands have no `student`, so the slot has to be looked for before it is
  // read.
  const slot = result.ok && 'student' in result.cmd ? result.cmd.student : undefined
  const candidates = 'pending' in result ? result.pending.candidates : []
  const meant = slot?.status === 'ok' ? [slot.student] : candidates
  // The names alone would not tell a finished command from a parked one with a single candidate,
  // so the result is checked beside them. An empty text is falsy and therefore expects `pending`.
  expect([result, meant.map(({ name }) => name).join(' ')]).toMatchObject([
    names && !names.includes(' ') ? { ok: true } : { pending: {} },
    names,
  ])
})

/** Nothing for a sentence that is not understood. */
function meantBy(sentence: string, said: QuickContext): string | undefined {
  const result = parse(sentence, said)
  const slot = result.ok && 'student' in result.cmd ? result.cmd.student : undefined
  // A parked sentence without candidates gives an empty text and a refusal gives `undefined`; the
  // table below relies on that difference.
  const meant =
    slot?.status === 'ok' ? [slot.student] : 'pending' in result ? result.pending.candidates : undefined
  return meant?.map(({ name }) => name).join(' ')
}

/** As class lists write them. */
const listed = [
  ...['刘  佳', '刘佳怡', '李　明', '李明轩', '古丽娜尔·阿不都', '帕提古丽', '李静', '李静（转）', '王浩宇1'],
  ...['李𬭎', '', '张梓涵@五年级1班', '李子涵@五年级2班'],
].map((text, place) => {
  // The part after @ is the class, and without it the pupil is in 五年级1班. The empty entry becomes a
  // pupil with an empty name, which must not disturb the others.
  const [name = '', className = '五年级1班'] = text.split('@')
  return { student_uid: `s${place}`, name, className }
})
const classes = ['五年级1班', '五年级2班']

// Results show the name as the list writes it, inner spaces included. 李子涵 is in 五年级2班, so 五一班李子涵
// finds nobody, while 四一班 is not among `classes` and does not rule the pupil out. 李𬭎没到 fits the
// pattern for 到 with 李𬭎没 as the name and must be refused, not booked as present.
test.each([
  ['刘佳没来', '刘  佳'],
  ['李明想请一天假', '李　明'],
  ['刘佳怡没来', '刘佳怡'],
  ['古丽娜尔加2分', '古丽娜尔·阿不都'],
  ['古丽娜尔阿不都没来', '古丽娜尔·阿不都'],
  ['古丽没来', '帕提古丽'],
  ['娜尔没来', '古丽娜尔·阿不都'],
  ['李静没来', '李静 李静（转）'],
  ['李静（转）没来', '李静（转）'],
  ['王浩宇没来', '王浩宇1'],
  ['浩宇没来', '王浩宇1'],
  ['李𬭎到了', '李𬭎'],
  ['李𬭎没到', undefined],
  ['五二班子涵加2分', '李子涵'],
  ['五一班李子涵没来', ''],
  ['五一班的李子涵跳远进步了', ''],
  ['四一班李子涵没来', '李子涵'],
  ['小胖把跳绳借给刘佳加1分', ''],
  ['把器材收拾好了，给刘佳加2分', '刘  佳'],
])('in a list with names of all kinds %s means: %s', (sentence, names) => {
  expect(meantBy(sentence, { ...context, students: listed, classes })).toBe(names)
})

// 李静 without its mark may mean 李静 or 李静2, so 迟到 offers both, while points are parked with no
// candidates. With the mark the name is exact, even when the digit is typed full-width.
test.each([
  ['李静，加2分', ''],
  ['李静，迟到', '李静 李静2'],
  ['李静2，加2分', '李静2'],
  ['李静２没来', '李静2'],
  ['叶嘉怡又没来', '叶嘉怡'],
  ['叶佳怡又没来', '叶佳怡*'],
  ['叶佳怡*又没来', '叶佳怡*'],
  ['赵敏啊迟到', '赵敏A 赵敏B'],
  ['赵敏b迟到', '赵敏B'],
  ['张子轩，迟到', '3张子轩'],
])('beside names that a mark tells apart %s means: %s', (sentence, names) => {
  const roster = '李静 李静2 叶嘉怡 叶佳怡* 赵敏A 赵敏B 3张子轩'
    .split(' ')
    .map((name) => ({ student_uid: name, name }))
  expect(meantBy(sentence, { ...context, students: roster })).toBe(names)
})

test('a name that is written apart is told from the words behind it', () => {
  // 刘佳 now fits two entries, 刘  佳 and 刘佳, so the command is parked with 刘佳帮助同学 as its raw text.
  const result = parse('刘佳帮助同学加2分', {
    ...context,
    students: [...listed, { ...listed[0], name: '刘佳' }],
  })
  if (!('pending' in result)) throw new Error('not parked')
  // The entry picked has spaces that the sentence lacks, yet exactly 刘佳 must come off the front to
  // leave 帮助同学 as the reason.
  expect(attachStudent(result.pending.cmd, listed[0])).toMatchObject({ cmd: { reason: '帮助同学' } })
})

test.each([
  ...['周五', '下周一', '星期三', '10月8日', '10.9', '明早', '昨晚', '国庆', '8号'],
  ...['明天下午', '上个星期', '十月八号', '五一', '假期后'],
])('a leave for %s is not booked for today', (day) => {
  // The day stands behind the name, before it, in a leave without a number and in a complaint
  // about health. `parse` dates such commands from the present day, so accepting one of these
  // would book the wrong date.
  const sentences = [`王浩宇${day}请假一天`, `${day}王浩宇请假一天`, `陈明${day}请假`, `王浩宇${day}不舒服`]
  expect(sentences.map((sentence) => parse(sentence, school))).toMatchObject(
    sentences.map(() => ({ reason: 'no_match' })),
  )
})

// Some of these differ little from sentences accepted above: 王浩宇上节课没来 is refused as attendance,
// yet the same words followed by 扣1分 are a reason for points. Likewise 跟张三加2分 names two pupils to
// reward, while 跟张三打架扣2分 tells what one of them did.
test.each([
  '王浩宇12号没来',
  '王浩宇差点迟到',
  '王浩宇上节课没来',
  '王浩宇的同学没来',
  '王浩宇和雨涵加2分',
  '王浩宇还有张三加2分',
  '王浩宇跟张三加2分',
  '王浩宇跟张三跳远进步了',
  '王浩宇加2分雨涵扣1分',
  '王浩宇进步了，张三退步了',
  '王浩宇和赵六加2分',
  '王浩宇、赵六没来',
  '王浩宇迟到赵六没来',
  '王浩宇加2分，赵六加1分',
  '赵六，王浩宇加2分',
  '王浩宇跟张三打架各扣2分',
  '王浩宇弟弟没来',
  '王浩宇什么时候到',
])('%s is not booked for one student of today', (sentence) => {
  expect(parse(sentence, school)).toMatchObject({ reason: 'no_match' })
})

// 周天 is also a way to say Sunday, but here it has to count as the beginning of 周天宇. `rest` is what
// follows the name and is empty when nothing does.
test.each([
  ['周天', '周天宇', ''],
  ['枫飞跃', '冯飞跃', ''],
  ['周天宇课堂纪律', '周天宇', '课堂纪律'],
])('%s begins with %s', (text, name, rest) => {
  const roster = [{ name: '周天宇' }, { name: '冯飞跃' }]
  expect(splitStudent(text, roster, matcher)).toEqual({ student: { name }, rest })
})

test('without a matcher only whole names count, and without anything nothing fails', () => {
  const exact = { ...context, matcher: undefined }
  expect(parse('王浩宇跳远进步了', exact)).toMatchObject({ cmd: { project: '跳远' } })
  expect(parse('张三丰加2分', exact)).toMatchObject({ reason: 'no_student' })
  expect(parse('浩宇迟到', exact)).toMatchObject({ reason: 'no_student' })
  // With no context there are no classes either, so 五一班 is treated as the name of an unknown
  // student and parked.
  expect([parse(undefined), parse('五一班加分')]).toMatchObject([
    { reason: 'empty' },
    { reason: 'no_student' },
  ])
})

// Points for a class need one class id and an id for each member. A second id under the same class
// name is ambiguous until `activeClassId` chooses it, and then only the pupils of that id are
// members.
test.each<[string, object, string, object]>([
  ['a namesake class', { classId: 'other' }, '', { reason: 'ambiguous_class' }],
  ['a namesake class that is chosen', { classId: 'other' }, 'other', { cmd: { memberUids: ['new'] } }],
  ['a student without class id', { classId: '' }, '', { reason: 'class_identity' }],
  ['a student without id', { student_uid: '' }, '', { reason: 'class_identity' }],
])('points for a whole class with %s', (_, change, activeClassId, result) => {
  // `change` is spread last so that it overrides the valid defaults.
  const added = { student_uid: 'new', name: '沈嘉禾', className: '五年级1班', classId: 'c51', ...change }
  expect(parse('五1班加2分', { ...context, students: [...students, added], activeClassId })).toMatchObject(
    result,
  )
})

test('a parked command survives its storage and gets the card of the student picked', () => {
  const result = parse('张三丰请假两天', context)
  if (!('pending' in result)) throw new Error('not parked')
  expect(result.pending.cmd.confirm.lines[0]).toBe('学生：（待指定学生）')
  // The round trip through JSON leaves plain data only, so whatever `attachStudent` needs must
  // survive as such.
  const stored = JSON.parse(JSON.stringify(tagScoped([result.pending], 'a')))
  // An empty scope falls back to `local`, and entries tagged for a do not show for b.
  expect([scopedKey('box', ''), filterScoped(stored, 'b')]).toEqual(['box@local', []])
  const lines = [
    '学生：张三丰（五年级1班）',
    '动作：请假 2 天（2026-09-30 ~ 2026-10-01）',
    '提交：只登记该学生请假，其他学生不变；返校日期 2026-10-01',
  ]
  // `students[3]` is the second 张三丰. The card is written anew with the name and class in place of
  // the placeholder, and two days from 30 September end on 1 October.
  expect(attachStudent(stored[0].cmd, students[3])).toMatchObject({ cmd: { confirm: { lines } } })
  expect(attachStudent(stored[0].cmd, undefined)).toEqual({ ok: false, error: '缺少学生' })
})

test.each([
  ['张三丰帮助同学加2分', '动作：+2 分（帮助同学）'],
  ['张三丰加2分', '动作：+2 分（课堂表现）'],
  ['张三丰的跳远进步了', '动作：进步 · 跳远（不加减分）'],
  ['张三丰有进步', '动作：进步 · 综合表现（不加减分）'],
  ['张三丰病假', '动作：今天「请假」（病假）'],
])('%s keeps what it was for when one of two namesakes is picked', (sentence, line) => {
  const result = parse(sentence, context)
  if (!('pending' in result)) throw new Error('not parked')
  // Index 1 is the action line of the card. While parked, the points and growth commands hold an
  // empty reason or project, so these words must be worked out from the raw text once the name is
  // known.
  expect(attachStudent(result.pending.cmd, students[3])).toMatchObject({
    cmd: { confirm: { lines: { 1: line } } },
  })
})

test('numerals and class names', () => {
  const numbers = ['十', '十二', '二十三', '两', '007', '一二', '一百', '1000']
  // 一二 is a row of digits and not a number, and 一百 and 1000 are out of reach, so all three give
  // null.
  expect(numbers.map(cnNumber)).toEqual([10, 12, 23, 2, 7, null, null, null])
  const classes = ['五一班', '5年级1班', '三年级（2）班', '初一(3)班', '十二班', '五年级十一班', '五(十)班']
  // Different spellings of one class must give the same key, as 五一班 and 5年级1班 both give 51. 初一
  // counts as grade 7, hence 73.
  expect(classes.map(normClass)).toEqual(['51', '51', '32', '73', '12', '511', '510'])
})
