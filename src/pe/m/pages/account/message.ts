/** What came of a step; without a tone it is still under way. */
export interface Message {
  tone?: 'ok' | 'bad'
  text: string
}

export const ok = (text: string): Message => ({ tone: 'ok', text })

export const bad = (text: string): Message => ({ tone: 'bad', text })
