import { Icon } from '../../../../../kit/ui/icon.tsx'

/** How a roll call is taken, for whoever opens it. */
export const Guide = () => (
  <details class="m-fold">
    <summary>
      点名操作说明
      <Icon name="expand_more" />
    </summary>
    <p>
      点学生标缺勤，缺勤格内可直接恢复为到齐，再点学生打开请假登记；长按可改迟到、见习或请假。语音／手输报名字可确认到齐：点输入框，使用手机键盘语音键即可；说「姓名+见习」直接见习登记。每次提交都会保留一条点名记录，可在电脑查看。
    </p>
  </details>
)
