type Run = (sql: string, ...values: string[]) => unknown

/**
 * Which records and messages mention an uploaded file. `place` is the id of the record or message. People who may
 * read one of them may open the file.
 */
export const fileReferencesTable =
  'create table if not exists file_places (file text, place text, primary key (file, place)) without rowid'

/** Matches the path of an uploaded file. The first group is its name without the extension, which can't be guessed. */
const fileNamePattern = /files\/([\w-]+)/g

export function addFileReferences(run: Run, referrerId: string, text: string) {
  for (const [, fileName] of text.matchAll(fileNamePattern))
    run('insert or ignore into file_places (file, place) values (?, ?)', fileName, referrerId)
}

export const storedName = (path: string) => [...path.matchAll(fileNamePattern)][0]?.[1] ?? ''
