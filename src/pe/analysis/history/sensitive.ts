/**
 * Walks through nested arrays and objects and throws at the first property name that is on a fixed
 * list or contains a sensitive word. Only names decide: the values are searched for further names
 * but not judged, and nothing is changed.
 */
export const FORBIDDEN_KEYS: readonly string[] = Object.freeze([
  'id_number',
  'idcard',
  'id_card',
  'student_number',
  'studentId',
  'sid',
  'guardian_name',
  'guardian_phone',
  'guardian',
  'phone',
  'mobile',
  'tel',
  'address',
  'home_address',
  'birth',
  'birthday',
  'birth_serial',
  'birth_date',
  'photo',
  'avatar',
  'aiText',
  'note',
  'reason',
  'remark',
  'diagnosis',
  'special',
  'exempt',
  '_scoreMeta',
  '_row',
  '_gradeSource',
])

/**
 * The word must stand between underscores or at an end of the name: `home_phone_2` matches,
 * `microphone` does not.
 */
const SENSITIVE_WORD = /(^|_)(guardian|phone|mobile|address|birth|idcard|photo|avatar)(_|$)/i

/** The last gate before a feed leaves: throws at the first sensitive name, however deep. */
export function assertNoSensitive(value: unknown, path = '$'): true {
  if (Array.isArray(value)) {
    for (const [index, element] of value.entries()) assertNoSensitive(element, `${path}[${index}]`)
  } else if (typeof value === 'object' && value !== null) {
    for (const [name, member] of Object.entries(value)) {
      if (FORBIDDEN_KEYS.includes(name) || SENSITIVE_WORD.test(name)) {
        throw new Error(`白名单泄漏：${path}.${name}（敏感键不得出现在下发 feed）`)
      }
      assertNoSensitive(member, `${path}.${name}`)
    }
  }
  return true
}
