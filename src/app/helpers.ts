/** The common helpers in one place. The first screen imports from the files themselves. */
export * from './dates'
export * from './fileNames'
export * from './timing'
export * from './values'
