import { expect, it } from 'vitest'
import { openCompany } from '../testing'
import { exactAddress } from './places'

const { as } = await openCompany()

it.each([
  [
    '39.9101',
    '116.4037',
    { province: '北京市', city: '', district: '东城区', poiName: '39.91010,116.40370' },
  ],
  ['23.13', '113.27', { province: '广东省', city: '广州市', district: '' }],
  ['0', '0', { province: '', city: '', district: '', poiName: '0.00000,0.00000' }],
])('names the surroundings of %s, %s', async (latitude, longitude, address) => {
  const { data } = await as('linxm').get(`/places/address?latitude=${latitude}&longitude=${longitude}`)
  expect(data).toMatchObject(address)
})

it('refuses what is no position', async () => {
  for (const query of ['', '?latitude=91&longitude=0', '?latitude=x&longitude=1'])
    expect(await as('linxm').get(`/places/address${query}`)).toMatchObject({ code: 1001 })
})

it('reads the answer of the map service, with its empty lists for empty texts', () => {
  const answer = {
    status: '1',
    regeocode: {
      addressComponent: {
        province: '北京市',
        city: [],
        district: '朝阳区',
        streetNumber: { street: '阜通东大街', number: '6号' },
      },
      pois: [{ name: '方恒国际中心' }, { name: '其他' }],
    },
  }
  expect(exactAddress(answer)).toEqual({
    province: '北京市',
    city: '',
    district: '朝阳区',
    street: '阜通东大街',
    streetNum: '6号',
    poiName: '方恒国际中心',
  })
})
