import { expect, it } from 'vitest'
import { openCompany } from '../testing'
import { parseAddress, parseFoundPlaces, parseNearbyPlaces } from './places'

const { as } = await openCompany()

it.each([
  [
    '39.9101',
    '116.4037',
    { province: '北京市', city: '', district: '东城区', poiName: '39.91010,116.40370' },
  ],
  ['23.13', '113.27', { province: '广东省', city: '广州市', district: '' }],
  ['0', '0', { province: '', city: '', district: '', poiName: '0.00000,0.00000' }],
])('returns a rough address for %s, %s', async (latitude, longitude, address) => {
  const { data } = await as('linxm').get(`/places/address?latitude=${latitude}&longitude=${longitude}`)
  expect(data).toMatchObject(address)
})

it('refuses invalid positions', async () => {
  for (const query of ['', '?latitude=91&longitude=0', '?latitude=x&longitude=1'])
    expect(await as('linxm').get(`/places/address${query}`)).toMatchObject({ code: 1001 })
})

it('reads a response of the map service with empty lists instead of empty texts', () => {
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
  expect(parseAddress(answer)).toEqual({
    province: '北京市',
    city: '',
    district: '朝阳区',
    street: '阜通东大街',
    streetNum: '6号',
    poiName: '方恒国际中心',
  })
})

it('finds cities by name, and reads the places in responses of the map service', async () => {
  const here = { latitude: 30.25, longitude: 120.16 }
  const find = async (text: string) =>
    (await as('linxm').get(`/places/search?${new URLSearchParams({ text, latitude: '0', longitude: '0' })}`))
      .data
  expect(await find(' 杭州 ')).toMatchObject([{ name: '杭州市', address: '浙江省杭州市' }])
  expect(await find('没有')).toEqual([])
  expect((await as('linxm').get('/places/near?latitude=30.25&longitude=120.16')).data).toEqual([
    { name: '', address: '浙江省杭州市', ...here },
  ])

  const cafe = { name: '湖畔咖啡', address: '湖滨路 1 号', location: '120.161,30.251' }
  const line = { name: '7路', address: [], location: [] }
  const regeocode = {
    formatted_address: '浙江省杭州市上城区湖滨街道',
    addressComponent: { province: '浙江省', city: '杭州市', district: '上城区', streetNumber: {} },
    pois: [cafe, line],
  }
  const found = { name: '湖畔咖啡', latitude: 30.251, longitude: 120.161 }
  expect(parseNearbyPlaces({ regeocode }, here)).toEqual([
    { name: '', address: '浙江省杭州市上城区湖滨街道', ...here },
    { ...found, address: '浙江省杭州市上城区湖滨路 1 号' },
  ])
  expect(parseFoundPlaces({ tips: [{ ...cafe, district: '杭州市上城区', address: [] }, line] })).toEqual([
    { ...found, address: '杭州市上城区湖畔咖啡' },
  ])
})
