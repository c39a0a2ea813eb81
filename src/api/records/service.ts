/** The newest version of the app for one system. */
export interface AppVersion {
  version: string
}

export interface MiniProgram {
  appId: string
}

export interface ServiceProvider {
  id: string
  name: string
}
