export const fontSizes = [12, 14, 16, 20, 24, 28, 30, 35, 42]

export const headings = [
  { title: '(p)正文', size: 12 },
  { title: 'H1', size: 32 },
  { title: 'H2', size: 24 },
  { title: 'H3', size: 18 },
  { title: 'H4', size: 16 },
  { title: 'H5', size: 13 },
  { title: 'H6', size: 11 },
]

export const fontFamilies = ['仿宋', '宋体', '楷体', '黑体', 'Ink Free', '微软雅黑']

export const fontColors = ['#000000', '#666666', '#FF0000', '#FFFF00', '#0000FF']
export const backgroundColors = ['#FFD800', '#EE82EE', '#00FFFF', '#FF5E5E']

/** Placeholders that the user can insert into a text, such as "#电话#". */
export const placeholders = [
  { title: '添加微信号', word: '微信号' },
  { title: '添加微信二维码', word: '二维码' },
  { title: '添加电话', word: '电话' },
  { title: '添加QQ号', word: 'qq' },
  { title: '添加昵称', word: '昵称' },
  { title: '添加城市', word: '城市' },
  { title: '添加性别', word: '性别' },
]

export const emojis = [...'😄😷😂😝😳😱😔😒😉😎😭😍😘🤔😕🙃🤑😲🙄😤😴🤓😡😑😮🤒🤮']
