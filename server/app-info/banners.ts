import { drawIcon } from '../pictures/drawPicture'

interface Banner {
  title: string
  text: string
  icon: string
  colours: [string, string]
}

export const banners: Banner[] = [
  {
    title: '沟通与工作，尽在一处',
    text: '消息、审批、工单一站处理',
    icon: 'messages',
    colours: ['#55aaff', '#2b7fe0'],
  },
  {
    title: '让经验成为团队的财富',
    text: '到智库写下你的第一篇文章',
    icon: 'books',
    colours: ['#4cc3c7', '#2a8fb8'],
  },
  {
    title: '目标清晰，步步可见',
    text: '把年度目标拆成每周的进展',
    icon: 'target-arrow',
    colours: ['#8f9bff', '#5a6be0'],
  },
]

export const drawBanner = ({ title, text, icon: name, colours: [from, to] }: Banner) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 702 280">
  <linearGradient id="sky" x2="1" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient>
  <rect width="702" height="280" fill="url(#sky)"/>
  <g fill="#fff">
    <circle cx="610" cy="70" r="150" opacity=".10"/>
    <circle cx="560" cy="250" r="110" opacity=".10"/>
    <rect x="516" y="78" width="124" height="124" rx="34" opacity=".2"/>
    <g font-family="PingFang SC, Noto Sans CJK SC, Microsoft YaHei, sans-serif">
      <text x="48" y="128" font-size="38" font-weight="600">${title}</text>
      <text x="48" y="180" font-size="25" opacity=".9">${text}</text>
    </g>
  </g>
  ${drawIcon(name, 'white', 540, 102, 76, 1.6)}
</svg>`
