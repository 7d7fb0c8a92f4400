/*
 * Shows the scoring tables of one standard when its entry is unfolded. StandardDetail takes the
 * projects from the entry's own payload if they are there, and otherwise FetchedDetail asks for
 * them by id; both paths end in Tables, which draws one ProjectRow per project.
 */
import { type Fields, fieldsOf, isMap, listOf, textOf } from '../../../../kit/plain-data.ts'
import { Wait } from '../../../../kit/ui/status/notice.tsx'
import type { Console } from './console.ts'
import { useLoad } from './loading.tsx'

interface DetailProps {
  admin: Console
  /** With the region and cohort of its group. */
  entry: Fields
}

const SHOWN_THRESHOLDS = 5

/**
 * An empty name falls through to the code as well, not only a missing one.
 */
export const regionOf = (place: Fields) => textOf(place['region_name'] || place['region_code'])

/** The pool carries each entry's tables as a rule; only one without is asked for. */
export function StandardDetail({ admin, entry }: DetailProps) {
  // An empty projects array is still truthy: it goes to Tables, which says that there is nothing,
  // and causes no request. A fetched detail is held only while mounted, so folding and unfolding
  // the entry asks again.
  const { projects } = fieldsOf(entry['payload'])
  return projects ? (
    <Tables entry={entry} projects={listOf(projects)} />
  ) : (
    <FetchedDetail admin={admin} entry={entry} />
  )
}

function FetchedDetail({ admin, entry }: DetailProps) {
  const result = useLoad(admin, () => admin.dash.fetchStandardDetail(entry['id']))
  if (!result) return <Wait>分档数据加载中…</Wait>
  // A failed answer passes false on, has no payload and so ends in the same sentence as an entry
  // that has none.
  const { payload } = fieldsOf(result.ok && result.data['standard'])
  if (!isMap(payload)) return <p class="m-muted">该条目没有可展开的分档数据。</p>
  return <Tables entry={entry} projects={listOf(payload['projects'])} />
}

function Tables({ entry, projects }: { entry: Fields; projects: readonly unknown[] }) {
  if (projects.length === 0) return <p class="m-muted">payload 里没有项目分档。</p>
  const { max_score: most, scheme, county, cohort_year: cohort } = entry
  // The county is added after the region only where there is one, which avoids a dangling
  // separator.
  const place = county ? `${regionOf(entry)} · ${textOf(county)}` : regionOf(entry)
  return (
    <>
      <p class="m-muted">
        满分 {textOf(most)} ｜ {textOf(scheme) || '—'} ｜ {place} {textOf(cohort)} 届
      </p>
      <table class="admin-table">
        <thead>
          <tr>
            <th>项目</th>
            <th>单位</th>
            <th>满分</th>
            <th>分档</th>
          </tr>
        </thead>
        <tbody>
          {projects.map((project, at) => (
            <ProjectRow key={at} project={fieldsOf(project)} />
          ))}
        </tbody>
      </table>
    </>
  )
}

function ProjectRow({ project: { name, gender, unit, max_score: most, thresholds } }: { project: Fields }) {
  // Of each project the first five steps are shown, and of each step the first two values: ["7.5",
  // "100"] becomes "7.5→100". The steps are then joined by "；", and a project without any gets a
  // dash.
  const steps = listOf(thresholds)
    .slice(0, SHOWN_THRESHOLDS)
    .map((pair) => listOf(pair).slice(0, 2).map(textOf).join('→'))
  return (
    <tr>
      <td>
        {textOf(name)}
        {gender && gender !== '不限' ? `（${textOf(gender)}）` : ''}
      </td>
      <td>{textOf(unit) || '—'}</td>
      <td>{textOf(most)}</td>
      <td>{steps.join('；') || '—'}</td>
    </tr>
  )
}
