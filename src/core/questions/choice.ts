/** One of several answers. */
export interface Choice {
  /** The author's own text, which the answer holds, in whatever language it is shown. */
  id: string
  label: string
  image?: string
}
