/** What each part of the library gets. */
export interface LibraryTabProps {
  /** Opens a template in the composer, with one of its panels such as "review". */
  onOpen: (templateId: string, panel?: string) => void
  /** What follows the tab in the address, such as a run's id. */
  detail: string
  /** Opens something within the tab. */
  onShow: (detail: string) => void
}
