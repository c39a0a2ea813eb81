import { defineStore } from 'pinia'
import { pinia } from './session'

/** The approval chosen for a link field of an approval form. */
export interface ExamineInfo {
  name: string
  id: string
  labelId: string
}

const examineStore = defineStore('examine', {
  state: () => ({ examineInfo: {} as Partial<ExamineInfo> }),
  actions: {
    SET_EXAMINEINFO(info: ExamineInfo) {
      this.examineInfo = info
    },
  },
})

export const useExamineStore = () => examineStore(pinia)
