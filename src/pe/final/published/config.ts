import { publish } from '../../../kit/publish.ts'
import { bindingScope } from '../set-up/binding-scope.ts'
import { confirmed } from '../set-up/confirmation.ts'
import { eligible } from '../set-up/eligibility.ts'
import { makePayload } from '../set-up/request.ts'

/** The rules by which a phone asks the computer for a new term-end exam. Nothing here sends or stores. */
export const PE_M_FINAL_CONFIG = publish('PE_M_FINAL_CONFIG', {
  bindingScope,
  eligible,
  makePayload,
  confirmed,
})
