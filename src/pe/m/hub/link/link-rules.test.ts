/*
 * Pins down three rules of the link code by example: which pasted addresses are accepted, in what
 * order a moved computer is looked for, and which signature bytes are read. The expectations are
 * exact, so a change to the order of candidates or to the wording of an error shows up here.
 */
import { expect, test } from 'vitest'
import { discoveryCandidates } from './discovery/candidates.ts'
import { parseComputerAddress } from './pair-address.ts'
import { readDerSignature } from './proof/device-proofs.ts'

const TOKEN = '0123456789abcdefABCDEF0123456789'

// The second column is either the expected origin or a piece of the error message. Default ports
// vanish from an origin, so :443 under https and :80 under http are missing there.
test.each([
  [`http://192.168.1.20:8765/any/path?x=1&t=${TOKEN}#there`, 'http://192.168.1.20:8765'],
  [` https://172.31.255.255:443/?t=${TOKEN} `, 'https://172.31.255.255'],
  [`http://teacher-mac.local:80/m/?t=${TOKEN}`, 'http://teacher-mac.local'],
  [`http://172.15.0.1/?t=${TOKEN}`, '局域网地址'],
  [`http://172.32.0.1/?t=${TOKEN}`, '局域网地址'],
  [`http://my_mac.local/?t=${TOKEN}`, '局域网地址'],
  [`http://example.com/?t=${TOKEN}`, '局域网地址'],
  [`http://me@192.168.1.20/?t=${TOKEN}`, '局域网地址'],
  [`ftp://192.168.1.20/?t=${TOKEN}`, '局域网地址'],
  [`http://192.168.1.20/?t=${TOKEN.slice(1)}`, '缺少有效配对码'],
  [`http://192.168.1.20/?t=${TOKEN.replace('0', 'g')}`, '缺少有效配对码'],
  ['192.168.1.20', '完整连接地址'],
])('%s', (text, expected) => {
  const read = () => parseComputerAddress(text)
  if (expected.startsWith('http')) expect(read()).toEqual({ origin: expected, token: TOKEN })
  else expect(read).toThrow(expected)
})

test('a moved computer is sought near the phone first, then near its old place', () => {
  const hosts = (saved: string, own: string[]) =>
    discoveryCandidates(saved, own).map((origin) => new URL(origin).hostname)
  const near = hosts('http://192.168.1.50:8765', ['192.168.1.23'])
  expect(near.slice(0, 2)).toEqual(['192.168.1.1', '192.168.1.2'])
  expect(near.filter((host) => ['192.168.1.23', '192.168.1.50'].includes(host))).toEqual([])
  // Hosts 1 to 254 without .23 and .50 make 252 entries, indexes 0 to 251, so index 252 is the
  // first one beyond that network.
  expect(near[252]).toBe('172.20.10.1')
  const alone = hosts('http://10.0.0.7:8765', [])
  expect(alone.slice(0, 4)).toEqual(['10.0.0.6', '10.0.0.8', '10.0.0.5', '10.0.0.9'])
  expect(
    hosts('http://mac.local', ['10.1.0.2', '10.2.0.2', '10.3.0.2', '10.4.0.2', '10.5.0.2']),
  ).not.toContain('10.5.0.1')
  expect(discoveryCandidates('https://10.0.0.7:8443', [])[0]).toBe('https://10.0.0.6:8443')
})

test('signatures count only in their one strict form', () => {
  const integer = (...bytes: number[]) => [0x02, bytes.length, ...bytes]
  const sequence = (...content: number[]) => Uint8Array.from([0x30, content.length, ...content])
  const long = (first: number, second: number) => [first, second, ...Array<number>(31).fill(7)]
  // The 33-byte integer loses its sign byte, so 0x80 lands at index 0; the single byte 5 is padded
  // on the left and lands at 63.
  const raw = readDerSignature(sequence(...integer(...long(0, 0x80)), ...integer(5)))
  expect([raw?.[0], raw?.[31], raw?.[62], raw?.[63]]).toEqual([0x80, 7, 0, 5])
  // In order: a needless leading zero, a negative number, a byte after s, no s at all, and a
  // long-form length.
  const refused = [
    sequence(...integer(...long(0, 0x7f)), ...integer(5)),
    sequence(...integer(0x80), ...integer(5)),
    sequence(...integer(1), ...integer(5), 0),
    sequence(...integer(1)),
    Uint8Array.from([0x30, 0x81, 6, ...integer(1), ...integer(5)]),
  ]
  expect(refused.map(readDerSignature)).toEqual(refused.map(() => undefined))
})
