import type { TrainingApiClient } from '../client.ts'

interface PhoneLinkRequest {
  phone: string
  password: string
  code: string
  challengeId: string
  noticeVersion: number
  preserveRecords: true
}

const LINK_PATH = '/auth/password/training-link'

/** Joins the coach's training account to the platform's account of a phone number. */
export function createPhoneLinkApi(client: TrainingApiClient) {
  return {
    status: () => client.get(LINK_PATH),
    code: (phone: string) => client.post('/auth/password/code', { phone, purpose: 'bind' }),
    bind: (request: PhoneLinkRequest) => client.post(LINK_PATH, request),
  }
}
