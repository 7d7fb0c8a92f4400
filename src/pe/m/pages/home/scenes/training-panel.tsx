/*
 * Shows the training entries, narrowed by a search. Inside the app the groups stand there directly
 * as links; elsewhere the local training and a foldable cloud list take their place. A role for
 * which training is closed gets the offer to switch accounts instead of either.
 */
import { useState } from 'preact/hooks'
import { trainingGroups } from '../../../shell/training-menu/groups.ts'
import {
  CloudTraining,
  isClosedTo,
  LocalTraining,
  localTraining,
  SwitchAccount,
  TrainingGroups,
} from '../../../shell/training-menu/list.tsx'
import type { HomePiece } from '../context.ts'
import { PanelHeading } from '../frame/panel-heading.tsx'
import { matches, PanelSearch } from '../frame/panel-search.tsx'
import { TeacherArt } from '../teacher/picture.tsx'
// From here on, old reminders lead to where attendance is taken today.
import '../../../shell/training-menu/training-menu.tsx'

/** All that stands in 训练, except where the app has its own training pages. */
export const TrainingPanel: HomePiece = ({ home }) => {
  const [text, search] = useState('')
  const [unfolded, unfold] = useState(false)
  const query = text.trim()
  // The group's title is handed over with each item, so that a search for the title can keep the
  // items below it.
  const groups = trainingGroups.flatMap((group) => {
    const items = group.items.filter(({ label, note }) => matches(query, group.title, label, note))
    return items.length > 0 ? [{ ...group, items }] : []
  })
  // False inside the app, where the local entry is not drawn and must not keep the search from
  // counting as empty.
  const local = !home.inApp && matches(query, localTraining.title, localTraining.text)
  return (
    <>
      <PanelHeading home={home} title="训练" text="到场、计时、登记，一步接一步。" />
      <PanelSearch
        label="搜索训练入口或工具"
        value={text}
        onSearch={search}
        empty={groups.length === 0 && !local}
      />
      <section class="m-row home-greet">
        <div class="m-grow">
          <h2>今天的训练，从到场开始。</h2>
          <small>科学训练，助力每一次进步。</small>
        </div>
        <TeacherArt home={home} />
      </section>
      {isClosedTo(home.env.local.get('pe-app-active-role')) ? (
        <SwitchAccount />
      ) : (
        <>
          {local && <LocalTraining />}
          {home.inApp && <TrainingGroups groups={groups} linked />}
          {!home.inApp && groups.length > 0 && (
            <CloudTraining
              groups={groups}
              open={query !== '' || unfolded}
              onToggle={(open) => {
                // A search holds the list open by itself. Keeping toggles made meanwhile would
                // overwrite the fold that returns once the search is cleared.
                if (query === '') unfold(open)
              }}
            />
          )}
        </>
      )}
      <p class="m-muted home-close">把每一次训练，记成看得见的进步。</p>
    </>
  )
}
