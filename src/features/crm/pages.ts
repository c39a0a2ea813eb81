import type { PageRecord } from '@/app/navigation/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/custom_packages/list/index',
    title: '客户列表',
    component: () => import('./customers/CustomersPage.vue'),
  },
  {
    path: '/custom_packages/details/index',
    title: '客户信息',
    component: () => import('./customers/CustomerPage.vue'),
  },
  {
    path: '/custom_packages/add/index',
    title: '新增客户',
    component: () => import('./customers/CustomerForm.vue'),
  },
  {
    path: '/custom_packages/orderMange/index',
    title: '订单管理',
    component: () => import('./orders/OrdersPage.vue'),
  },
  {
    path: '/custom_packages/visitPlan/index',
    title: '拜访计划',
    component: () => import('./visits/VisitPlanPage.vue'),
  },
  {
    path: '/custom_packages/visitPlan/info',
    title: '拜访详情',
    component: () => import('./visits/VisitInfo.vue'),
  },
  {
    path: '/custom_packages/productCenter/index',
    title: '产品中心',
    component: () => import('./products/ProductCenterPage.vue'),
  },
  {
    path: '/custom_packages/serviceCenter/index',
    title: '服务中心',
    component: () => import('./intentions/ServiceCenterPage.vue'),
  },
  {
    path: '/custom_packages/contractMange/index',
    title: '合同管理',
    component: () => import('./contracts/ContractsPage.vue'),
  },
  {
    path: '/custom_packages/contractMange/contractComponents/relevantPage',
    title: '合同管理',
    component: () => import('./contracts/ContractForm.vue'),
  },
  {
    path: '/custom_packages/quotationMange/index',
    title: '报价管理',
    component: () => import('./quotations/QuotationsPage.vue'),
  },
  {
    path: '/custom_packages/statistic/index',
    title: '统计分析',
    component: () => import('./statistics/StatisticsPage.vue'),
  },
]
