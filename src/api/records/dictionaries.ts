/** One value of a list that the company keeps, with the text that stands for it. */
export interface DictionaryEntry {
  dictLabel: string
  dictValue: string
  dictCode: number
}
