/*
 * Draws the inputs for an exam's scoring rules: how scores add up, the total, the grade lines, and
 * each project's full mark and weight. Nothing is saved here; the inputs carry names such as
 * `scheme`, `total` and `max-0`, by which the surrounding `Form` reads them when its button is
 * pressed. Here only the way of adding up is kept as state, because the weight fields are shown or
 * hidden by it.
 */
import type { ComponentChildren } from 'preact'
import { useState } from 'preact/hooks'
import type { LocalProject, LocalScheme } from '../../../../../final/local-batch/batch.ts'
import { LINE_KEYS, LINE_NAMES } from '../../../../../final/scoring/level-lines.ts'
import { Choose, Field } from './pieces.tsx'

/**
 * Only the name and source kind must be there, so a column without rules can be drawn too;
 * `ProjectRules` fills in for the rest.
 */
type Project = Pick<LocalProject, 'name' | 'sourceKind'> & Partial<LocalProject>

interface Props {
  /** Nothing for a batch from before there were schemes. */
  scheme: LocalScheme | null | undefined
  projects: readonly Project[]
  /** Stands between the scheme and the projects. */
  children?: ComponentChildren
}

const MODES = [
  ['sum', '各项得分相加'],
  ['percent', '按比例折算'],
  ['average', '各项取平均分'],
] as const

const COMPARISONS = [
  ['gte', '达到 ≥'],
  ['gt', '超过 >'],
] as const

const PENDING = ['pending', '先存原值，按电脑标准判分'] as const
const DIRECT = ['direct', '确认本列已是分数'] as const

/** The fields that say how scores add up to a total. They stand in a `Form`. */
export function Rules({ scheme, projects, children }: Props) {
  // Taken from the scheme at the first drawing; a later scheme does not change it. Without a
  // scheme it stays at `percent`, so the weight fields are shown.
  const [mode, setMode] = useState<string>(scheme?.mode ?? 'percent')
  return (
    <>
      {scheme ? (
        <>
          <Choose label="计分方式" name="scheme" options={MODES} value={mode} onChoose={setMode} />
          <TotalAndLines {...scheme} />
        </>
      ) : (
        <p class="m-muted">历史考试沿用原权重口径。</p>
      )}
      {children}
      {projects.map((project, at) => (
        <ProjectRules key={project.name} project={project} at={at} weighted={mode === 'percent'} />
      ))}
    </>
  )
}

const TotalAndLines = ({ maxTotal, bands }: LocalScheme) => (
  <>
    <Field label="比例/平均模式总评满分" name="total" min={0.1} text={String(maxTotal ?? 100)} />
    <p class="m-muted">
      相加模式自动按各项满分求总评满分；平均模式先把每项换算到指定总评满分，再取平均。比例模式须配置总计 100%
      的权重。
    </p>
    {LINE_KEYS.map((key) => (
      <div key={key} class="final-pair">
        <Choose
          label={`${LINE_NAMES[key]}线`}
          name={`${key}-op`}
          options={COMPARISONS}
          value={bands?.[key]?.op ?? 'gte'}
        />
        <Field
          label=""
          spoken={`${LINE_NAMES[key]}线分数`}
          name={key}
          min={0}
          placeholder="未设置"
          text={String(bands?.[key]?.value ?? '')}
        />
      </div>
    ))}
    <p class="m-muted">
      只填写学校已有的等级线；不填的档位不评定，未达最低已设线不称不及格。优秀率须有优秀线，及格率须有及格线；点击保存手机规则后生效。
    </p>
  </>
)

/**
 * The field names go by position: the second project has `at` 1 and so `mode-1`, `max-1` and
 * `weight-1`. A hidden weight is still part of the form, so its text outlives a change of mode and
 * is read with the rest.
 */
function ProjectRules({ project, at, weighted }: { project: Project; at: number; weighted: boolean }) {
  const { name, sourceKind, mode = 'pending', maxScore, weight } = project
  // A column of any other kind gets only the pending choice, whatever `mode` is stored for it.
  const isScore = sourceKind === 'score'
  return (
    <div class="m-card">
      <b>
        {name} · {isScore ? '已换算得分列' : '成绩列'}
      </b>
      <Choose
        label="本列口径"
        name={`mode-${at}`}
        options={isScore ? [PENDING, DIRECT] : [PENDING]}
        value={isScore ? mode : 'pending'}
      />
      <div class="final-pair">
        <Field
          label="项目满分"
          name={`max-${at}`}
          min={0.01}
          placeholder="按学校标准填写"
          text={String(maxScore ?? '')}
        />
        <Field
          label="权重 %"
          name={`weight-${at}`}
          min={0.01}
          max={100}
          placeholder="各项目合计 100"
          hidden={!weighted}
          text={String(weight ?? '')}
        />
      </div>
    </div>
  )
}
