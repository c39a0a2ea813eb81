/** Fixed content for the pages of votes, meetings and activities of groups, which aren't stored yet. */
export const names = ['何知秋', '许嘉言', '沈一帆', '顾明舟', '叶安然', '程子墨', '陆云川', '苏予希']

export const sampleTime = '2022-02-02 22:22:22'

export const activityText =
  '本次团建安排在月底的周末，地点和活动由大家投票决定。请每位同事在截止之前选择方便的日期和喜欢的项目，欢迎在群里补充想法。'
export const voteText = `${activityText}费用由公司统一承担，家属可以一起参加。投票结束后行政同事会公布结果，并提前一周通知集合的时间和地点。如果当天有事不能参加，请告诉自己的部门负责人，方便我们准备车辆、午餐和保险。也谢谢大家的配合和支持！`
