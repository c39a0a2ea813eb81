/** A text template. `information` is JSON text, with the HTML in `content`. */
export interface CompanyTemplate {
  id: string
  name: string
  /** Audience: 1 company, 2 department, 3 people, 4 job title, 5 private. */
  classify: 1 | 2 | 3 | 4 | 5
  information: string
}

export interface CommunityTemplate {
  templateCommunityId: string
  templateName: string
  industryName: string
  information: string
}
