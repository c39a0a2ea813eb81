import { wait } from '../timing'

/** Loads code that the app needs while it is open. If a bad connection loses one of its files, tries again. */
export async function retryUntilLoaded<Module>(load: () => Promise<Module>): Promise<Module> {
  for (;;)
    try {
      return await load()
    } catch (error) {
      console.error(error)
      await wait(3000)
    }
}
