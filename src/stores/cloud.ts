import { defineStore } from 'pinia'
import { pinia } from './session'

/** Where the cloud folder page opens: an area and, below its top level, a folder. */
export interface CloudParams {
  type?: number
  parentPkid?: string | number
  pId?: number
}

const cloudStore = defineStore('cloud', {
  state: () => ({ cloudParams: {} as CloudParams }),
  actions: {
    openCloud(params: CloudParams) {
      this.cloudParams = params
    },
  },
})

export const useCloudStore = () => cloudStore(pinia)
