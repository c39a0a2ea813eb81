type Run = (sql: string, ...values: string[]) => unknown

/** Where uploaded files stand, by the ids of records and messages: whoever may read one of these may open the file. */
export const filePlaces =
  'create table if not exists file_places (file text, place text, primary key (file, place)) without rowid'

/** A stored name without its ending. Nobody guesses it: whoever can write it down has the file already. */
const stored = /files\/([\w-]+)/g

/** Notes the files in what is saved. */
export function noteFiles(run: Run, place: string, text: string) {
  for (const [, file] of text.matchAll(stored))
    run('insert or ignore into file_places (file, place) values (?, ?)', file, place)
}

export const storedName = (path: string) => [...path.matchAll(stored)][0]?.[1] ?? ''
