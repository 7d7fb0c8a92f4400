import { useState } from 'preact/hooks'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { SearchBox } from '../../../../../kit/ui/search-box.tsx'
import { NameHits } from '../late.ts'
import type { RollCallSession } from '../session.ts'

/** Finds a student by a typed or dictated name; what is said after it becomes the mark. */
export function NameSearch({ session }: { session: RollCallSession }) {
  const [exact, setExact] = useState(false)
  const hint = exact ? '拼音库加载失败，仅支持整名精确匹配' : '搜索学生姓名'
  const search = (next: string) => {
    session.typed.value = next
  }
  return (
    <div class="rollcall-names m-grow">
      <SearchBox label="语音或手输学生姓名" hint={hint} value={session.typed.value} onSearch={search}>
        <button
          type="button"
          aria-label="使用语音搜索"
          onClick={({ currentTarget }) => currentTarget.parentElement?.querySelector('input')?.focus()}
        >
          <Icon name="mic" />
        </button>
      </SearchBox>
      <NameHits session={session} onExact={setExact} />
    </div>
  )
}
