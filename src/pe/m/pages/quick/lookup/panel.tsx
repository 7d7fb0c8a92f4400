/*
 * Draws the lookup: city and sex, the projects as chips, a field for the result and the score
 * below it. It keeps no state of its own; the controls call the lookup's methods, and the signals
 * read while rendering bring the change back. The result signal is read only in Result, so a new
 * score redraws that part and leaves the controls alone.
 */
import { Chip } from '../../../../../kit/ui/controls/chip.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { goesBelowZero, isTimed } from '../../../../entrance/scoring/raw-result.ts'
import { appliesTo, ESTIMATED_NOTICE } from '../../../../entrance/standard.ts'
import { Section } from '../section.tsx'
import type { Lookup } from './lookup.ts'
import { bandLine } from './score.ts'

/**
 * The text field gets no value from here. What was typed stays on screen when the city, sex or
 * project changes, in step with the copy that the lookup keeps.
 */
export function LookupPanel({ lookup }: { lookup: Lookup }) {
  const standard = lookup.standard.value
  const sex = lookup.sex.value
  // After a change of sex this may be a project that the chips no longer offer. Then no chip is
  // marked, yet the placeholder and the scoring still follow it. Chips are compared by identity,
  // so it has to be an object out of the current standard.
  const current = lookup.project.value
  return (
    <Section icon="school" title="体育中考速查">
      <div class="quick-pair">
        <select
          class="m-input"
          aria-label="地区"
          value={standard.region_code}
          onChange={(event) => lookup.chooseRegion(event.currentTarget.value)}
        >
          {lookup.regions.map(({ code, name }) => (
            <option key={code} value={code}>
              {name}
            </option>
          ))}
        </select>
        <select
          class="m-input"
          aria-label="性别"
          value={sex}
          onChange={(event) => lookup.chooseSex(event.currentTarget.value)}
        >
          <option value="男">男</option>
          <option value="女">女</option>
        </select>
      </div>
      <div class="quick-chips">
        {standard.projects
          .filter((project) => appliesTo(project, sex))
          .map((project) => (
            <Chip
              key={project.project_id}
              chosen={project === current}
              onPress={() => lookup.chooseProject(project)}
            >
              {project.name}
            </Chip>
          ))}
      </div>
      <input
        class="m-input quick-raw"
        // An iPhone's number keys have neither ":" nor "-".
        inputMode={isTimed(current) || goesBelowZero(current) ? 'text' : 'decimal'}
        autocomplete="off"
        aria-label="成绩"
        placeholder={current ? `输入成绩（单位 ${current.unit}，计时类 3:38=3分38秒）` : ''}
        onInput={(event) => lookup.type(event.currentTarget.value)}
      />
      <div class="m-block quick-result" aria-live="polite">
        <Result lookup={lookup} />
      </div>
    </Section>
  )
}

function Result({ lookup }: { lookup: Lookup }) {
  const result = lookup.result.value
  const project = lookup.project.value
  // Nothing typed yet, or the result was cleared. The live region around this component stays in
  // the page meanwhile, so that a screen reader announces the next score.
  if (!result || !project) return null
  // Asks for the member and not for a truthy score, because a score of 0 is a result to be shown.
  if ('problem' in result)
    return (
      <p class="m-strip bad">
        <span>{result.problem}</span>
      </p>
    )
  // Score, name and bands belong together, since each method that changes the project also scores
  // again or clears the result.
  return (
    <>
      <p>
        <b class="m-num">{result.score}</b> 分 · {project.name}
      </p>
      {project.estimated && <Notice tone="warn">{ESTIMATED_NOTICE}</Notice>}
      <p class="m-muted quick-bands">{bandLine(lookup.standard.value, project)}</p>
    </>
  )
}
