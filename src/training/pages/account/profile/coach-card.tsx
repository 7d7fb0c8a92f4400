/*
 * Draws the coach's card: picture, name, role, level and energy. It keeps no state of its own, as
 * names, busy flags and actions come from the `coach` object and the figures arrive already
 * computed. Pressing the name copies it into `typedName`, and the editor row appears because that
 * signal now holds a value. Saving and cancelling both set it back to undefined, which takes the
 * row away again.
 */
import { entryOf } from '../../../../kit/plain-data.ts'
import { Avatar } from '../../../../kit/ui/avatar.tsx'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Badge } from '../../../../kit/ui/status/badge.tsx'
import { Progress } from '../../../../kit/ui/status/progress.tsx'
import { useSchoolRole } from '../../../page-kit/role.ts'
import { useTrainingStore } from '../../../use-training.ts'
import { mediaAddress } from '../../../widgets/avatars/athlete-avatar.tsx'
import { IconButton } from '../../../widgets/form/heading.tsx'
import { TextField } from '../../../widgets/form/text-field.tsx'
import type { Coach } from './coach.ts'
import type { CoachFigures } from './figures.ts'

interface CoachCardProps {
  coach: Coach
  figures: CoachFigures
  onToolbox: () => void
}

const ROLE_LABELS = { owner: '总教练', admin: '主教练', member: '教练', viewer: '助理教练' }

/** A picker's own address, which some accounts have stored: it leads nowhere on another day. */
const TEMPORARY_PICTURE = /^http:\/\/tmp/i

export function CoachCard({ coach, figures, onToolbox }: CoachCardProps) {
  const avatarUrl = useTrainingStore().user.value?.avatarUrl
  // A stored address that matches the temporary pattern counts as no picture, so `Avatar` has only
  // the name to draw from.
  const picture = avatarUrl && !TEMPORARY_PICTURE.test(avatarUrl) ? mediaAddress(avatarUrl) : undefined
  // A role that is missing or has no entry in the table gets the `member` label.
  const role = entryOf(ROLE_LABELS, useSchoolRole() ?? '') ?? ROLE_LABELS.member
  const name = coach.name.value
  return (
    <section class="m-card">
      <div class="m-row coach-card">
        <button
          type="button"
          aria-label="更换头像"
          aria-busy={coach.uploading.value}
          onClick={coach.changeAvatar}
        >
          <Avatar large name={name} picture={picture} />
        </button>
        <div class="m-grow">
          <button
            type="button"
            class="coach-name"
            disabled={coach.renaming.value}
            onClick={() => (coach.typedName.value = name)}
          >
            {name}
          </button>
          <p class="m-row">
            <Badge>{`等级 ${figures.level}`}</Badge>
            {role}
          </p>
        </div>
        <IconButton icon="settings" label="教练工具箱" onPress={onToolbox} />
      </div>
      <NameEditor coach={coach} />
      <div class="m-row">
        <small>训练能量</small>
        <Progress label="训练能量" value={figures.energy} max={100} />
        <b class="m-num">{`${figures.energy}%`}</b>
      </div>
    </section>
  )
}

/**
 * Reads `typedName` here and not in `CoachCard`, so each typed letter renders this row again and
 * leaves the card alone.
 */
function NameEditor({ coach: { typedName, saveName } }: { coach: Coach }) {
  // Only undefined closes the editor. An empty text keeps it open, so the field can be cleared
  // before a new name is typed.
  if (typedName.value === undefined) return null
  return (
    <div class="m-row">
      <TextField
        bare
        label="教练昵称"
        placeholder="输入教练昵称"
        value={typedName.value}
        onType={(name) => (typedName.value = name)}
        onConfirm={saveName}
      />
      <Button look="small" onPress={saveName}>
        保存
      </Button>
      <Button look="small ghost" onPress={() => (typedName.value = undefined)}>
        取消
      </Button>
    </div>
  )
}
