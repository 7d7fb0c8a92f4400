/*
 * Lets a visitor without a parent token check an invite code and see which school it belongs to.
 * The page has two states, told apart by `school`: the code card while it is undefined, and the
 * school card once `doResolve` has given a value. The same call also stores the school, so a
 * successful check has an effect beyond this view.
 */
import { useState } from 'preact/hooks'
import { failureText } from '../../../../kit/text/failure-text.ts'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Card } from '../../../../kit/ui/layout/card.tsx'
import { usePageScope } from '../../../page-kit/scope.ts'
import { useWrite } from '../../../page-kit/use/write.ts'
import { useTraining } from '../../../use-training.ts'
import { CodeField } from './code-field.tsx'
import { doResolve, type ResolvedSchool } from './session.ts'

/** For a visitor who is not known as a parent: a code can be checked, and nothing else is shown. */
export function TokenlessView() {
  const services = useTraining()
  const { navigation, overlays } = services
  const write = useWrite(usePageScope())
  const [code, setCode] = useState('')
  const [school, setSchool] = useState<ResolvedSchool>()

  // `current` comes from the writer and lets `doResolve` drop a late answer before it stores
  // anything. Such an answer is undefined, which leaves the code card standing. Without an outcome
  // nothing changes and no toast appears.
  async function check(): Promise<void> {
    const outcome = await write.run((current) => doResolve(services, code, current))
    if (outcome?.ok) setSchool(outcome.value)
    else if (outcome) overlays.toast(failureText(outcome.error, '校验失败'))
  }

  // Clears this view's state so that the code card returns with an empty field. The school that
  // `doResolve` stored stays where it is.
  function startOver(): void {
    setSchool(undefined)
    setCode('')
  }

  return (
    <>
      <h2 class="m-bigtitle">
        家长端
        <small>查看孩子的训练数据</small>
      </h2>
      <button
        type="button"
        class="parent-words"
        onClick={() => navigation.navigateTraining('/packages/appLink/index?role=parent')}
      >
        已在澜跃 APP 获取关联码？去确认关联
      </button>
      {school ? (
        <Card key="school" title={`来自 ${school.schoolName}`} note="微信登录后即可查看孩子数据">
          <input class="m-input" aria-label="称呼" placeholder="称呼（选填）" />
          <Button onPress={() => overlays.toast('请在微信小程序中打开家长端')}>微信一键登录并查看孩子</Button>
          <Button look="ghost" onPress={startOver}>
            换一枚邀请码
          </Button>
        </Card>
      ) : (
        <Card key="code" title="输入邀请码" note="向教练索取 6 位邀请码，一码对应一个孩子">
          <CodeField code={code} onType={setCode} />
          <Button busy={write.busy} onPress={check}>
            校验邀请码
          </Button>
          <p class="m-muted">没有邀请码？请向教练索取</p>
        </Card>
      )}
    </>
  )
}
