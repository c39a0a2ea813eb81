import { ref } from 'vue'
import { getKnowledgeQueryPermissions } from '@/api/knowledge'

/** The user's permissions in the knowledge base, for `checkPermissions`. None until they are loaded. */
export function usePermissions() {
  const permissions = ref(0)
  async function load() {
    const answer = await getKnowledgeQueryPermissions()
    permissions.value = answer?.data.isPermissions ?? 0
  }
  void load()
  return permissions
}
