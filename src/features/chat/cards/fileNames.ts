/** Records use both names for folders. */
export const isFolder = (fileType?: string) => fileType === 'list' || fileType === 'polder'

const maxNameLength = 30

/** Removes the middle of a long name, so that the extension stays readable. */
export const shortenFileName = (name = '') =>
  name.length > maxNameLength ? `${name.slice(0, 10)}···${name.slice(-8)}` : name
