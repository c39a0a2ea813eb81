const list = (...lines: string[]) => `<ul>${lines.map(line => `<li>${line}</li>`).join('')}</ul>`
const part = (title: string, ...lines: string[]) => `<h3>${title}</h3>${list(...lines)}`

/** Text templates of a new company. `businessType` is their purpose. */
export const companyTemplates = [
  {
    name: '周工作汇报',
    businessType: 0,
    classify: 1,
    content:
      part('本周完成', '事项、结果和数据') +
      part('遇到的问题', '问题与需要的支持') +
      part('下周计划', '事项与完成时间'),
  },
  {
    name: '项目阶段汇报',
    businessType: 0,
    classify: 2,
    content:
      part('目标与进度', '阶段目标', '已完成的里程碑') +
      part('风险', '风险与应对') +
      part('下一阶段', '计划'),
  },
  {
    name: '新员工入职须知',
    businessType: 1,
    classify: 1,
    content: part('第一天', '领取设备和工牌', '开通账号') + part('第一周', '认识团队', '熟悉制度与流程'),
  },
  {
    name: '岗位说明书',
    businessType: 2,
    classify: 4,
    content:
      part('岗位职责', '主要工作') + part('任职要求', '经验与技能') + part('汇报关系', '上级与协作部门'),
  },
  {
    name: '年度职业发展规划',
    businessType: 3,
    classify: 3,
    content: part('现状', '优势与不足') + part('年度目标', '目标与衡量标准') + part('行动计划', '事项与时间'),
  },
  {
    name: '季度绩效与薪酬计划',
    businessType: 4,
    classify: 2,
    content: part('绩效目标', '指标与权重') + part('薪酬构成', '基本工资', '绩效奖金'),
  },
  {
    name: '个人学习计划',
    businessType: 5,
    classify: 3,
    content:
      part('学习目标', '想掌握的内容') + part('安排', '资料与每周时间') + part('检验', '如何验证学习成果'),
  },
  {
    name: '问题处理工单',
    businessType: 6,
    classify: 1,
    content: part('问题描述', '现象与影响范围') + part('处理要求', '完成标准', '期望时间'),
  },
] as const

/** For all companies. */
export const communityTemplates = [
  {
    name: '销售周报',
    businessType: 0,
    industryName: '批发和零售业',
    content: part('业绩', '新签金额', '回款金额') + part('重点客户', '进展与下一步'),
  },
  {
    name: '版本发布总结',
    businessType: 0,
    industryName: '软件和信息技术服务',
    content:
      part('发布内容', '新功能', '修复') +
      part('质量', '问题数与处理时间') +
      part('改进', '下次做得更好的事'),
  },
  {
    name: '门店员工入职须知',
    businessType: 1,
    industryName: '批发和零售业',
    content: part('到岗准备', '着装与仪容', '排班方式') + part('服务规范', '接待与收银流程'),
  },
  {
    name: '设备报修工单',
    businessType: 6,
    industryName: '制造业',
    content: part('设备', '编号与位置') + part('故障', '现象与发生时间') + part('要求', '恢复时间'),
  },
]
