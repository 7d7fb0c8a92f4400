import { publish } from '../../kit/publish.ts'
import { unresolvedOf, validate } from './total/rule-check.ts'
import { calculate } from './total/rule-total.ts'

/** Checks and applies the formal-total rules of an imported standard. It never evaluates a formula. */
export const PE_ENTRANCE_RULE = publish('PE_ENTRANCE_RULE', { validate, calculate, unresolvedOf })
