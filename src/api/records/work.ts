/** Marks a business record as a key item. */
export interface EmphasisForm {
  title?: string
  priority?: number
}

export interface KeyItem extends EmphasisForm {
  id: string
  status: number
}

/** A reminder that comes back. */
export interface PeriodicTask {
  id: string
  /** 1 while it runs. */
  status: 0 | 1
  /** JSON text of the attached files. */
  annex?: string
}

export interface RemindedUser {
  id: string
  userId: string
}
