/** Parcels that the app can track, with the latest step first. */
export const sampleParcels = [
  {
    logisticCode: 'SF1390000000001',
    state: 3,
    data: [
      { context: '您的快件已签收，签收人：前台', time: '2026-12-21 10:26:14' },
      { context: '快件正在派送途中，请保持电话畅通', time: '2026-12-21 08:12:40' },
      { context: '快件到达【上海浦东集散中心】', time: '2026-12-20 23:41:05' },
      { context: '快件已揽收', time: '2026-12-20 16:30:22' },
    ],
  },
  {
    logisticCode: 'YT1390000000002',
    state: 0,
    data: [
      { context: '快件离开【杭州转运中心】，下一站【上海转运中心】', time: '2026-12-22 02:15:37' },
      { context: '快件已揽收', time: '2026-12-21 18:04:11' },
    ],
  },
]
