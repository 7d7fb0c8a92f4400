/*
 * Lets the teacher pick one of the approved computers, type its address and start a read from it.
 * The list comes from computer.devices, while both reads go through sources, so the panel itself
 * holds just the list, the pick and the typed address. A snapshot needs the picked request id and
 * the address; the task registrations need the id alone.
 */
import { useEffect, useState } from 'preact/hooks'
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { Chip, ChipRail } from '../../../../../kit/ui/controls/chip.tsx'
import { Notice, Wait } from '../../../../../kit/ui/status/notice.tsx'
import type { ApprovedComputer } from '../computer/replies.ts'
import { failureText } from '../failure-text.ts'
import type { Session } from '../session.ts'

export function ComputerPanel({ session: { computer, sources, computerAddress } }: { session: Session }) {
  /** The approved computers, or why there is no list. */
  const [listed, setListed] = useState<ApprovedComputer[] | string>()
  // A requestId, or '' until a chip is tapped. A new search leaves it as it is, so it may name a
  // computer that is no longer listed.
  const [picked, setPicked] = useState('')
  const [address, setAddress] = useState(computerAddress)
  // Clearing the list first brings the wait text back. A rejected search is stored as its failure
  // text, so a string in this state means failure and an array, even an empty one, means success.
  const list = () => {
    setListed(undefined)
    computer.devices().then(setListed, (failure) => setListed(failureText(failure)))
  }
  useEffect(list, [])

  if (listed === undefined) return <Wait>正在查找已批准的电脑…</Wait>
  const again = <TextButton onPress={list}>重新查找</TextButton>
  if (typeof listed === 'string') {
    return (
      <Notice tone="warn" action={again}>
        {listed}
      </Notice>
    )
  }
  // With no pick, or a pick that has gone from the list, the first computer stands in; chosen is
  // undefined only for an empty list.
  const chosen = listed.find(({ requestId }) => requestId === picked) ?? listed[0]
  if (!chosen) return <Notice action={again}>还没有已批准的电脑。请先在账号页批准你的电脑。</Notice>
  return (
    <>
      <ChipRail label="已批准的电脑">
        {listed.map(({ requestId, displayId }) => (
          <Chip key={requestId} chosen={requestId === chosen.requestId} onPress={() => setPicked(requestId)}>
            {displayId}
          </Chip>
        ))}
      </ChipRail>
      <label class="m-block">
        <span class="m-muted">电脑地址（电脑屏幕上显示的那一个）</span>
        <input
          class="m-input"
          inputMode="url"
          autocapitalize="off"
          autocomplete="off"
          placeholder="http://192.168.1.50:8765"
          value={address}
          onInput={(event) => setAddress(event.currentTarget.value)}
        />
      </label>
      <Button onPress={() => sources.readComputer(chosen.requestId, address)}>读取电脑快照</Button>
      <Button
        look="ghost"
        hint="在 APP 里按任务登记的体测"
        onPress={() => sources.readRegistrations(chosen.requestId)}
      >
        读取任务登记
      </Button>
    </>
  )
}
