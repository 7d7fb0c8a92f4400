import { type ReadonlySignal, signal } from '@preact/signals'
import { clamp } from '../../../../../kit/numbers.ts'
import type { MakePhoto, PhotoRecipe } from '../../../../../kit/photo/jpeg.ts'
import { errorText } from '../../../../../kit/text/error-text.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { SubmitResult } from '../../../hub/records.ts'
import { UNREADABLE_PHOTO } from '../../../recording/class/student-photo.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import type { LineUpClass, Pupil } from '../line-up-class.ts'
import type { FoundView, LineUpPoint } from '../view.ts'
import type { ViewVersion } from '../view-id.ts'
import type { Work } from '../work.ts'
import { objectionTo, viewPayload } from './message.ts'

interface Place {
  x: number
  y: number
}

/** From the photo of the line-up to its saved view. */
export interface Labelling {
  /** A chosen photo is being made small. */
  readonly processing: ReadonlySignal<boolean>
  /** The head whose name is being asked for. */
  readonly asking: ReadonlySignal<Place | undefined>
  /** The computer has a newer view than this visit knows of: no further edit until the page is opened again. */
  readonly awaiting: ReadonlySignal<boolean>
  /** Opens the computer's view, if there is one, as the version that an edit begins with. */
  show(found: FoundView): void
  take(file: Blob): Promise<void>
  /** A tap on the photo, in parts of its width and height. */
  pointAt(across: number, down: number): void
  /** Labels the head that was tapped; without a student it stays without label. */
  name(pupil?: Pupil): void
  remove(point: LineUpPoint): void
  retake(): void
  edit(): void
  save(): Promise<void>
}

export interface LabellingDeps {
  hub: Pick<MHub, 'localRoster' | 'queuedText'>
  life: Pick<PageLife, 'wait'>
  group: ReadonlySignal<LineUpClass>
  work: Work
  /** The computer's view that the visit began with. */
  base: ViewVersion | undefined
  makePhoto: MakePhoto
  tell(text: string): Promise<void>
}

const RECIPE: PhotoRecipe = { width: 1280, quality: 0.55 }

export function createLabelling(deps: LabellingDeps): Labelling {
  const { hub, life, group, work, makePhoto, tell } = deps
  const { screen } = work
  const processing = signal(false)
  const asking = signal<Place | undefined>(undefined)
  const awaiting = signal(false)
  let { base } = deps

  function changePoints(change: (points: readonly LineUpPoint[]) => LineUpPoint[]): void {
    const now = screen.peek()
    if (now.mode !== 'mark' || !work.free()) return
    screen.value = { mode: 'mark', view: { ...now.view, points: change(now.view.points) } }
  }

  function savedText(reply: SubmitResult): string {
    if (group.peek().local) return `${hub.queuedText('队列照片', reply)}；摆渡后仍需在电脑逐人核对并读回`
    return reply.queued ? hub.queuedText('队列视图', reply) : '电脑端已接收队列视图，待业务入库'
  }

  return {
    processing,
    asking,
    awaiting,
    show(found) {
      if (!found.view) return
      base = found.base
      screen.value = { mode: 'sign', view: found.view }
    },
    async take(file) {
      processing.value = true
      // It fails only when the page has ended, which says so itself.
      const made = await life.wait(makePhoto(file, RECIPE)).catch(() => undefined)
      processing.value = false
      if (made?.fault) await tell(UNREADABLE_PHOTO)
      if (!made?.photo) return
      work.notice.value = undefined
      screen.value = { mode: 'mark', view: { photo: made.photo, points: [] } }
    },
    pointAt(across, down) {
      if (work.free()) asking.value = { x: percent(across), y: percent(down) }
    },
    name(pupil) {
      const place = asking.peek()
      asking.value = undefined
      if (pupil && place)
        changePoints((points) => [...points, { key: pupil.key, name: pupil.name, ...place }])
    },
    remove: (point) => changePoints((points) => points.filter((each) => each !== point)),
    retake() {
      if (work.free()) screen.value = { mode: 'capture' }
    },
    edit() {
      const now = screen.peek()
      if (now.mode !== 'sign' || now.view.direct || awaiting.peek() || !work.free()) return
      screen.value = { mode: 'mark', view: now.view }
    },
    async save() {
      const now = screen.peek()
      if (now.mode !== 'mark' || !work.free()) return
      const { view } = now
      const current = group.peek()
      const objection = objectionTo(view, current, hub.localRoster())
      if (objection) return tell(objection)
      try {
        const meta = { cls: current.className, n: 1, label: '队列照片视图' }
        const reply = await work.send('queueview', viewPayload(view, current, base), meta)
        work.notice.value = { text: savedText(reply) }
        awaiting.value = !current.local
        base = view
        screen.value = { mode: 'sign', view }
      } catch (error) {
        await tell(`保存失败：${errorText(error)}`)
      }
    },
  }
}

const percent = (part: number) => Math.round(clamp(part, 0, 1) * 1000) / 10
