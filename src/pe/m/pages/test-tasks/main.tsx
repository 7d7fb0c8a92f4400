import '../../shell/navigation/navigation.ts'
import { render } from 'preact'
import '../../../../kit/ui/page.ts'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Card } from '../../../../kit/ui/layout/card.tsx'
import { PageHeader } from '../../../../kit/ui/layout/page-header.tsx'
// Its links lead back through the pages that the teacher came by.
import '../../shell/navigation/navigation.ts'

const tab = (name: string) => `index.html?tab=${name}`

/** Where an entry that is no longer used still leads: it reads nothing and changes nothing. */
const Signpost = () => (
  <>
    <PageHeader title="成绩登记" back={{ href: tab('register'), label: '返回课堂' }} />
    <main class="m-main">
      <Card title="成绩登记入口已调整">
        <p>成绩登记已合并到「课堂」。这个旧入口已停用，不会读取任务或改动本机保存的成绩和草稿。</p>
        <Button href={tab('register')}>去课堂登记</Button>
        <Button look="ghost" href={tab('records')}>
          查看记录
        </Button>
        <Button look="ghost" href={tab('home')}>
          返回工作台
        </Button>
      </Card>
    </main>
  </>
)

const page = document.getElementById('page')
if (page) render(<Signpost />, page)
