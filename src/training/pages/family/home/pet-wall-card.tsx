/*
 * Shows the pet walls of the children's classes, one card for each wall that `readPetWalls` gives.
 * It loads apart from the family list, so a failure here stays inside this card and leaves the
 * rest of the home usable.
 */
import { Card } from '../../../../kit/ui/layout/card.tsx'
import { Wait } from '../../../../kit/ui/status/notice.tsx'
import { Progress } from '../../../../kit/ui/status/progress.tsx'
import { useLoadOnce } from '../../../page-kit/use/load.ts'
import { useTraining } from '../../../use-training.ts'
import type { ParentScope } from '../parent-scope.ts'
import { type PetWallView, readPetWalls } from './pet-wall.ts'

export function ParentPetWallCard({ scope }: { scope: ParentScope }) {
  const services = useTraining()
  const {
    value: walls = [],
    error,
    loading,
  } = useLoadOnce(scope, [], () => readPetWalls(services, scope.token))
  // An empty list comes both from a failed read and from classes without a wall, so the branch
  // below looks at `error` to choose its words.
  if (loading) return <Wait>正在加载班级宠物墙…</Wait>
  if (walls.length === 0) {
    return (
      <Card title="🐾 班级宠物墙">
        <small class={error ? 'parent-unreachable' : 'm-muted'}>
          {error ? '暂时连不上，稍后打开本页会再试' : '老师还没开启班级宠物墙，开启后这里能看到全班的宠物'}
        </small>
      </Card>
    )
  }
  return (
    <>
      {walls.map((wall) => (
        <Wall key={wall.title} wall={wall} />
      ))}
    </>
  )
}

/**
 * Pets are keyed by their place because names are names of kinds: two pupils may both have a 子鼠,
 * and keys made from names would clash.
 */
const Wall = ({ wall }: { wall: PetWallView }) => (
  <Card title={wall.title} note={wall.synced}>
    <ul class="parent-pets">
      {wall.pets.map(({ name, emoji, level }, place) => (
        <li key={place}>
          <span role="img" aria-label={name}>
            {emoji}
          </span>
          <small>{`Lv${level}`}</small>
        </li>
      ))}
    </ul>
    <p class="m-muted">{wall.summary}</p>
    <p>{wall.tank}</p>
    <Progress label="班级能量罐" value={wall.filled} max={100} />
  </Card>
)
