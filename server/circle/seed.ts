import { randomBytes } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { commentsOf } from '../comments'
import { drawIcon } from '../pictures/drawPicture'
import { forSamples, type Services } from '../services'
import { circleOf } from './circle'

interface Sample {
  from: string
  hoursAgo: number
  content: string
  /** Icons in place of photos, with the colour of the background. */
  pictures?: [icon: string, hue: number][]
  scope?: 1 | 2 | 3
  likes?: string[]
  views?: string[]
  /** Comments of people who want to work with the author. */
  intents?: [userName: string, text: string][]
}

const samples: Sample[] = [
  {
    from: 'xuhc',
    hoursAgo: 400,
    content: '海川商贸成立十二周年，感谢一路同行的伙伴。本月新签的年度采购协议，运费由我们承担。',
    pictures: [['cake', 20]],
    likes: ['linxm', 'songjn', 'hanxue'],
  },
  {
    from: 'huangyt',
    hoursAgo: 172,
    content:
      '下周四下午两点，在晨光科技一楼办一场小型交流会，聊聊制造业客户的售后怎么做。\n名额二十个，茶点管够，想来的朋友点“意向合作”告诉我。',
    pictures: [
      ['presentation', 250],
      ['coffee', 50],
    ],
    likes: ['songjn', 'liusy', 'zhengkx'],
    views: ['songjn', 'hanxue', 'liusy'],
    intents: [['songjn', '我们采购部来两位，主要想听听备件怎么管。']],
  },
  {
    from: 'zhoumy',
    hoursAgo: 70,
    content: '公司新办公区下月启用，靠窗的一排留给客户端组。感谢行政同事这两个月的奔波！',
    pictures: [['building-skyscraper', 220]],
    scope: 2,
    likes: ['linxm', 'chenyn', 'hejs', 'mawj'],
  },
  {
    from: 'hanxue',
    hoursAgo: 49,
    content: '仓库空出 400 平方米，带装卸平台，可以短租到三月底。附近的朋友可以先来看看。',
    pictures: [
      ['building-warehouse', 200],
      ['forklift', 40],
      ['truck-delivery', 150],
    ],
    views: ['linxm', 'liusy'],
  },
  {
    from: 'chenyn',
    hoursAgo: 27,
    content: '周末去爬山，风景比需求文档好看多了 🍃',
    pictures: [
      ['mountain', 150],
      ['trees', 130],
      ['sunset-2', 40],
      ['camera', 280],
    ],
    scope: 3,
    likes: ['zhaozx', 'linxm'],
  },
  {
    from: 'linxm',
    hoursAgo: 6,
    content: '2.2 版本的消息列表，在五年前的手机上也能流畅滚动。正在找三家公司一起试用，有问题当天改。',
    pictures: [
      ['device-mobile', 255],
      ['chart-line', 170],
    ],
    likes: ['chenyn', 'wujj', 'songjn'],
    views: ['chenyn', 'wujj', 'songjn', 'xuhc'],
    intents: [
      ['songjn', '我们仓库的同事用的都是老手机，想报名试用。'],
      ['xuhc', '小满，算我们一家。'],
    ],
  },
  {
    from: 'songjn',
    hoursAgo: 2,
    content: '求购静音手推车 200 台，月底前到货，华东地区优先。有现货的朋友请报个价。',
    pictures: [['shopping-cart', 25]],
    views: ['huangyt'],
  },
]

const photo = (name: string, hue: number) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="800" height="600" viewBox="0 0 800 600">
<linearGradient id="sky" x2=".6" y2="1"><stop stop-color="hsl(${hue} 70% 78%)"/><stop offset="1" stop-color="hsl(${hue + 25} 55% 52%)"/></linearGradient>
<rect width="800" height="600" fill="url(#sky)"/><circle cx="640" cy="120" r="190" fill="white" opacity=".13"/>
<path d="M0 480q200-110 400-30t400-50v200H0z" fill="white" opacity=".16"/>${drawIcon(name, 'white', 270, 165, 260, 1.2)}</svg>`

export function seedCircle(services: Services, companyId: string) {
  const { people, now, filesFolder } = services
  if (!people.hasSamplePeople(companyId)) return
  let clock = now()
  const circle = circleOf(forSamples(services, () => clock))
  const comments = commentsOf(services)

  function store([name, hue]: [string, number]) {
    const file = `${randomBytes(16).toString('hex')}_800x600.svg`
    writeFileSync(join(filesFolder, file), photo(name, hue))
    return `/files/${file}`
  }

  for (const { from, hoursAgo, content, pictures = [], scope = 1, ...answers } of samples) {
    clock = now() - hoursAgo * 3600_000
    const accessory = pictures.map(store).join()
    const id = circle.add(people.byUserName(from), { content, accessory, scope, userIdList: [] })
    clock += 3600_000
    const { likes = [], views = likes, intents = [] } = answers
    for (const userName of views) circle.open(people.byUserName(userName), id, content.length)
    for (const userName of likes) circle.mark(people.byUserName(userName), 'likes', id)
    for (const [userName, text] of intents)
      comments.records.insert(
        { businessId: id, threadId: '', content: text, voucher: [] },
        { companyId, ownerId: people.byUserName(userName).userId, createdAt: clock },
      )
  }
}
