/** A text to start with. `information` is JSON text whose `content` is the HTML. */
export interface CompanyTemplate {
  id: string
  name: string
  /** Who it is for: 1 company, 2 department, 3 persons, 4 post, 5 private. */
  classify: 1 | 2 | 3 | 4 | 5
  information: string
}

export interface CommunityTemplate {
  templateCommunityId: string
  templateName: string
  industryName: string
  information: string
}
