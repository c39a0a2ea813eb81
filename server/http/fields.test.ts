import { expect, it } from 'vitest'
import { files, paths, storedPath } from './fields'

const name = 'b96568939d2131fabf1ebc8a2310313f_10x10.png'

it.each([
  [`/files/${name}`, `/files/${name}`],
  [`files/${name}/报价(1).pdf`, `/files/${name}/报价(1).pdf`],
  [`https://office.example:5180/files/${name}`, `/files/${name}`],
  ['/folders/1024', '/folders/1024'],
  [`https://elsewhere.example/${name}`, undefined],
  [`//elsewhere.example/files/${name}`, undefined],
  [`/\\elsewhere.example/files/${name}`, undefined],
  [`javascript:alert(1)//files/${name}`, undefined],
  ['/files/../company.db', undefined],
  ['/api/session/1', undefined],
])('%s is stored as %s', (address, path) => expect(storedPath.safeParse(address).data).toBe(path))

it('accepts lists of files as forms send them', () => {
  const file = { name: '合同.pdf', url: `http://office.example/files/${name}`, defaultUrl: true }
  const [stored] = JSON.parse(files.parse(JSON.stringify([file])))
  expect(stored).toMatchObject({ name: '合同.pdf', url: `/files/${name}` })
  expect(stored).not.toHaveProperty('defaultUrl')
  expect(files.parse('[]')).toBe('')
  const many = (name: string) => JSON.stringify(Array(500).fill({ ...file, name }))
  expect(files.safeParse(many('合同'.repeat(20))).success).toBe(true)
  expect(files.safeParse(many('合同'.repeat(150))).error?.issues[0].message).toBe('附件过多，请删减后重试')
  expect(files.safeParse('[{"name":"a","url":"https://elsewhere.example/a.png"}]').success).toBe(false)
  expect(paths.parse(`/files/${name},files/${name}/a.png`)).toBe(`/files/${name},/files/${name}/a.png`)
  expect(paths.safeParse(`/files/${name},https://elsewhere.example/a.png`).success).toBe(false)
})
