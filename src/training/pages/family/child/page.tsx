/*
 * The page with one child's growth report, opened with the child's id in the route query.
 * ChildDetail gets the parent's scope, loads the report through readReport and chooses between
 * waiting, failure, no data and the report itself. Report then hands the one loaded object to the
 * sections, which do no loading of their own.
 */
import { failureText } from '../../../../kit/text/failure-text.ts'
import { Avatar } from '../../../../kit/ui/avatar.tsx'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Badge } from '../../../../kit/ui/status/badge.tsx'
import { Notice, Wait } from '../../../../kit/ui/status/notice.tsx'
import type { ChildGrowthReport } from '../../../api/endpoints/child-report.ts'
import { useLoadOnce } from '../../../page-kit/use/load.ts'
import { PARENT_HOME } from '../../../routes/route-classes.ts'
import { usePageShare, useRouteQuery } from '../../../runtime/page/life.ts'
import { useTraining } from '../../../use-training.ts'
import { useParentPage } from '../parent-scope.ts'
import { Unreached } from '../unreached.tsx'
import { MonthMarks, MonthRing } from './attendance.tsx'
import badgePicture from './badge.svg?url'
import { BallFigures } from './ball-figures.tsx'
import { RecentTests, Trend } from './scores.tsx'
import { readReport } from './session.ts'
import '../../../../kit/ui/controls/chip.css'
import '../family.css'

/**
 * Fixed text: the button copies directions for seeing a report, with nothing from the report
 * itself.
 */
const HOW_TO_SEE =
  '请打开「澜跃体育」APP，以家长身份使用本人手机号密码登录，查看已绑定孩子的成长报告。未绑定账号需先联系教练完成绑定。'

export function ChildDetail() {
  const services = useTraining()
  // A missing id becomes an empty string, which readReport refuses with its own message, so the
  // page shows that as a failure.
  const id = useRouteQuery().get('id') ?? ''
  const { scope, unreached } = useParentPage(() => services.router.replace(PARENT_HOME))
  const {
    value: report,
    error,
    loading,
  } = useLoadOnce(scope, [id], () => readReport(services, scope.token, id))
  // Until the report is there, or when the name is empty, the title falls back to a general word.
  // The shared route is the parent's home, so it carries no child's id.
  usePageShare(() => ({
    title: `${report?.athlete.name || '孩子'}的成长报告 · 青禾练伴`,
    route: PARENT_HOME,
  }))

  // Unreached takes the place of the waiting text, so the two are not shown together. Once loading
  // ends without an error, a missing report means that readReport found a main part lacking, and
  // the page says there is no data.
  return (
    <div class="m-main">
      {unreached ? <Unreached /> : loading && <Wait>加载中…</Wait>}
      {error && <Notice tone="bad">{failureText(error, '加载失败')}</Notice>}
      {!loading && !error && (report ? <Report report={report} /> : <Notice>暂无数据</Notice>)}
    </div>
  )
}

/**
 * The monthly and score sections are always drawn and word their own empty states. Ball figures
 * and badges are optional in the report, so they are checked here and leave no heading behind when
 * absent.
 */
function Report({ report }: { report: ChildGrowthReport }) {
  const { copyShareText, overlays } = useTraining()
  const { athlete, ballStats, badges = [] } = report
  // A failed copy is caught here and told in a toast; otherwise the rejected promise would go
  // unhandled.
  const copy = () => copyShareText(HOW_TO_SEE).catch(() => overlays.toast('复制未完成，请重试'))
  return (
    <>
      <div class="m-card">
        <div class="m-row">
          <Avatar name={athlete.name} />
          <div class="m-grow">
            <h2>{`${athlete.name}的成长报告`}</h2>
            <small>本月成长</small>
          </div>
          <Badge>{`等级 ${athlete.petLevel}`}</Badge>
        </div>
      </div>
      <MonthRing report={report} />
      <Trend report={report} />
      <RecentTests report={report} />
      {ballStats && <BallFigures stats={ballStats} />}
      {badges.length > 0 && (
        <section class="m-block">
          <SectionHead title="已获徽章" />
          <ul class="m-rail child-badges">
            {badges.map(({ key, name, cn }) => (
              <li key={key}>
                <img src={badgePicture} alt="" width={56} height={56} />
                <b>{cn || name}</b>
                <small class="m-muted">{name}</small>
              </li>
            ))}
          </ul>
        </section>
      )}
      <MonthMarks report={report} />
      <Button icon="share" onPress={copy}>
        复制报告查看说明
      </Button>
    </>
  )
}
