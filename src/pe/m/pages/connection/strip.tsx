import type { Message } from './messages.ts'

/** A line that is read out whenever it changes. */
export const Strip = ({ id, message }: { id?: string; message: Message | undefined }) => (
  <div id={id} class="strip" role="status">
    {message && (
      <p class={message.tone ? `m-strip ${message.tone}` : 'm-strip'}>
        <span>{message.text}</span>
      </p>
    )}
  </div>
)
