/** What questions are made of, whatever they are about. */
const plainWords = new Set(
  `什么 什么时候 几点 时间 开始 结束 我的 我有 所有 全部 上次 一次
  怎么 怎样 如何 为什么 哪些 哪一 哪个 哪里 多少 多少钱 是否 有没有 没有 可以 需要 应该 关于 有关 相关 一下 一些 这个 那个 这些
  请问 帮我 帮忙 查找 查询 看看 告诉 总结 我们 你们 他们 自己 现在 目前 最近 谁的 就是 还有 以及 或者 时候
  收到 情况 the and for with what how`.split(/\s+/),
)
const plainCharacters = new Set(
  '了是在有我你他她它们这那和与及或到从对把被给让请问吗呢吧啊谁哪几个要能说都也就还不没找查看做用',
)

/** Things whose names have that of other records in them: each is one word. */
export const compoundWords = /会议室|客户端|(?:产品|项目|客户)经理|会员|会计|报销/g

const segmenter = new Intl.Segmenter('zh', { granularity: 'word' })

/** A text in pieces of so many characters at the most, cut behind blanks and marks if there are some. */
export const splitText = (text: string, most: number) =>
  text.match(new RegExp(`[^]{1,${most}}$|[^]{0,${most - 1}}[\\s\\p{P}]|[^]{1,${most}}`, 'gu')) ?? []

/**
 * The words that say what a text is about, in small letters. What the dictionary does not know, such as names,
 * comes in single characters: each two neighbours count as a word.
 */
export function keywordsOf(text: string) {
  const words = new Set(text.match(compoundWords))
  let last = ''
  const count = (segment: string, isWordLike?: boolean) => {
    const isCharacter = /^\p{Script=Han}$/u.test(segment) && !plainCharacters.has(segment)
    if (isCharacter && last) words.add(last + segment)
    last = isCharacter ? segment : ''
    if (!isCharacter && isWordLike && segment.length > 1 && !plainWords.has(segment)) words.add(segment)
  }
  // The segmenter knows "假的", but "年假的规定" is about "年假".
  const plain = text.replace(compoundWords, ' ').replaceAll('的', ' ')
  // Of 70,000 characters without a mark the segmenter takes 6 s, of a million minutes.
  for (const piece of splitText(plain.toLowerCase(), 1000))
    for (const { segment, isWordLike } of segmenter.segment(piece)) count(segment, isWordLike)
  return [...words]
}

/** How many of the words a text has. "会议室" has no "会议". */
export function countKeywords(text: string, words: string[]) {
  const small = text.toLowerCase()
  const things = new Set(small.match(compoundWords))
  const rest = small.replace(compoundWords, ' ')
  return words.filter(word => things.has(word) || rest.includes(word)).length
}
