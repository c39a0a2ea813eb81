/** Words that don't say what a question is about. */
const stopWords = new Set(
  `什么 什么时候 几点 时间 开始 结束 我的 我有 所有 全部 上次 一次
  怎么 怎样 如何 为什么 哪些 哪一 哪个 哪里 多少 多少钱 是否 有没有 没有 可以 需要 应该 关于 有关 相关 一下 一些 这个 那个 这些
  请问 帮我 帮忙 查找 查询 看看 告诉 总结 我们 你们 他们 自己 现在 目前 最近 谁的 就是 还有 以及 或者 时候
  收到 情况 the and for with what how`.split(/\s+/),
)
const stopCharacters = new Set(
  '了是在有我你他她它们这那和与及或到从对把被给让请问吗呢吧啊谁哪几个要能说都也就还不没找查看做用',
)

/** Words such as "会议室" that contain the name of a kind of record, but mean something else. Each counts as one word. */
export const compoundWords = /会议室|客户端|(?:产品|项目|客户)经理|会员|会计|报销/g

const segmenter = new Intl.Segmenter('zh', { granularity: 'word' })

/** Splits a text into pieces of up to `maxLength` characters, after spaces or punctuation if possible. */
export const splitText = (text: string, maxLength: number) =>
  text.match(
    new RegExp(`[^]{1,${maxLength}}$|[^]{0,${maxLength - 1}}[\\s\\p{P}]|[^]{1,${maxLength}}`, 'gu'),
  ) ?? []

/**
 * Returns the words that say what a text is about, in lowercase. Words that the segmenter doesn't know, such as
 * names, are split into overlapping pairs of characters.
 */
export function keywordsOf(text: string) {
  const words = new Set(text.match(compoundWords))
  let lastCharacter = ''
  const addSegment = (segment: string, isWordLike?: boolean) => {
    const isCharacter = /^\p{Script=Han}$/u.test(segment) && !stopCharacters.has(segment)
    if (isCharacter && lastCharacter) words.add(lastCharacter + segment)
    lastCharacter = isCharacter ? segment : ''
    if (!isCharacter && isWordLike && segment.length > 1 && !stopWords.has(segment)) words.add(segment)
  }
  // The segmenter knows "假的" as a word, but "年假的规定" is about "年假".
  const plain = text.replace(compoundWords, ' ').replaceAll('的', ' ')
  // Without punctuation, the segmenter takes 6 s for 70,000 characters, and minutes for a million.
  for (const piece of splitText(plain.toLowerCase(), 1000))
    for (const { segment, isWordLike } of segmenter.segment(piece)) addSegment(segment, isWordLike)
  return [...words]
}

/** Returns how many of the words the text contains. "会议室" doesn't contain "会议". */
export function countKeywords(text: string, words: string[]) {
  const lowercase = text.toLowerCase()
  const foundCompounds = new Set(lowercase.match(compoundWords))
  const rest = lowercase.replace(compoundWords, ' ')
  return words.filter(word => foundCompounds.has(word) || rest.includes(word)).length
}
