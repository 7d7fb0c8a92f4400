/*
 * Parts of the desk page that deal with a lesson: the class assistant, the to-dos, and the written
 * content of a record. They draw only from the state or record passed in and keep nothing
 * themselves; a button calls `press`, and the change shows once a new state arrives. What phones
 * sent has no fixed shape here, so it is read through the plain-data helpers.
 */
import { isPhoto } from '../../../src/kit/photo/photo-text.ts'
import { fieldsOf, listOf, textOf } from '../../../src/kit/plain-data.ts'
import type { ReceivedRecord } from '../inbox.ts'
import type { DeskState, Press } from './desk.ts'

interface Props {
  state: DeskState
  press: Press
}

/** While it is open it shows the phone's last result to the class, and only then is that result booked. */
export function Assistant({ state: { settings, records }, press }: Props) {
  // The last committed result in the order of the records; those in another state are passed over.
  // Without one, `shown` is undefined.
  const shown = records.filter(({ type, state }) => type === 'class_tools' && state === 'committed').at(-1)
  const { groups, picked, activity } = fieldsOf(shown?.data['result'])
  // The number stands in only where the name is null or missing; an empty name is not replaced.
  const nameOf = (one: unknown) => textOf(fieldsOf(one)['name'] ?? fieldsOf(one)['number'])
  const lines = listOf(groups).map((group, at) => `第 ${at + 1} 组：${listOf(group).map(nameOf).join('、')}`)
  return (
    <section>
      <h2>课堂助手</h2>
      <button type="button" onClick={() => press('openAssistant', !settings.assistantOpen)}>
        {settings.assistantOpen ? '关闭课堂助手' : '打开课堂助手'}
      </button>
      {settings.assistantOpen &&
        [...lines, nameOf(picked), textOf(activity)].filter(Boolean).map((line) => <p key={line}>{line}</p>)}
    </section>
  )
}

/**
 * Pressing the button raises the version of that to-do by one, so 3 becomes 4 in the next state.
 */
export const Todos = ({ state, press }: Props) => (
  <section>
    <h2>待办</h2>
    <ul class="rows">
      {state.todos.map(({ id, version, title }) => (
        <li key={id}>
          <div class="what">
            <strong>{title}</strong>
            <span>第 {version} 版</span>
          </div>
          <div class="actions">
            <button type="button" onClick={() => press('changeTodo', id)}>
              修改
            </button>
          </div>
        </li>
      ))}
    </ul>
  </section>
)

/**
 * Members of a record's data that may hold words. Their order here is the order in which the words
 * appear, whatever the order in the record.
 */
const WRITTEN = [
  'school',
  'teacher',
  'studentName',
  'students',
  'name',
  'note',
  'text',
  'fact',
  'handling',
  'family',
  'method',
  'topic',
  'result',
  'body',
]

/** The words and photos of an observation, a class note or a snap. */
export function Written({ record: { type, data } }: { record: ReceivedRecord }) {
  // Other types of record get no such block, even if they have members of these names.
  if (!['listen', 'class_note', 'snap'].includes(type)) return null
  const words = WRITTEN.map((member) => textOf(data[member])).filter(Boolean)
  // Photos may come as a list, as a single member, or both; the single one goes last, and whatever
  // is not a photo is dropped.
  const photos = [...listOf(data['photos']), data['photo']].filter((photo): photo is string => isPhoto(photo))
  return (
    <div class="written">
      <p>{words.join(' · ')}</p>
      {photos.map((photo, at) => (
        <img key={at} src={photo} alt={`照片 ${at + 1}`} />
      ))}
    </div>
  )
}
