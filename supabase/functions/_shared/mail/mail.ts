export interface Mail {
  /** One address. */
  to: string
  subject: string
  html: string
  text: string
  attachments?: {
    filename: string
    contentType: string
    /** In base64, since it goes from thread to thread. */
    content: string
    encoding: 'base64'
    /** The name by which the page shows it as a picture: "cid:…". */
    cid?: string
  }[]
}

/** As the mail library takes it. It would send to everyone in a text with several addresses. */
export const toOne = ({ to, ...mail }: Mail) => ({ ...mail, to: { name: '', address: to } })
