import type { TypeNames } from './articleTypes'

export interface ArticleSample {
  from: string
  title: string
  /** The name of the article's type, without its parent types. */
  type?: string
  content: string
  /** Days ago, and the time. */
  at: [days: number, time: string]
  /** By default 1, the whole company. */
  scope?: 1 | 2 | 3 | 4
  /** The readers: people, departments or companies. */
  for?: string[]
  mustRead?: string[]
  mustComment?: string[]
  tab?: '0' | '1' | '2'
  /** A file in `films/`. */
  film?: string
  /** Two colours for the cover. */
  cover?: [string, string]
  /** Texts of the attachments, by file name. */
  files?: Record<string, string>
  state?: 'draft' | 'waits' | 'off the shelf'
  rejected?: string
  /** Reading time in seconds, by reader. */
  readBy?: Record<string, number>
  likedBy?: string[]
  collectedBy?: string[]
  comments?: [from: string, text: string][]
  isSheet?: true
  isOld?: true
}

export const articleSamples: ArticleSample[] = [
  {
    from: 'mawj',
    title: '年假怎么算',
    type: '人事',
    at: [40, '10:20'],
    cover: ['#3d7eff', '#7fd1ff'],
    content:
      '<p>入职满一年有 5 天年假，满十年 10 天，满二十年 15 天。</p><p>当年没有休完的，可以留到次年三月底。</p><p>申请：在“工作流”里选择“年假申请”，至少提前三天提交。</p>',
    readBy: { chenyn: 48, zhaozx: 35, sunrx: 62, huangyt: 20, linxm: 41 },
    likedBy: ['chenyn', 'huangyt'],
    collectedBy: ['chenyn', 'linxm'],
    comments: [['chenyn', '病假会扣年假吗？']],
  },
  {
    from: 'gaoyh',
    title: '差旅报销标准',
    type: '财务',
    at: [33, '15:05'],
    cover: ['#00a870', '#9be15d'],
    content:
      '<p>一线城市住宿每晚不超过 500 元，其他城市 350 元。高铁二等座、经济舱实报实销。</p><p>回来后十天内提交，发票抬头写公司全称。</p>',
    files: {
      '报销标准.csv':
        '城市,住宿（元/晚）,餐补（元/天）\n一线城市,500,120\n省会城市,400,100\n其他城市,350,80\n',
    },
    readBy: { liusy: 95, zhengkx: 40, linxm: 30 },
    collectedBy: ['liusy', 'zhengkx'],
  },
  {
    from: 'hejs',
    title: '办公用品领用表',
    type: '行政',
    at: [28, '09:30'],
    content: '<p>领用表</p>',
    isSheet: true,
    readBy: { mawj: 12 },
  },
  {
    from: 'linxm',
    title: '2.1 版发布说明',
    type: '报告',
    at: [26, '18:00'],
    content: '<p>新增云盘回收站，修复 32 个问题。2.2 版上线后，这篇说明不再有效。</p>',
    state: 'off the shelf',
  },
  {
    from: 'linxm',
    title: '面试提问清单',
    type: '专业',
    at: [20, '21:10'],
    scope: 3,
    content:
      '<ol><li>最近一次返工是为什么？</li><li>怎么判断一个功能可以上线？</li><li>讲一个你删掉的功能。</li></ol>',
  },
  {
    from: 'chenyn',
    title: '旧手机上的流畅滚动',
    type: '经验',
    at: [12, '17:40'],
    scope: 4,
    for: ['研发中心'],
    cover: ['#6a5af9', '#c86dd7'],
    content:
      '<p>会话一多，列表就卡。原因是一次画出全部会话。</p><p>现在先画 20 条，其余的每 50 毫秒补 10 条。五年前的手机也能每秒 60 帧。</p><p><b>怎么量：</b>打开开发者工具，把处理器降到四分之一，再滑一分钟。</p>',
    readBy: { zhaozx: 210, sunrx: 75, wujj: 130 },
    likedBy: ['zhaozx', 'wujj', 'linxm'],
    collectedBy: ['zhaozx'],
    comments: [
      ['wujj', '旧手机上测过，滑动很流畅。'],
      ['zhaozx', '图片多的群也试了，没有问题。'],
    ],
  },
  {
    from: 'huangyt',
    title: '给医院客户做演示的五个要点',
    type: '案例',
    at: [8, '11:15'],
    scope: 2,
    for: ['liusy', 'zhengkx', 'linxm'],
    mustRead: ['liusy', 'zhengkx'],
    mustComment: ['linxm'],
    cover: ['#ff7a45', '#ffc069'],
    content:
      '<ol><li>先问对方今天最想解决哪一件事。</li><li>用对方的科室名称准备数据。</li><li>只演示三个功能。</li><li>网络不好时，用手机热点。</li><li>当天发出会议记录。</li></ol>',
    readBy: { liusy: 180 },
    likedBy: ['liusy'],
  },
  {
    from: 'zhaozx',
    title: '大家用什么记笔记？',
    type: '工具',
    tab: '2',
    at: [6, '12:40'],
    content: '<p>我现在用便签，查找很方便，但是图多了就乱。你们呢？</p>',
    readBy: { chenyn: 25, sunrx: 18, hejs: 14, huangyt: 9 },
    comments: [
      ['sunrx', '纸和笔。'],
      ['hejs', '拍照，月底再整理。'],
    ],
  },
  {
    from: 'hejs',
    title: '会议中不被打扰',
    type: '工具',
    at: [17, '09:10'],
    film: 'quiet-phone',
    cover: ['#7b61ff', '#c69cff'],
    content: '<p>打开聊天的设置，开启消息免打扰。</p>',
    readBy: { mawj: 6, chenyn: 12 },
    likedBy: ['mawj'],
  },
  {
    from: 'wujj',
    title: '一句话建工单',
    type: '工具',
    at: [11, '13:30'],
    film: 'quick-order',
    cover: ['#2ba471', '#7fd6a8'],
    content: '<p>在聊天里写下的事情，可以直接变成工单。</p>',
    readBy: { linxm: 6, liusy: 18, gaoyh: 6 },
    likedBy: ['linxm', 'liusy', 'gaoyh'],
    comments: [['liusy', '以后不用再抄一遍了。']],
  },
  {
    from: 'chenyn',
    title: '置顶会话',
    type: '工具',
    at: [7, '18:25'],
    film: 'pin-chat',
    cover: ['#0052d9', '#00a1ff'],
    content: '<p>常用的会话，放在最上面。</p>',
    collectedBy: ['hejs'],
  },
  {
    from: 'linxm',
    title: '客户访谈记录',
    type: '案例',
    at: [5, '16:20'],
    content: '<p>访谈了三家客户，姓名和电话见文末。</p>',
    rejected: '请先隐去客户的姓名和电话',
  },
  {
    from: 'sunrx',
    title: '消息接口的压测报告',
    type: '报告',
    at: [3, '16:32'],
    mustRead: ['linxm'],
    cover: ['#0052d9', '#00b3b0'],
    content:
      '<p>四台机器，模拟 5000 人同时聊天，持续两小时。</p><table><tbody><tr><td>每秒消息</td><td>平均耗时</td><td>最慢的百分之一</td></tr><tr><td>500</td><td>9 毫秒</td><td>31 毫秒</td></tr><tr><td>1000</td><td>14 毫秒</td><td>58 毫秒</td></tr><tr><td>2000</td><td>37 毫秒</td><td>240 毫秒</td></tr></tbody></table><p><b>结论：</b>每秒 1000 条以内没有问题。再往上，先要把群消息的写入分批。</p>',
    files: { '压测数据.csv': '每秒消息,平均毫秒,最慢百分之一毫秒\n500,9,31\n1000,14,58\n2000,37,240\n' },
    readBy: { chenyn: 88, wujj: 160 },
    likedBy: ['wujj'],
  },
  {
    from: 'linxm',
    title: '下季度技术规划',
    type: '方案',
    at: [2, '10:05'],
    scope: 4,
    for: ['研发中心'],
    content: '<p>三件事：群消息分批写入，离线可用，接口说明补全。</p>',
    state: 'waits',
  },
  {
    from: 'wujj',
    title: '上线前的测试清单',
    type: '流程',
    at: [2, '09:50'],
    content:
      '<ul><li>旧手机、慢网络各走一遍主要流程。</li><li>从上一版升级，数据还在。</li><li>退出登录后，看不到任何消息。</li></ul>',
    state: 'waits',
  },
  {
    from: 'linxm',
    title: '启明医疗演示要带的东西',
    at: [2, '10:30'],
    content: '投影转接头<br>演示账号两个<br>名片',
    state: 'draft',
  },
  { from: 'linxm', title: '', at: [1, '22:05'], content: '周五前回复财务：测试设备的预算', state: 'draft' },
]

interface SpaceSample {
  name: string
  by: string
  /** `userName`s of people, who may work in other companies. */
  members: string[]
  types: TypeNames
  articles: ArticleSample[]
}

export const spaceSamples: SpaceSample[] = [
  {
    name: '晨光海川联合项目',
    by: 'linxm',
    members: ['huangyt', 'sunrx', 'xuhc', 'linxm.hc'],
    types: { 需求: {}, 接口: { 订单: {}, 库存: {} }, 会议: {} },
    articles: [
      {
        from: 'sunrx',
        title: '库存接口说明',
        type: '库存',
        at: [14, '14:00'],
        content: '<p>每 5 分钟同步一次。数量为负时，以仓库的盘点为准。</p>',
        readBy: { linxm: 50, xuhc: 120 },
        likedBy: ['xuhc'],
      },
      {
        from: 'huangyt',
        title: '第一次碰头会记录',
        type: '会议',
        at: [4, '18:10'],
        content: '<p>先接订单，库存放到下个月。双方每周二上午对一次进度。</p>',
      },
      {
        from: 'linxm',
        title: '订单字段对照',
        type: '订单',
        at: [1, '17:20'],
        content: '<p>待补充退货的字段。</p>',
        state: 'draft',
      },
    ],
  },
  {
    name: '客户端技术圈',
    by: 'chenyn',
    members: ['linxm', 'zhaozx'],
    types: { 动画: {}, 性能: {} },
    articles: [
      {
        from: 'zhaozx',
        title: '手势返回时不闪白屏',
        type: '动画',
        at: [9, '20:15'],
        content: '<p>下面一页保持在内存里，手指松开后再决定留哪一页。</p>',
        readBy: { chenyn: 45 },
      },
    ],
  },
]

export const classSamples: ArticleSample[] = [
  {
    from: 'xiaomo',
    title: '十分钟学会工单',
    type: '产品',
    at: [60, '10:00'],
    cover: ['#0052d9', '#618dff'],
    content:
      '<p>工单适合有负责人、有期限的事。</p><ol><li>标题写结果，不写过程。</li><li>一张工单只有一个负责人。</li><li>做完后评分，下次更快。</li></ol>',
    readBy: { linxm: 300, hanxue: 95, mawj: 40 },
    likedBy: ['linxm', 'mawj'],
    collectedBy: ['linxm'],
  },
  {
    from: 'chenyn',
    title: '列表虚拟化',
    type: '客户端',
    at: [18, '20:30'],
    isOld: true,
    cover: ['#7b61ff', '#ff85c0'],
    content: '<p>只画看得见的行。行高不同时，先估计，画出后再更正。</p>',
    readBy: { zhaozx: 240, xiaofan: 130 },
    likedBy: ['zhaozx'],
    comments: [['zhaozx', '更正以后，滚动条会跳吗？']],
  },
  {
    from: 'songjn',
    title: '怎样和供应商谈价格',
    type: '采购',
    at: [15, '14:20'],
    cover: ['#e37318', '#f7c797'],
    content: '<p>先弄清对方的成本，再谈数量和付款时间，最后才谈单价。</p>',
    readBy: { tangym: 180 },
  },
  {
    from: 'linxm',
    title: '带十个人的团队',
    type: '团队',
    at: [10, '21:00'],
    cover: ['#2ba471', '#92dab2'],
    content: '<p>每周和每个人单独谈二十分钟。只问三件事：顺利吗？卡在哪里？我能做什么？</p>',
    readBy: { chenyn: 150, xuhc: 60 },
    likedBy: ['chenyn', 'xuhc', 'xiaomo'],
  },
  {
    from: 'xiaomo',
    title: '两分钟看懂消息提醒',
    type: '产品',
    at: [5, '15:00'],
    film: 'quiet-phone',
    cover: ['#7b61ff', '#c69cff'],
    content: '<p>哪些消息会响，哪些只显示数字。</p>',
  },
  {
    from: 'linxm',
    title: '怎样评审设计',
    type: '产品',
    at: [2, '20:10'],
    content: '<p>先看数据怎么存，再看页面怎么走。</p>',
    state: 'draft',
  },
  {
    from: 'linxm',
    title: '旧版发布流程',
    type: '团队',
    at: [90, '17:00'],
    content: '<p>2.0 版之前的流程。</p>',
    state: 'off the shelf',
  },
]

/** Followers, by author. */
export const followerSamples = {
  linxm: ['chenyn', 'zhaozx', 'xuhc'],
  chenyn: ['linxm', 'zhaozx'],
  xiaomo: ['linxm', 'hanxue'],
}
