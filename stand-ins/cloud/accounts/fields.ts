import * as v from 'valibot'

/** Who names none is a teacher. */
export const role = v.optional(v.picklist(['teacher', 'parent']), 'teacher')

export const phone = v.pipe(v.string(), v.regex(/^1[3-9]\d{9}$/))

export const newPassword = v.pipe(v.string(), v.minLength(10), v.maxBytes(128))
