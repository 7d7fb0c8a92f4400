import { onlyOne } from '../outbox/record-basis.ts'
import type { KnownClasses, RecordBasis } from '../outbox/services.ts'
import type { NavigationVerdict, RecordContext } from '../records.ts'

/** The pages of these records work with a PE class, which is a choice of the roster class's students. */
const PE_CLASS_TYPES = ['classscore', 'rollcall']

/** Whether the teacher may be led back to the page of a record, and what to look at there or instead. */
export function navigationOf(
  context: RecordContext | null,
  type: string,
  { known }: Pick<RecordBasis, 'known'>,
): NavigationVerdict {
  if (!context || !known?.live || context.sourceOwner !== known.owner) {
    return notReady('请刷新电脑名单后核对原班、批次和项目。')
  }
  if (onlyOne(known.classes, context.classId)?.name !== context.className) {
    return notReady('原班级与当前名单无法唯一核对，请在电脑检查；不自动跳转。')
  }
  if (PE_CLASS_TYPES.includes(type)) {
    if (onlyOne(known.peClasses, context.peClassId)?.classId !== context.classId) {
      return notReady('原体育班与当前名单无法唯一核对，请在电脑检查；不自动跳转。')
    }
  }
  if (type === 'fitness') return fitnessVerdict(context, known)
  const navigationNote =
    type === 'rollcall'
      ? '将回到本班点名，请核对原业务日期。'
      : '将回到本班登记，请核对原批次、日期和项目；此入口不会自动选中原成绩。'
  return { navigationReady: true, batchReady: false, navigationNote }
}

function fitnessVerdict({ batchId }: RecordContext, { fitnessBatches }: KnownClasses): NavigationVerdict {
  const batchReady = onlyOne(fitnessBatches, batchId)?.locked === false
  return {
    navigationReady: true,
    batchReady,
    navigationNote: batchReady
      ? '回本班后请核对原项目；项目不适用时页面可能要求重新选择。'
      : '原批次未能定位或已锁定；回本班后请先核对批次和项目，不会代选原批次。',
  }
}

function notReady(navigationNote: string): NavigationVerdict {
  return { navigationReady: false, batchReady: false, navigationNote }
}
