/** Runs one pass at a time. A call during a pass has another one follow: the running one may have looked too early. */
export function inPasses(pass: () => Promise<void>): () => void {
  let running = false
  let wanted = false
  const run = async () => {
    running = true
    try {
      while (wanted) {
        wanted = false
        await pass()
      }
    } finally {
      running = false
    }
  }
  return () => {
    wanted = true
    if (!running) void run()
  }
}
