import { fnv1a } from '../../../kit/bytes/fnv1a.ts'
import { seededRandom } from '../../../kit/seeded-random.ts'

/** The next number from 0 up to 1. The order in which they are taken is what makes a demo repeatable. */
export type Draw = () => number

const SURNAMES = [
  ...'王李张刘陈杨赵黄周吴徐孙马朱胡郭何高林罗郑梁谢宋唐许韩冯邓曹彭曾萧田董袁潘于蒋蔡余杜叶程苏魏吕丁任沈',
  ...'姚卢姜崔钟谭陆汪范金石廖贾夏韦付方白邹孟熊秦邱江尹薛闫段雷侯龙史陶黎贺顾毛郝龚邵万钱严覃武戴莫孔向汤',
]

const GIVEN = [...'明华强军平志刚建龙世永晨浩子轩宇泽瑞嘉俊佳欣怡悦彤雨梓涵诗琪思远航博文昊天乐正谦益诚']

export function drawsOf(stream: string): Draw {
  return seededRandom(fnv1a(stream))
}

/** The part of an id that stands for a text. */
export function tagOf(text: string): string {
  return fnv1a(text).toString(36)
}

/** Takes its draw also from an empty list. */
export function pick<T>(draw: Draw, list: readonly T[]): T | undefined {
  return list[Math.floor(draw() * list.length)]
}

export function drawName(draw: Draw): string {
  return `${pick(draw, SURNAMES)}${pick(draw, GIVEN)}`
}

export function demoId(prefix: string, number: number): string {
  return `${prefix}-syn-${String(number).padStart(5, '0')}`
}

/** Makes one thing for each position from 0, in order. */
export function times<T>(count: number, make: (position: number) => T): T[] {
  return Array.from({ length: count }, (_, position) => make(position))
}
