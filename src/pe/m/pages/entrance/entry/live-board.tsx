/*
 * Shows the scores of a class for one project next to the result now being typed. A computed list
 * turns each pupil's phone records and computer results into board entries, while the text in the
 * field is judged anew on each render, before it is saved. Once nothing readable is typed, the
 * entry of whoever was typed last takes that place.
 */
import { useComputed } from '@preact/signals'
import { useRef } from 'preact/hooks'
import { isReferenceStandard } from '../../../../entrance/scoring/identity.ts'
import { appliesTo, type EntranceProject } from '../../../../entrance/standard.ts'
import { LiveGrade } from '../../../score-page/live-grade.tsx'
import type { EntranceSession } from '../session.ts'
import { distinctName } from '../work/pupils.ts'
import { boardEntry, hasBoard, judgeResult, liveGradeUnit } from './board.ts'
import { smartSeconds } from './results.ts'

/** What the typed result is worth, or else the best one of whom was typed last; under it the class. */
export function LiveBoard({ session, project }: { session: EntranceSession; project: EntranceProject }) {
  const { exam, entry, book, standing, computer } = session
  // A ref, since it is written while rendering and must not cause another render.
  const last = useRef({ project, key: '' })
  const entries = useComputed(() => {
    const shown = book.project.value
    return exam.pupils.all.flatMap((pupil) => {
      const results = {
        phone: standing.byPupil.value.get(pupil.refKey) ?? [],
        computer: computer.of(pupil.uid),
      }
      return (shown && boardEntry(pupil, results, shown)) ?? []
    })
  }).value
  if (!hasBoard(project)) return null

  const pupil = entry.selected.value
  const raw = smartSeconds(entry.text.value, project)
  // Needs both a pupil and a readable text, so a half-typed result falls through to the earlier
  // entry.
  const typed =
    pupil && raw !== undefined ? { name: distinctName(pupil), judge: judgeResult(raw, project) } : undefined
  if (pupil && typed) last.current = { project, key: pupil.refKey }
  // The project is kept beside the key: after a change of project the pupil of the old one is not
  // shown as the latest.
  const before =
    last.current.project === project ? entries.find(({ key }) => key === last.current.key) : undefined
  const marks = [project.estimated && '估算', isReferenceStandard(exam.standard) && '参考']
  return (
    <LiveGrade
      entries={entries}
      latest={typed ?? before}
      title={[...marks.filter(Boolean), project.name].join(' · ')}
      unit={liveGradeUnit(project)}
      maxScore={project.max_score}
      total={exam.pupils.all.filter(({ sex }) => appliesTo(project, sex)).length || undefined}
    />
  )
}
