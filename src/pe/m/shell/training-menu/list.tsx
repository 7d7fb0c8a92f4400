import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../kit/ui/icon.tsx'
import { Card } from '../../../../kit/ui/layout/card.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { type TrainingGroup, type TrainingItem, trainingGroups } from './groups.ts'
import './training-menu.css'

export interface TrainingMenuOptions {
  /** The page comes from the app's own files: the training application is at hand. */
  inApp: boolean
  /** The role that the phone was last used in. */
  role?: string | null | undefined
  /** False leaves out what goes to the paired computer instead of the cloud. */
  local?: boolean | undefined
}

/** The way into the training application, or what to do where there is none. */
export function TrainingMenu({ inApp, role, local }: TrainingMenuOptions) {
  if (isClosedTo(role)) return <SwitchAccount />
  return (
    <>
      {!inApp && local !== false && <LocalTraining />}
      {inApp ? <TrainingGroups groups={trainingGroups} linked /> : <CloudTraining groups={trainingGroups} />}
      {inApp && local !== false && <LocalTraining />}
    </>
  )
}

/** Parents, and whoever finds the phone locked, have no business with athletes' records. */
export const isClosedTo = (role: string | null | undefined) => role === 'parent' || role === 'locked'

export const SwitchAccount = () => (
  <Card title="请切换到教师账号">
    <p>训练登记与运动员资料仅向教师开放。</p>
    <Button href="account.html">切换账号</Button>
  </Card>
)

export const localTraining = {
  title: '电脑本地训练登记',
  text: '考勤、计时和成绩先存手机草稿，提交到配对电脑。云端队伍单独保存。',
}

export const LocalTraining = () => (
  <Card title={localTraining.title}>
    <p>{localTraining.text}</p>
    <Button href="team.html?mode=local">打开本地训练登记</Button>
  </Card>
)

export interface CloudTrainingProps {
  groups: readonly TrainingGroup[]
  open?: boolean | undefined
  onToggle?: ((open: boolean) => void) | undefined
}

/** What the app would offer, for a plain browser: folded away, and nothing to press. */
export const CloudTraining = ({ groups, open, onToggle }: CloudTrainingProps) => (
  <details
    class="m-fold training-fold"
    open={open}
    onToggle={onToggle && (({ currentTarget }) => onToggle(currentTarget.open))}
  >
    <summary>
      云端训练功能请在澜跃 APP 中打开
      <Icon name="expand_more" />
    </summary>
    <TrainingGroups groups={groups} />
  </details>
)

export const TrainingGroups = ({
  groups,
  linked = false,
}: {
  groups: readonly TrainingGroup[]
  linked?: boolean
}) =>
  groups.map(({ title, note, primary, anchor, items }) => (
    <section key={title} class="m-block" id={anchor} data-training-group={primary ? 'primary' : ''}>
      <SectionHead title={title} />
      <p class="m-muted">{note}</p>
      <div class="m-lanes">
        {items.map((item) =>
          linked ? (
            <a key={item.label} href={item.address}>
              <Inside {...item} />
              <span aria-hidden="true">›</span>
            </a>
          ) : (
            <div key={item.label}>
              <Inside {...item} />
            </div>
          ),
        )}
      </div>
    </section>
  ))

const Inside = ({ label, note, icon }: TrainingItem) => (
  <>
    <Icon name={icon} />
    <span class="m-grow">
      <b>{label}</b>
      <small>{note}</small>
    </span>
  </>
)
