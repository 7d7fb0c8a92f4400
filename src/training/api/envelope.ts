/** The body of every reply of the cloud. A 2xx reply may say `success: false`: every caller looks. */
export interface ApiEnvelope<Data = unknown> {
  success: boolean
  data?: Data
  /** Why it failed, in words for the teacher; on some successes a note. */
  message?: string
  code?: string
}
