/*
 * Shows the class picker, the chips and the search box working on fixed lists. `Choices` owns the
 * state and hands down the current value with a callback, so a pick goes up through the callback
 * and comes back as a prop on the next render. The pupils found are worked out from the search
 * text on each render and aren't stored.
 */
import { useState } from 'preact/hooks'
import { Chip, ChipRail } from '../../../../../src/kit/ui/controls/chip.tsx'
import { ClassPicker } from '../../../../../src/kit/ui/controls/class-picker.tsx'
import { SearchBox } from '../../../../../src/kit/ui/controls/search-box.tsx'
import { Icon } from '../../../../../src/kit/ui/icon.tsx'
import { SectionHead } from '../../../../../src/kit/ui/layout/section-head.tsx'

/**
 * Keys needn't be consecutive: there is no `k4`. The last name carries tags inside an ordinary
 * string, which JSX text would show as typed characters instead of bold.
 */
const classes = [
  { key: 'k1', name: '初一(1)班', count: 44 },
  { key: 'k2', name: '初一(2)班', count: 45 },
  { key: 'k3', name: '初一(3)班', count: 45 },
  { key: 'k5', name: '初一(5)班', count: 43, note: '今天第2节' },
  { key: 'k6', name: '<b>初二</b>(1)班', count: 46 },
]
const projects = ['50米', '跳远', '坐位体前屈', '肺活量', '仰卧起坐', '引体向上', '800米跑', '1000米跑']
const pupils = ['安子墨', '白雨桐', '蔡宇航', '曹梓萱', '陈浩然', '陈宇轩']

export function Choices() {
  const [chosenClass, setClass] = useState('k3')
  const [project, setProject] = useState('跳远')
  const [text, setText] = useState('')
  const [searches, setSearches] = useState(0)
  // Every string includes the empty one, so an empty search lists all six pupils. '陈' leaves the
  // two names that contain it, and no match gives the fallback text.
  const found = pupils.filter((name) => name.includes(text))
  return (
    <>
      <section class="m-block">
        <SectionHead title="选班级" />
        <ClassPicker
          classes={classes}
          current={chosenClass}
          caption="班级 · 自选 · 初一项目"
          empty="还没有本机班级，可先在手机导入班级名单。"
          onPick={setClass}
        />
        <ChipRail label="项目">
          {projects.map((name) => (
            <Chip key={name} chosen={name === project} onPress={() => setProject(name)}>
              {name}
            </Chip>
          ))}
        </ChipRail>
      </section>
      <section class="m-block">
        <SectionHead title="搜索">
          <span class="m-muted" id="searches">
            搜了 {searches} 次
          </span>
        </SectionHead>
        <SearchBox
          label="搜索学生姓名"
          value={text}
          onSearch={(next) => {
            setText(next)
            // Counts calls of `onSearch`, whatever text they bring. The microphone button sets the
            // text directly and leaves this number alone.
            setSearches((count) => count + 1)
          }}
        >
          <button type="button" aria-label="使用语音搜索" onClick={() => setText('陈')}>
            <Icon name="mic" />
          </button>
        </SearchBox>
        <p class="m-muted" id="found">
          {found.join('、') || '没有找到'}
        </p>
        <select class="m-input" aria-label="每组人数">
          <option>每组 6 人</option>
          <option>每组 8 人</option>
        </select>
      </section>
    </>
  )
}
