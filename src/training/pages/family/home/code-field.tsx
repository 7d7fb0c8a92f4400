/*
 * Controlled input for an invite code: the raw text goes to `onType` as typed, capped at six
 * characters, and trimming or upper-casing is left to whoever sends it.
 */
import '../../../../kit/ui/controls/field.css'

export const CodeField = ({ code, onType }: { code: string; onType: (code: string) => void }) => (
  <input
    class="m-input parent-code"
    aria-label="邀请码"
    placeholder="6位邀请码"
    maxLength={6}
    autocapitalize="characters"
    autocomplete="off"
    value={code}
    onInput={({ currentTarget }) => onType(currentTarget.value)}
  />
)
