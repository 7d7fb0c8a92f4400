import './floating.css'

/** Holds the place of the lap button while a timing runs. The button closes it while it stands elsewhere. */
export const LapDock = ({ laps }: { laps: number }) => (
  <div class="m-row sw-dock">
    <div data-sw-dock="" />
    <div class="m-grow">
      <p>
        本轮 <span class="m-num">{laps}</span> 次
      </p>
      <small>点蓝色按钮计次，可拖动调整位置</small>
    </div>
  </div>
)
