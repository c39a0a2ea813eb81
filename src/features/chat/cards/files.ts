/** Folders are called by either name. */
export const isFolder = (fileType?: string) => fileType === 'list' || fileType === 'polder'

const longestName = 30

/** A long name without its middle, so that the extension can be read. */
export const showName = (name = '') =>
  name.length > longestName ? `${name.slice(0, 10)}···${name.slice(-8)}` : name
