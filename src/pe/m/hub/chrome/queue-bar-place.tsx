/** The place for the queue bar: once in a page, at the top of its content. */
export const QueueBarPlace = () => (
  <div class="m-queuebar" id="m-queuebar" role="status" aria-live="polite" hidden />
)
