/*
 * Reads and writes the helpdesk's setup: mailbox, surveys and public desk. One query gathers the
 * three tables into a Setup, and each change goes through write, naming the table it touches.
 * Supabase reports a failure in its result and doesn't throw, so the results are passed through
 * dataOf, including those whose data isn't needed.
 */
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'

/**
 * Leaves the password out, to match the columns that setupOf selects by name. A new column that
 * pages need must be added to that list as well.
 */
export type Mailbox = Omit<Row<'assistra_mailboxes'>, 'password'>

interface Setup {
  mailbox: Mailbox | null
  hasSurveys: boolean
  /** The way to the public desk, while it is open. */
  desk: { id: string; token: string; isActive: boolean } | null
}

const tables = ['assistra_mailboxes', 'assistra_settings', 'assistra_outside_links'] as const

export const setupOf = (workspaceId: string | undefined) =>
  tableQuery<Setup>({
    key: ['assistra-setup', workspaceId ?? null],
    tables: [...tables],
    enabled: Boolean(workspaceId),
    // The three reads don't depend on one another, so they run together. With maybeSingle a
    // missing row gives null and not an error, as a new workspace may have none of them.
    read: async () => {
      const id = workspaceId ?? ''
      const [mailbox, settings, desk] = await Promise.all([
        supabase
          .from('assistra_mailboxes')
          .select(
            'id, workspace_id, address, host, port, username, validity, last_uid, read_at, failed_since, error, created_at',
          )
          .eq('workspace_id', id)
          .maybeSingle(),
        supabase.from('assistra_settings').select().eq('workspace_id', id).maybeSingle(),
        supabase
          .from('assistra_outside_links')
          .select()
          .match({ workspace_id: id, kind: 'desk' })
          .maybeSingle(),
      ])
      const link = dataOf(desk)
      // No settings row means that no surveys are sent.
      return {
        mailbox: dataOf(mailbox),
        hasSurveys: dataOf(settings)?.has_surveys ?? false,
        desk: link && { id: link.id, token: link.token, isActive: link.is_active },
      }
    },
  })

export interface MailboxForm {
  address: string
  host: string
  port: number
  username: string
  /**
   * Absent when the user left the field empty.
   */
  password?: string
}

export const saveMailbox = (workspaceId: string, mailbox: MailboxForm) =>
  write({
    run: () => callFunction('assistra-mailbox', { workspaceId, mailbox }),
    changes: ['assistra_mailboxes'],
    success: 'Mail to this address becomes tickets from now on',
  })

export const removeMailbox = (id: string) =>
  write({
    run: async () => void dataOf(await supabase.from('assistra_mailboxes').delete().eq('id', id)),
    changes: ['assistra_mailboxes'],
    success: 'The mailbox is no longer read',
  })

export const switchSurveys = (workspace_id: string, has_surveys: boolean) =>
  write({
    // The upsert creates the settings row at the first switch and updates it later.
    run: async () =>
      void dataOf(await supabase.from('assistra_settings').upsert({ workspace_id, has_surveys })),
    changes: ['assistra_settings'],
    success: has_surveys
      ? 'Customers are asked an hour after their ticket is solved'
      : 'Nobody is asked any more',
  })

export const openDesk = (workspace_id: string, desk: Setup['desk'], isActive: boolean) =>
  write({
    run: async () => {
      // Builds no request yet; one goes out when the chosen update or insert is awaited. The first
      // opening inserts a row, whose is_active takes the column's default. Later switches flip the
      // flag on that same row.
      const links = supabase.from('assistra_outside_links')
      dataOf(
        await (desk
          ? links.update({ is_active: isActive }).eq('id', desk.id)
          : links.insert({ workspace_id, kind: 'desk' })),
      )
    },
    changes: ['assistra_outside_links'],
  })
