/*
 * Holds what helps agents answer tickets: canned responses, macros, ticket templates and scheduled
 * replies. The first three are record lists with a hook each, and their use counts or effects are
 * left to database functions. Scheduled replies have their own live query per ticket; a row is
 * inserted under an id the caller chooses, shows as pending or failed, and leaves the list once it
 * has another status.
 */
import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { useHelpdesk } from './desk.ts'
import { storedOnce } from './messages.ts'

export type CannedResponse = Row<'assistra_canned_responses'>
export type Macro = Row<'assistra_macros'>
export type TicketTemplate = Row<'assistra_ticket_templates'>

/** Counted by the database, so that two uses at the same moment are two. */
const countUse = (table: 'assistra_canned_responses' | 'assistra_ticket_templates', id: string) =>
  write({
    // The call sends no count, just which row was used. Adding one to a count loaded in the window
    // would lose a use whenever two people start from the same number.
    run: () => callDatabase('assistra_count_use', { p_table: table, p_id: id }),
    changes: [table],
    failure: false,
  })

/**
 * Most used first, so counting a use can move a response up the list.
 */
export const cannedResponses = defineRecords({
  table: 'assistra_canned_responses',
  key: 'assistra-canned-responses',
  scope: 'workspace_id',
  order: [['use_count', 'desc']],
  messages: {
    added: 'Template created',
    updated: 'Template updated',
    removed: 'Template deleted',
    refused: 'Failed to update template',
  },
})

export function useCannedResponses() {
  const { rows, isLoading, query } = cannedResponses.useList(useHelpdesk().workspaceId)
  // `category || []` makes flatMap drop missing categories, and the Set drops repeats: "Billing",
  // null, "Billing" gives one "Billing". Names keep the order in which the responses first mention
  // them.
  return {
    responses: rows,
    categories: [...new Set(rows.flatMap(({ category }) => category || []))],
    isLoading,
    query,
    createResponse: cannedResponses.add,
    updateResponse: cannedResponses.update,
    deleteResponse: cannedResponses.remove,
    incrementUseCount: (id: string) => countUse('assistra_canned_responses', id),
  }
}

export const macroRecords = defineRecords({
  table: 'assistra_macros',
  key: 'assistra-macros',
  scope: 'workspace_id',
  order: [['use_count', 'desc']],
  messages: {
    added: 'Macro created',
    updated: 'Macro updated',
    removed: 'Macro deleted',
    refused: 'Failed to update macro',
  },
})

export function useHelpdeskMacros() {
  const { rows, isLoading, query } = macroRecords.useList(useHelpdesk().workspaceId)
  return {
    macros: rows,
    isLoading,
    query,
    createMacro: macroRecords.add,
    updateMacro: macroRecords.update,
    deleteMacro: macroRecords.remove,
  }
}

/** Does all that a macro says to the tickets, as it was shown, or nothing. The same press never counts twice. */
export function runMacro({ id, name, actions }: Macro, ticketIds: readonly string[]) {
  // Made once per call and outside `run`, so running the same write again would send the same id.
  // A new call to runMacro counts as a new press.
  const p_press = crypto.randomUUID()
  return write({
    // `p_shown` carries the actions as the caller had them on screen, which lets the database
    // compare them with the macro it has stored.
    run: () =>
      callDatabase('assistra_run_macro', {
        p_macro_id: id,
        p_ticket_ids: [...ticketIds],
        p_press,
        p_shown: actions,
      }),
    changes: ['assistra_tickets', 'assistra_messages', 'history', 'assistra_macros'],
    success: `“${name}” is done`,
    failure: `“${name}” was not run`,
  })
}

/**
 * `created_at` decides between templates that share a position, the older one first.
 */
export const ticketTemplates = defineRecords({
  table: 'assistra_ticket_templates',
  key: 'assistra-templates',
  scope: 'workspace_id',
  order: [
    ['position', 'asc'],
    ['created_at', 'asc'],
  ],
})

export function useTicketTemplates() {
  const { rows, isLoading, query } = ticketTemplates.useList(useHelpdesk().workspaceId)
  return {
    templates: rows,
    isLoading,
    query,
    createTemplate: ticketTemplates.add,
    updateTemplate: ticketTemplates.update,
    deleteTemplate: ticketTemplates.remove,
    incrementUsage: (id: string) => countUse('assistra_ticket_templates', id),
  }
}

export type ScheduledMessage = Row<'assistra_scheduled_messages'>

const scheduledOf = (ticketId: string) =>
  tableQuery<ScheduledMessage[]>({
    key: ['assistra-scheduled-messages', ticketId],
    tables: ['assistra_scheduled_messages'],
    enabled: ticketId !== '',
    // Leaves out replies that were sent or cancelled, and puts the earliest planned time first.
    read: async () =>
      dataOf(
        await supabase
          .from('assistra_scheduled_messages')
          .select()
          .eq('ticket_id', ticketId)
          .in('status', ['pending', 'failed'])
          .order('scheduled_for'),
      ) ?? [],
  })

/** Answers that go out by themselves, with no window open. */
export function useScheduledMessages(ticketId: string) {
  const { workspaceId = '' } = useHelpdesk()
  // One query serves both lists below, which split its rows by status. Until it has data, both are
  // empty.
  const { data = [], isLoading } = useQuery(scheduledOf(ticketId))
  useLiveRows(['assistra_scheduled_messages'], 'ticket_id', ticketId || undefined)
  return {
    scheduledMessages: data.filter(({ status }) => status === 'pending'),
    /** Those that could not be sent. Their text is still there for whoever sends it another way. */
    failedMessages: data.filter(({ status }) => status === 'failed'),
    isLoading,
    // The caller supplies `id` and must keep it when trying again. A second insert under the same
    // id is refused as a duplicate, which storedOnce accepts as done; a new id would schedule a
    // second reply.
    scheduleMessage: (
      message: Pick<
        ScheduledMessage,
        'id' | 'ticket_id' | 'body' | 'is_internal' | 'scheduled_for'
      >,
    ) =>
      write({
        run: async () => {
          const row = { workspace_id: workspaceId, ...message }
          storedOnce(await supabase.from('assistra_scheduled_messages').insert(row))
        },
        changes: ['assistra_scheduled_messages'],
        success: 'Reply scheduled',
        failure: 'Failed to schedule reply',
      }),
    cancelScheduled: (id: string) =>
      write({
        // The status condition sits in the update itself, so a reply that goes out just before is
        // not overwritten as cancelled. Failed replies can be withdrawn too, which takes them off
        // the list. `select` is needed to get back the rows that were changed.
        run: async () => {
          const withdrawn = dataOf(
            await supabase
              .from('assistra_scheduled_messages')
              .update({ status: 'cancelled', cancelled_at: new Date().toISOString() })
              .eq('id', id)
              .in('status', ['pending', 'failed'])
              .select('id'),
          )
          // An update that matches no row is not an error to Supabase. Without this check, a reply
          // that had already left would be reported as cancelled.
          if (!withdrawn?.length) throw new Error('It has been sent already.')
        },
        changes: ['assistra_scheduled_messages'],
        success: 'Scheduled reply cancelled',
        failure: 'Failed to cancel',
      }),
  }
}
