import type { Viewer } from '@/api/records/knowledge'
import { showOverlay } from '@/app/navigation/overlay'
import ViewerList from './ViewerList.vue'

/**
 * Shows who has liked (1), saved (2) or seen (3) something. `load` returns `undefined` after a failure, and may
 * return only the latest people out of `total`.
 */
export const showViewerList = (type: 1 | 2 | 3, load: () => Promise<Viewer[] | undefined>, total?: number) =>
  void showOverlay(ViewerList, { type, load, total })
