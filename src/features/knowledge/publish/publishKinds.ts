import { addKnowledge, addSpaceKnowledge, editKnowledge, editSpaceKnowledge } from '@/api/knowledge'
import { getDeptList } from '@/api/people'
import type { DepartmentNode } from '@/api/records/people'
import type { ServerResponse } from '@/api/request'
import {
  addUniversityArticleApi,
  editUniversityArticleApi,
  universityPermissionsEditApi,
} from '@/api/university'
import { loadClassTypes } from '@/features/university/classroom/classTypes'
import { useOrganizationStore } from '@/stores/organization'
import { articleKinds, type ArticleKind } from '../article/articles'
import { loadArticleTypes, loadSpaceTypes, type TypeNode } from '../home/articleTypes'
import type { ArticleBody } from './articleForm'

/** Audience of an article. */
interface Scope {
  value: number
  label: string
  /** Colleagues, departments or companies that have to be chosen for this scope. */
  chosen?: { field: 'authorizedUser' | 'deptCode'; label: string; placeholder?: string; isGroups?: boolean }
}

/** How the form differs between kinds of articles. */
export interface PublishKind extends ArticleKind {
  title: string
  tabs: { value: string; label: string }[]
  typeLabel: string
  loadTypes: (spaceId: string) => Promise<TypeNode[] | undefined>
  /** The first level of the type tree has industries, which can't be chosen. */
  hasIndustries?: boolean
  scopeLabel?: string
  scopes: Scope[]
  /** Loads the departments or companies to choose from. */
  loadGroups?: () => Promise<TypeNode[] | undefined>
  /** Whether some colleagues can be required to read or comment. */
  hasRequiredReaders?: boolean
  save: (body: ArticleBody & { spaceId: string }, id?: string) => Promise<ServerResponse<string> | undefined>
  successMessage: string
}

const tabs = [
  { value: '0', label: '文章' },
  { value: '1', label: '视频' },
]

const departmentNodes = (departments: readonly DepartmentNode[] = []): TypeNode[] =>
  departments.map(({ deptCode, deptName, deptInfo }) => ({
    id: deptCode,
    name: deptName,
    child: departmentNodes(deptInfo),
  }))

const knowledge: PublishKind = {
  ...articleKinds.knowledge,
  title: '发布文章',
  tabs: [...tabs, { value: '2', label: '内部论坛' }],
  typeLabel: '标签类别',
  loadTypes: loadArticleTypes,
  scopeLabel: '适用范围',
  scopes: [
    { value: 1, label: '所有人可见(新进人员可见)' },
    {
      value: 4,
      label: '部门共享(新进人员可见)',
      chosen: { field: 'deptCode', label: '共享部门', placeholder: '请选择部门', isGroups: true },
    },
    { value: 2, label: '指定授权', chosen: { field: 'authorizedUser', label: '授权用户' } },
    { value: 3, label: '私有' },
  ],
  async loadGroups() {
    const answer = await getDeptList()
    return answer && departmentNodes(answer.data)
  },
  hasRequiredReaders: true,
  save: (body, repositoryId) =>
    repositoryId ? editKnowledge({ ...body, repositoryId }) : addKnowledge(body),
  successMessage: '操作成功,等待系统审核~',
}

const space: PublishKind = {
  ...articleKinds.space,
  title: '发布空间文章',
  tabs,
  typeLabel: '标签类别',
  loadTypes: loadSpaceTypes,
  scopes: [],
  save: (body, repositoryId) =>
    repositoryId ? editSpaceKnowledge({ ...body, repositoryId }) : addSpaceKnowledge(body),
  successMessage: '添加成功',
}

const university: PublishKind = {
  ...articleKinds.university,
  title: '发布文章',
  tabs,
  typeLabel: '行业类别',
  loadTypes: () => loadClassTypes(({ universityTypeId }) => universityTypeId),
  hasIndustries: true,
  scopeLabel: '可见范围',
  scopes: [
    { value: 1, label: '全部可见' },
    { value: 2, label: '公司可见', chosen: { field: 'authorizedUser', label: '可见公司', isGroups: true } },
    { value: 3, label: '个人可见', chosen: { field: 'authorizedUser', label: '可见个人' } },
  ],
  async loadGroups() {
    const companies = await useOrganizationStore().fetchOrganizationList()
    return companies?.map(({ id, name }) => ({ id, name }))
  },
  async save(body, id) {
    const answer = await (id
      ? editUniversityArticleApi({ ...body, universityId: id })
      : addUniversityArticleApi(body))
    const { scope: type, authorizedUser } = body
    if (answer && body.status)
      void universityPermissionsEditApi({
        universityId: answer.data,
        type: type as 1 | 2 | 3,
        companyIds: type === 2 ? authorizedUser : [],
        userIds: type === 3 ? authorizedUser : [],
      })
    return answer
  },
  successMessage: '操作成功',
}

export const publishKinds = [knowledge, space, university]
