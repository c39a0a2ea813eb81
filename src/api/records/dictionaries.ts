/** An option in one of the server's dictionaries, such as "job_tag". */
export interface DictionaryEntry {
  dictLabel: string
  dictValue: string
  dictCode: number
}
