import { h, type Component } from 'vue'
import { imgConf } from '@/app/files/pictures'
import { noticeCard } from './noticeCard'

interface Goods {
  title?: string
  imageUrl?: string
  price?: string | number
  headline?: string
}
interface Enquiry {
  title?: string
  item?: { key?: string }[] | number
  description?: string
}
interface Rating {
  headline?: string
  score?: number
  comment?: string
}

const maxStars = 5

/** Cards for notices whose `data` is only a name. Their content is in `extension`. */
export const basicCards = new Map<string, Component>([
  [
    'order',
    noticeCard<Goods>(({ title, imageUrl, price = 0, headline }) => ({
      headline: title,
      picture: imageUrl,
      lines: [headline, String(price)],
    })),
  ],
  [
    'consultion',
    noticeCard<Enquiry>(({ title, item, description }) => ({
      headline: title,
      lines: [...(Array.isArray(item) ? item.map(({ key }) => key) : []), description],
    })),
  ],
  [
    'evaluation',
    noticeCard<Rating>(({ headline, score = 0, comment }) => ({
      headline,
      lines: [
        Array.from({ length: Math.min(score, maxStars) }, () =>
          h('img', { class: 'star', src: imgConf.images.star, alt: '★' }),
        ),
        comment,
      ],
    })),
  ],
])
