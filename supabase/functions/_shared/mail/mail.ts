/** Kinds of letters that the console can switch off, and the one that nothing keeps back. */
export type MailEvent =
  | 'password_set'
  | 'page_shared'
  | 'meeting_reminder'
  | 'booking_confirmed'
  | 'booking_cancelled'
  | 'user_invited'
  | 'password_reset'
  | 'welcome_email'
  | 'weekly_digest'

export interface Mail {
  /** One address. */
  to: string
  event?: MailEvent
  /** As the mail settings of the console have it. */
  fromName?: string
  /** Whose letter it is; without one, as the mail settings of the console have it. */
  replyTo?: string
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
export const toOne = ({ to, event: _, fromName: __, ...mail }: Mail) => ({
  ...mail,
  to: { name: '', address: to },
})
