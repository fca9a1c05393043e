import type { TestBackend, TestUser } from './backend.ts'

/** A mail as the reader of mailboxes hands it over, of which a test says only what matters. */
export const mailHead = (uid: number, more: object = {}) => ({
  uid,
  mail_id: `<${uid}@here.example>`,
  answers: [] as string[],
  subject: `Mail ${uid}`,
  from_email: 'zoe@x.example',
  from_name: 'Zoe',
  to: [{ email: 'ann@example.com', name: '' }],
  cc: [],
  bcc: [],
  reply_to: [],
  sent_at: new Date(Date.now() - 86_400_000 + uid * 60_000).toISOString(),
  snippet: null,
  body_text: null as string | null,
  attachments: [],
  size_bytes: 1000,
  is_read: false,
  is_starred: false,
  is_automatic: false,
  is_urgent: false,
  is_forwarded: false,
  is_private: false,
  category: null,
  leave_link: null,
  ...more,
})

/** A mailbox that somebody connected, without a server behind it. */
export async function connectMailbox(
  { service }: TestBackend,
  { id: user_id, email: address }: TestUser,
) {
  const connection = await service
    .from('connected_accounts')
    .insert({ user_id, app: 'postara', provider: 'imap', address })
    .select('id')
    .single()
    .throwOnError()
  const { data: accountId } = await service
    .rpc('postara_keep_account', { p_connection_id: connection.data.id })
    .throwOnError()
  const { data: folders } = await service
    .rpc('postara_keep_folders', {
      p_account_id: accountId,
      p_folders: [
        { path: 'INBOX', name: 'Inbox', role: 'inbox' },
        { path: 'Sent', name: 'Sent', role: 'sent' },
        { path: 'Trash', name: 'Trash', role: 'trash' },
        { path: 'Junk', name: 'Junk', role: 'junk' },
        { path: 'Clients', name: 'Clients', role: null },
      ],
    })
    .throwOnError()
  const folder = (path: string) => folders.find((each) => each.path === path)!.id
  /** Mails come in, as new ones unless said otherwise. */
  const store = async (mails: object[], path = 'INBOX', isNew = true) =>
    (
      await service
        .rpc('postara_store', {
          p_folder_id: folder(path),
          p_mails: mails as never,
          p_place: {},
          p_is_new: isNew,
        })
        .throwOnError()
    ).data
  return { accountId, folder, store }
}
