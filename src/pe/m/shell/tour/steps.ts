/** One stop of a tour: what is pointed at in the tab's panel, and what is said of it. */
export interface TourStep {
  title: string
  text: string
  /**
   * Gets the visible panel when the tour starts. A step whose target is missing or not seen is
   * left out, and with no step left the tour does not start, so an empty answer is a normal case.
   */
  find(panel: Element): Element | null | undefined
}

/** What a teacher is shown the first time a tab of the home page is open. */
export interface TabTour {
  /**
   * Becomes part of the storage flag, as in `pe-m-tour.records`. Renaming it forgets who has seen
   * the tour and offers it again.
   */
  key: string
  /** The tab's panel, by its name in `data-panel`. */
  panel: string
  label: string
  steps: readonly TourStep[]
}

/**
 * A tour is looked up by `panel` when a tab opens and by `key` when it is started, and the first
 * match wins, so both have to be unique here. They may differ, as `dashboard` and `home` do.
 */
export const tabTours: readonly TabTour[] = [
  {
    key: 'dashboard',
    panel: 'home',
    label: '工作台',
    steps: [
      {
        title: '今天要上的课',
        text: '今天上哪几节、下一节是哪个班，在这里一眼就能看到。',
        find: (panel) => sectionOf(panel, '#home-schedule'),
      },
      {
        title: '当前班级',
        text: '要换班，点“切换班级”；要上课，点“进入课堂”，直接打开这个班的课堂。',
        find: (panel) => panel.querySelector('.home-class-card'),
      },
      {
        title: '今天先做',
        text: '到了操场就能用的都在这里：点名、体测、积分和随手拍。',
        find: (panel) => sectionOf(panel, '.home-quick'),
      },
    ],
  },
  {
    key: 'classroom',
    panel: 'register',
    label: '课堂',
    steps: [
      {
        title: '先选今天的班级',
        text: '课堂记录都从选班级开始，下面的入口都用这个班。从工作台点“进入课堂”，也会带上它。',
        find: (panel) => panel.querySelector('#register-class-picker'),
      },
      {
        title: '点名签到',
        text: '默认全到，谁缺勤、请假，随手记一下。提交后，记录会回到电脑。',
        // Without the roll call entry the first scene listed stands in for it, so the step
        // survives a changed set of entries.
        find: (panel) => {
          const entries = panel.querySelector('#scenes-register')
          return (
            entries?.querySelector('[data-scene="go-rollcall"]') ?? entries?.querySelector('[data-scene]')
          )
        },
      },
    ],
  },
  {
    key: 'training',
    panel: 'training',
    label: '训练',
    steps: [
      {
        title: '今日训练',
        text: '今天的训练从这一组开始：日常训练、考勤、计划和秒表都在这里。',
        // Falls back to the first group of any kind when none is marked as primary.
        find: (panel) =>
          panel.querySelector('[data-training-group="primary"]') ??
          panel.querySelector('[data-training-group]'),
      },
      {
        title: '秒表计时',
        text: '田径秒表先计次，再选运动员，成绩直接记进训练队。',
        // The items carry no attribute of their own, so the stopwatch is found by its label
        // without white space, which has to stay equal to the one in `trainingGroups`. From the
        // name, `closest` climbs to the whole entry in the lane.
        find: (panel) =>
          [...panel.querySelectorAll('[data-training-group] b')]
            .find((name) => name.textContent.replace(/\s/g, '') === '田径秒表')
            ?.closest('.m-lanes > *'),
      },
    ],
  },
  {
    key: 'records',
    panel: 'records',
    label: '记录',
    steps: [
      {
        title: '手机近期登记',
        text: '这台手机最近登记的都在这里。更早的记录，请到电脑上看。',
        find: (panel) => sectionOf(panel, '#records-list'),
      },
      {
        title: '待发送记录',
        text: '点“查看状态”，看看哪些记录还没到电脑。没到的都还留在手机里。',
        // Compares the beginning, so that a count or an arrow after the words does no harm.
        find: (panel) =>
          [...panel.querySelectorAll('a, button')].find((link) => link.textContent.startsWith('查看状态')),
      },
    ],
  },
  {
    key: 'mine',
    panel: 'me',
    label: '我的',
    steps: [
      {
        title: '连接电脑',
        text: '手机有没有连上电脑，看这里。没连上时，记录先留在手机里。',
        find: (panel) => panel.querySelector('#me-connection'),
      },
      {
        title: '我的手机记录',
        text: '自建班级、本周登记和待传记录各有多少，都在这一行，点一下就能打开。',
        find: (panel) => panel.querySelector('.my-stats'),
      },
    ],
  },
]

/** The whole section, with its heading. */
function sectionOf(panel: Element, selector: string): Element | null | undefined {
  const found = panel.querySelector(selector)
  // The selector asks for a section inside a panel, so a panel that is itself a section is not
  // taken for the target. Without such a section the found element is pointed at alone.
  return found?.closest('[data-panel] section') ?? found
}
