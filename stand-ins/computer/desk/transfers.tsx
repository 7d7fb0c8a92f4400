/*
 * Lists the parcels that arrive in numbered parts and wait for a decision, and lets somebody adopt
 * or discard them through `press`. A checkbox below sets whether the staging space counts as full.
 * All that is shown comes from `state`, so a parcel moves on when new state is rendered.
 */
import type { DeskState, Press } from './desk.ts'

/** What phones handed over in parts and a teacher still has to look through. */
export function Transfers({ state, press }: { state: DeskState; press: Press }) {
  // With 2 of 5 parts the row reads "收到 2/5 片" and adopting is disabled, though discarding already
  // works; at 5 of 5 it waits for the teacher and can be adopted. An adopted parcel loses both
  // buttons. `data-state` uses the same words as the rows of received records.
  return (
    <section>
      <h2>暂存区</h2>
      {state.transfers.length === 0 && (
        <p class="empty">手机自己的名单、没有电脑时的登记和手机里建的期末考试会先放在这里。</p>
      )}
      <ul class="rows">
        {state.transfers.map(({ transferId, kind, received, count, adopted, records, students }) => (
          <li key={transferId}>
            <div class="what">
              <strong>{kind === 'batch' ? '手机里的期末考试' : '手机里的资料'}</strong>
              <span>
                {students} 名学生{kind === 'records' && `，${records} 条登记`}
              </span>
            </div>
            <div class="state" data-state={adopted ? 'committed' : 'hub_received'}>
              {adopted ? '已入账' : received < count ? `收到 ${received}/${count} 片` : '等老师核对'}
            </div>
            <div class="actions">
              {!adopted && (
                <>
                  <button type="button" onClick={() => press('discardTransfer', transferId)}>
                    清理
                  </button>
                  <button
                    type="button"
                    class="main"
                    disabled={received < count}
                    onClick={() => press('adoptTransfer', transferId)}
                  >
                    核对并入账
                  </button>
                </>
              )}
            </div>
          </li>
        ))}
      </ul>
      <label class="check">
        <input
          type="checkbox"
          checked={state.settings.transferSpaceFull}
          onChange={(event) => press('fillTransferSpace', event.currentTarget.checked)}
        />
        暂存区已满，不再收新的资料
      </label>
    </section>
  )
}
