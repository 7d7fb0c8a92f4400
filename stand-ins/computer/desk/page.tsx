/*
 * Keeps one copy of the computer's whole state and passes it to the parts of the page. It is
 * replaced every second by polling and also by the answer to each press, so no part has to update
 * anything itself.
 */
import { render } from 'preact'
import { useEffect, useState } from 'preact/hooks'
import type { DeskState, Press } from './desk.ts'
import { Assistant, Todos } from './lesson.tsx'
import { Panel } from './panel.tsx'
import { Points } from './points.tsx'
import { Records } from './records.tsx'
import { TeamResults } from './teams.tsx'
import { Transfers } from './transfers.tsx'

function Desk() {
  const [state, setState] = useState<DeskState>()
  const [lost, setLost] = useState(false)
  const [refusal, setRefusal] = useState('')

  // Without a body this is a plain GET for the state; with one it posts a press. Both answers have
  // the same form.
  const ask = async (path: string, body?: object) => {
    try {
      const request = body && {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify(body),
      }
      const reply = await (await fetch(path, request)).json()
      setLost(false)
      // Only a press sets or clears the refusal. Otherwise the next poll would wipe the message
      // within a second.
      if (body) setRefusal(reply.error ?? '')
      if (reply.error) return
      setState(reply)
      // After the computer has moved to another port, the answer still names the new one, and
      // assigning it makes the browser load the page from there.
      if (String(reply.port) !== location.port) location.port = String(reply.port)
    } catch {
      // The last known state stays on the page below the warning, and the next answer that can be
      // read takes the warning away.
      setLost(true)
    }
  }

  useEffect(() => {
    ask('state')
    const timer = setInterval(() => ask('state'), 1000)
    return () => clearInterval(timer)
  }, [])

  const press: Press = (name, ...args) => ask('do', { name, args })

  return (
    <>
      <header>
        <h1>教学电脑</h1>
        <p>这是老师电脑的替身：看手机传来了什么，也可以让电脑出各种状况。</p>
      </header>
      <p class="problem" role="alert">
        {lost ? '连不上电脑：它可能已经关掉，或者换了地址' : refusal}
      </p>
      {state && (
        <div class="columns">
          <main>
            <Records state={state} press={press} />
            <Transfers state={state} press={press} />
            <Assistant state={state} press={press} />
            <Todos state={state} press={press} />
            <TeamResults state={state} />
            <Points state={state} press={press} />
          </main>
          <Panel state={state} press={press} />
        </div>
      )}
    </>
  )
}

render(<Desk />, document.body)
