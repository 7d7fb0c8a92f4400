/**
 * Keeps the wording of the user agreement and the privacy policy as plain data and hands out one
 * of them by a route's `type`. The agreement page draws the title, date and intro, then the
 * sections in array order. It also uses the headings and paragraphs as list keys, so headings must
 * differ within a document and paragraphs within a section.
 */
export interface AgreementDocument {
  title: string
  updated: string
  intro: string
  sections: { heading: string; body: string[] }[]
}

/** The day of the agreement version that the account page sends with each registration. */
const UPDATED = '更新日期：2026年9月10日'

/**
 * Shares `UPDATED` with the privacy policy, so changing that one constant redates both documents.
 */
const USER: AgreementDocument = {
  title: '用户服务协议',
  updated: UPDATED,
  intro: '本协议适用于澜跃体育教师工作平台，包括手机 APP 和小程序。勾选同意，即表示你接受本协议。',
  sections: [
    {
      heading: '一、服务内容',
      body: [
        '平台为教练提供训练签到、成绩记录与分析、分组和成长档案。',
        '同一学校的教练通过邀请码或分享链接共用一个数据空间。照片签到会与已登记的人脸照片比对。',
      ],
    },
    {
      heading: '二、账号与登录',
      body: [
        '你可以通过微信授权，或使用手机号和密码登录。原有微信账号绑定手机号和密码后，身份保持不变。',
        '头像和昵称由你自行设置。你对自己的账号负责。',
      ],
    },
    {
      heading: '三、使用规范',
      body: ['录入的学员资料必须真实，并已取得监护人或学校的授权。', '不得将平台用于违法活动。'],
    },
    { heading: '四、数据与知识产权', body: ['训练数据归你和所在学校所有，平台只负责存储和管理。'] },
    {
      heading: '五、免责与变更',
      body: ['服务可能因运营方无法控制的原因中断。', '协议如有变更，将在本页公布；继续使用即表示接受变更。'],
    },
  ],
}

const PRIVACY: AgreementDocument = {
  title: '隐私政策',
  updated: UPDATED,
  intro: '本政策依据《中华人民共和国个人信息保护法》，说明平台如何处理个人信息。',
  sections: [
    {
      heading: '一、收集的信息',
      body: [
        '账号信息：登录身份、头像和昵称、经过验证的手机号。密码只以不可还原的形式保存。',
        '同意记录：你同意协议时的账号、协议版本和服务器时间。',
        '人脸照片：用于照片签到，由云端人脸识别服务比对。须经监护人同意后采集；不满 14 周岁的儿童须另行取得单独同意。',
        '学员资料：由教练录入。',
      ],
    },
    {
      heading: '二、使用目的',
      body: ['上述信息用于登录和核对身份，以及提供训练签到、成绩记录与分析、分组和成长档案。'],
    },
    {
      heading: '三、存储与保护',
      body: [
        '云端数据按学校分开存放。',
        '教师电脑上的名单、体测、点名、积分和健康数据保存在该电脑上，只在已授权的设备之间传输。',
      ],
    },
    {
      heading: '四、信息共享',
      body: [
        '除所在学校和本政策列明的服务提供方外，信息不与他人共享。',
        'Android 训练通知经推送服务和手机厂商的推送通道送达。它们会处理设备通知标识和必要网络信息，不会收到学生姓名、成绩或照片。',
        '应用内消息保留 30 天。',
      ],
    },
    {
      heading: '五、你的权利',
      body: [
        '你可以查阅、更正和删除自己的个人信息。',
        '你可以在手机 APP 的账号页验证密码后注销账号。教师须先移交学校管理权；家长注销后，与孩子的绑定随之解除；学校的记录仍会保留。',
      ],
    },
    {
      heading: '六、联系方式',
      body: ['如有疑问，请联系所在学校的管理员，或通过运营方公布的方式联系运营方。'],
    },
  ],
}

/**
 * Matches 'privacy' exactly and lets everything else fall to the user agreement, so there is no
 * empty or error result. `type=privacy` gives the policy, while `type=user`, `type=Privacy` and a
 * missing type (null) give the agreement.
 */
export const documentOf = (type: string | null): AgreementDocument => (type === 'privacy' ? PRIVACY : USER)
