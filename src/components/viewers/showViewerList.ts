import type { Viewer } from '@/api/records/knowledge'
import { showOverlay } from '@/app/navigation/overlay'
import ViewerList from './ViewerList.vue'

/**
 * Shows who likes (1), keeps (2) or has seen (3) something. `load` yields nothing after a failure; of many it may
 * have the latest only, of `total`.
 */
export const showViewerList = (type: 1 | 2 | 3, load: () => Promise<Viewer[] | undefined>, total?: number) =>
  void showOverlay(ViewerList, { type, load, total })
