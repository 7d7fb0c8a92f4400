/*
 * Holds the table of movement tasks and draws from it without repeats inside a round. taskPool
 * narrows the table to a category, and `task` removes what the round has used before oneOf picks
 * from the rest. The round belongs to the caller: it comes in as a list of ids, is not changed
 * here, and `recycled` tells when to start a new one.
 */
import { listOf, textOf } from '../../kit/plain-data.ts'
import { type Chance, oneOf } from './draws.ts'

/**
 * `as const` keeps the keys as literal types, from which `cat` in MovementTask takes its allowed
 * values. A new category has to be added here before a task can use it.
 */
export const TASK_CATEGORIES = [
  { key: 'warmup', name: '热身' },
  { key: 'fitness', name: '体能' },
  { key: 'team', name: '协作' },
  { key: 'cooldown', name: '放松' },
] as const

export interface MovementTask {
  /**
   * What a round remembers. It must be unique across the table, since using one task would
   * otherwise block its namesake.
   */
  id: string
  cat: (typeof TASK_CATEGORIES)[number]['key']
  text: string
  /** A suggestion: the teacher adapts count and time on the field. */
  seconds: number
}

/**
 * The type demands at least one task, which lets `task` fall back on TASKS[0] without a check for
 * undefined. The order matters where a chance is fixed, as in the tests.
 */
export const TASKS: readonly [MovementTask, ...MovementTask[]] = [
  { id: 'w01', cat: 'warmup', text: '全体原地高抬腿 20 秒', seconds: 20 },
  { id: 'w02', cat: 'warmup', text: '全体开合跳 20 次', seconds: 20 },
  { id: 'w03', cat: 'warmup', text: '原地慢跑并甩臂 30 秒', seconds: 30 },
  { id: 'w04', cat: 'warmup', text: '侧向滑步，到场边再折返', seconds: 30 },
  { id: 'w05', cat: 'warmup', text: '原地小步跑，听哨声变快变慢 30 秒', seconds: 30 },
  { id: 'w06', cat: 'warmup', text: '肩部绕环，前后各 10 次', seconds: 20 },
  { id: 'w07', cat: 'warmup', text: '髋部绕环，左右各 10 次', seconds: 20 },
  { id: 'w08', cat: 'warmup', text: '踝关节转动，左右脚各 10 圈', seconds: 20 },
  { id: 'w09', cat: 'warmup', text: '弓步走，向前 10 步', seconds: 30 },
  { id: 'w10', cat: 'warmup', text: '后踢腿跑 15 米', seconds: 20 },
  { id: 'f01', cat: 'fitness', text: '原地深蹲 10 个', seconds: 30 },
  { id: 'f02', cat: 'fitness', text: '平板支撑 20 秒', seconds: 20 },
  { id: 'f03', cat: 'fitness', text: '跪姿俯卧撑 8 个', seconds: 30 },
  { id: 'f04', cat: 'fitness', text: '原地纵跳 10 次，落地要轻', seconds: 30 },
  { id: 'f05', cat: 'fitness', text: '仰卧举腿 10 次', seconds: 30 },
  { id: 'f06', cat: 'fitness', text: '登山者 20 秒', seconds: 20 },
  { id: 'f07', cat: 'fitness', text: '蛙跳 5 次', seconds: 20 },
  { id: 'f08', cat: 'fitness', text: '单脚站立平衡，左右各 15 秒', seconds: 30 },
  { id: 'f09', cat: 'fitness', text: '30 秒快速踏步摆臂', seconds: 30 },
  { id: 'f10', cat: 'fitness', text: '往返跑 2 趟（10 米折返）', seconds: 40 },
  { id: 't01', cat: 'team', text: '两人一组，击掌后互换位置做 10 次开合跳', seconds: 30 },
  { id: 't02', cat: 'team', text: '小组围成圈，一起原地踏步 20 秒，步调一致', seconds: 20 },
  { id: 't03', cat: 'team', text: '全组排成一列，依次从队尾慢跑到队首', seconds: 60 },
  { id: 't04', cat: 'team', text: '两人背靠背坐下再站起，做 5 次', seconds: 30 },
  { id: 't05', cat: 'team', text: '小组接力传球 20 次，球不落地', seconds: 60 },
  { id: 't06', cat: 'team', text: '两人一组抛接球 10 次，每次后退一步', seconds: 40 },
  { id: 't07', cat: 'team', text: '全组一起数数做 10 个深蹲，声音要整齐', seconds: 30 },
  { id: 't08', cat: 'team', text: '“镜子”游戏：一人做动作，同伴模仿，30 秒后交换', seconds: 60 },
  { id: 'c01', cat: 'cooldown', text: '深呼吸 5 次：鼻吸、口呼', seconds: 30 },
  { id: 'c02', cat: 'cooldown', text: '原地慢走 30 秒，把心率降下来', seconds: 30 },
  { id: 'c03', cat: 'cooldown', text: '大腿前侧拉伸，左右腿各 15 秒', seconds: 30 },
  { id: 'c04', cat: 'cooldown', text: '大腿后侧拉伸（坐姿体前屈），保持 20 秒', seconds: 20 },
  { id: 'c05', cat: 'cooldown', text: '小腿拉伸，左右腿各 15 秒', seconds: 30 },
  { id: 'c06', cat: 'cooldown', text: '双臂上举伸展，左右侧屈各 10 秒', seconds: 20 },
  { id: 'c07', cat: 'cooldown', text: '肩部拉伸，左右臂各 15 秒', seconds: 30 },
  { id: 'c08', cat: 'cooldown', text: '原地放松抖动手臂和双腿 20 秒', seconds: 20 },
]

/**
 * The word `all` is not among these keys, although taskPool accepts it.
 */
export const taskCategoryKeys = (): string[] => TASK_CATEGORIES.map(({ key }) => key)

/** The tasks of a category; all of them for `all`, or for no category. */
export function taskPool(category?: string): MovementTask[] {
  const key = textOf(category).trim()
  // An unknown key matches nothing and gives an empty list; it is `task` that then widens the
  // choice.
  return TASKS.filter(({ cat }) => !key || key === 'all' || cat === key)
}

/** A task that is not in the round yet. `recycled`: all were, and a new round begins with another than the last. */
export function task(
  category?: string,
  used?: readonly string[],
  chance: Chance = Math.random,
): { task: MovementTask; recycled: boolean } {
  const round = listOf(used)
  const own = taskPool(category)
  // A category without tasks, such as a mistyped one, draws from the whole table.
  const pool = own.length > 0 ? own : TASKS
  // Ids of other categories in the round do no harm, as the pool alone decides when the round is
  // over.
  const fresh = pool.filter(({ id }) => !round.includes(id))
  const recycled = fresh.length === 0
  // When all ten warm-ups are used and w01 came last, the other nine are candidates. If the caller
  // goes on adding to the old list, every later draw of that category is recycled too, and just
  // the latest task is barred.
  const candidates = recycled ? pool.filter(({ id }) => id !== round.at(-1)) : fresh
  // oneOf gives undefined for an empty list. That would take a category with a single task that
  // was also the last one drawn; the present ones have eight or more.
  return { task: oneOf(candidates, chance) ?? TASKS[0], recycled }
}
