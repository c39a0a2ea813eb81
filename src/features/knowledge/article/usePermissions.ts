import { ref } from 'vue'
import { getKnowledgeQueryPermissions } from '@/api/knowledge'

/** The user's rights in the knowledge base, for `checkPermissions`. None until the server has said so. */
export function usePermissions() {
  const permissions = ref(0)
  async function load() {
    const answer = await getKnowledgeQueryPermissions()
    permissions.value = answer?.data.isPermissions ?? 0
  }
  void load()
  return permissions
}
