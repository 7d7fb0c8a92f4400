/*
 * Keeps the place in a registration round without storing a position. A run remembers the total at
 * its start and the skipped ids; who is next and how many are done follow from the athletes in the
 * store that still lack a photo.
 */
import { computed, signal } from '@preact/signals'
import type { PageServices } from '../../../../page-kit/services.ts'
import type { Sitting } from '../sitting.ts'
import { askConsent } from './faces.ts'

/** Leads through all athletes without a face photo, under one consent. */
export function createWizard(
  { store, overlays }: Pick<PageServices, 'store' | 'overlays'>,
  sitting: Sitting,
) {
  const run = signal({ total: 0, skipped: [] as readonly string[] })
  const faceless = computed(() => store.athletes.value.filter(({ facePhotoUrl }) => !facePhotoUrl))

  async function start(): Promise<void> {
    const { current } = sitting.view.peek()
    const total = faceless.peek().length
    // Asked first, because an empty roster also has a total of 0 and would be told that everyone
    // is registered.
    if (store.athletes.peek().length === 0) return overlays.toast('还没有学生，先添加一个吧')
    if (total === 0) return overlays.toast('所有学生都已注册人脸')
    const consent = `即将为 ${total} 名学生采集人脸照片，仅用于训练签到识别。请确认已取得各学生监护人的同意。`
    if (!(await askConsent(overlays, consent)) || !current()) return
    run.value = { total, skipped: [] }
    sitting.show('faceWizard')
  }

  return {
    start,
    skip(id: string) {
      run.value = { ...run.peek(), skipped: [...run.peek().skipped, id] }
    },
    progress: computed(() => {
      const { total, skipped } = run.value
      const waiting = faceless.value.filter(({ id }) => !skipped.includes(id))
      // With 10 at the start, 6 waiting and 1 skipped, 3 are done. Athletes without a photo who
      // join during the round could push the result below 0, hence the lower bound.
      const done = Math.max(0, total - waiting.length - skipped.length)
      return { inTurn: waiting[0], done, total, skipped: skipped.length }
    }),
  }
}
