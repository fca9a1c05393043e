/*
 * Reads the mails sent for deals and the engagement figures of deals, and turns the columns of
 * both tables into the app's own field names. The mails of one deal or one contact are read up to
 * the newest 200, while the engagement of a workspace is read range by range. A contact's figures
 * are worked out here from the mails; those of a deal come ready from their own table. Each query
 * names the table of the mails as its source, also where it reads the engagement.
 */
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { type Contact, percentOf } from '#lib/deals/deal.ts'
import type { DealEngagement, EmailSend } from '#lib/deals/engagement.ts'

const toSend = (row: Row<'dealwright_email_sends'>): EmailSend => ({
  id: row.id,
  dealId: row.deal_id,
  toEmail: row.to_email,
  subject: row.subject,
  templateName: row.template_name,
  status: row.status,
  error: row.error,
  sentAt: row.sent_at,
  opens: row.opens,
  clicks: row.clicks,
  replies: row.replies,
  lastOpenAt: row.last_open_at,
})

/** A deal's mails, the newest first. */
export const dealSends = (dealId: string, isLive: boolean) =>
  tableQuery<EmailSend[]>({
    key: ['dealwright-email-sends', dealId],
    tables: ['dealwright_email_sends'],
    enabled: isLive,
    read: async (signal) =>
      (
        dataOf(
          await supabase
            .from('dealwright_email_sends')
            .select()
            .eq('deal_id', dealId)
            .order('sent_at', { ascending: false })
            .limit(200)
            .abortSignal(signal),
        ) ?? []
      ).map(toSend),
  })

const toEngagement = (row: Row<'dealwright_deal_engagement'>): DealEngagement => ({
  score: row.score,
  emailsSent: row.emails_sent,
  emailsOpened: row.emails_opened,
  emailsClicked: row.emails_clicked,
  emailsReplied: row.emails_replied,
  lastOpenAt: row.last_open_at,
  lastClickAt: row.last_click_at,
  lastReplyAt: row.last_reply_at,
})

/** Of every deal that got mails, by its id. */
export const allEngagement = (workspaceId: string | undefined) =>
  tableQuery<ReadonlyMap<string, DealEngagement>>({
    key: ['dealwright-all-engagement', workspaceId ?? null],
    tables: ['dealwright_email_sends'],
    enabled: workspaceId !== undefined,
    read: async (signal) => {
      // The order by deal_id gives the ranges a fixed sequence. Without it, a row could turn up in
      // two of them or in none.
      const rows = await readAll((from, to) =>
        supabase
          .from('dealwright_deal_engagement')
          .select()
          .eq('workspace_id', workspaceId ?? '')
          .gt('emails_sent', 0)
          .order('deal_id')
          .range(from, to)
          .abortSignal(signal),
      )
      return new Map(rows.map((row) => [row.deal_id, toEngagement(row)]))
    },
  })

/**
 * Null means that there is no row for the deal, which is not the same as figures of zero.
 */
export const dealEngagement = (dealId: string, isLive: boolean) =>
  tableQuery<DealEngagement | null>({
    key: ['dealwright-deal-engagement', dealId],
    tables: ['dealwright_email_sends'],
    enabled: isLive,
    read: async (signal) => {
      // With maybeSingle, a missing row comes as null and not as an error; more than one row would
      // be an error.
      const row = dataOf(
        await supabase
          .from('dealwright_deal_engagement')
          .select()
          .eq('deal_id', dealId)
          .abortSignal(signal)
          .maybeSingle(),
      )
      return row && toEngagement(row)
    },
  })

/**
 * Null stands for a figure that could not be counted, 0 for one that was counted and came to
 * nothing.
 */
const isCounted = (figure: number | null): figure is number => figure !== null

/** What a contact does with their mails. A rate counts only mails whose opens could be counted. */
export function summarizeSends(sends: readonly Pick<EmailSend, 'opens' | 'clicks' | 'replies'>[]) {
  const rate = (field: 'opens' | 'clicks') => {
    // Opens of 2, 0, null and 1 leave three counted mails, two of them opened, so the rate is
    // percentOf(2, 3). Several opens of one mail count once. Where nothing could be counted, the
    // rate is undefined and not zero.
    const counted = sends.map((send) => send[field]).filter(isCounted)
    return counted.length ? percentOf(counted.filter(Boolean).length, counted.length) : undefined
  }
  // This adds up the replies, not the mails that were answered: 2, 0 and null give 2. With nothing
  // but nulls, or no mails, the sum is undefined.
  const replies = sends.map((send) => send.replies).filter(isCounted)
  return {
    sent: sends.length,
    openRate: rate('opens'),
    clickRate: rate('clicks'),
    replied: replies.length ? replies.reduce((sum, count) => sum + count, 0) : undefined,
  }
}

/** By the contact, so that it holds after a corrected address and after a merge. */
export const contactMail = (workspaceId: string | undefined, { id }: Pick<Contact, 'id'>) =>
  tableQuery({
    key: ['dealwright-contact-email-engagement', id],
    tables: ['dealwright_email_sends'],
    enabled: workspaceId !== undefined,
    read: async (signal) => {
      // The limit holds for the summary too: sent is at most 200, and the rates describe the
      // newest mails. The first five are the latest because of the order asked for here.
      const sends = (
        dataOf(
          await supabase
            .from('dealwright_email_sends')
            .select()
            .eq('contact_id', id)
            .order('sent_at', { ascending: false })
            .limit(200)
            .abortSignal(signal),
        ) ?? []
      ).map(toSend)
      return { ...summarizeSends(sends), recent: sends.slice(0, 5) }
    },
  })
