/*
 * Holds normClass to a table in which every spelling in a row must give that row's key, odd
 * outcomes included.
 */
import { expect, test } from 'vitest'
import { normClass } from './class-key.ts'

// In 五年级十二班, dropping 年级 leaves 五十二, hence "52". The full-width ２ is no accepted character, hence
// the empty key.
test.each([
  ['91', ['初三(1)班', ' 初三（1）班', '九年级　1班', '9年级01班', 901]],
  ['103', ['高一(3)班']],
  ['1003', ['高一03班']],
  ['720', ['七年级二十班']],
  ['52', ['五年级十二班']],
  ['11', ['一年级一班', '十一班']],
  ['实验1', ['实验01班']],
  ['7a', ['初一-A班']],
  ['', ['２班', null]],
])('%j is the key of %j', (key, names) => {
  expect(names.map(normClass)).toEqual(names.map(() => key))
})
