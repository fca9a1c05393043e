/*
 * Saves a list of tickets as a CSV file or a workbook. exportTickets first fetches the
 * descriptions, which the given tickets lack, and joins them on by id. ticketTable then makes rows
 * of text from the one list of columns, so both formats hold the same cells in the same order.
 * Only the last step differs by format, and a message follows once the file has been handed over.
 */
import { supabase } from '#core/data/client.ts'
import { inParts } from '#core/data/inParts.ts'
import { saveFile } from '#core/files/saveFile.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { counted } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import { writeCsv } from '#lib/csv.ts'
import { dayOf, localToday } from '#lib/day.ts'
import { statusWords } from '#lib/support/ticket.ts'
import { writeTags } from '#lib/tagText.ts'
import { capitalize } from '#lib/text.ts'
import type { Agent } from '../records/agents.ts'
import type { Ticket } from '../records/tickets.ts'

/** With what the customer or a colleague told at first. */
type WholeTicket = Ticket & { description: string }
/**
 * Takes null, too, as a ticket may have no assignee.
 */
type AgentOf = (id: string | null) => Agent | undefined

/** In an order that any program can sort. */
function moment(value: string | null): string {
  // A ticket that isn't resolved has no such time and gets an empty cell.
  if (!value) return ''
  const at = new Date(value)
  // toTimeString starts with the local time, as in "14:05:09 GMT+0200", and the first five
  // characters leave "14:05".
  return `${dayOf(at)} ${at.toTimeString().slice(0, 5)}`
}

/**
 * The order here is the order in the file. Header and cell stand together, so a column can be
 * added or moved in one place. Each cell must be text, so missing values become empty strings and
 * not "null".
 */
const columns: { header: string; cell: (ticket: WholeTicket, agentOf: AgentOf) => string }[] = [
  { header: 'Number', cell: ({ ticket_number }) => `#${ticket_number}` },
  { header: 'Subject', cell: ({ subject }) => subject },
  { header: 'Status', cell: ({ status }) => statusWords(status) },
  { header: 'Priority', cell: ({ priority }) => capitalize(priority) },
  { header: 'Channel', cell: ({ channel }) => channel },
  { header: 'Customer', cell: ({ contact }) => contact?.name ?? '' },
  { header: 'E-mail', cell: ({ contact }) => contact?.email ?? '' },
  {
    header: 'Agent',
    cell: ({ assignee_id }, agentOf) => agentOf(assignee_id)?.display_name ?? '',
  },
  { header: 'Tags', cell: ({ tags }) => writeTags(tags) },
  { header: 'Created', cell: ({ created_at }) => moment(created_at) },
  { header: 'Resolved', cell: ({ resolved_at }) => moment(resolved_at) },
  { header: 'Rating', cell: ({ satisfaction_rating }) => `${satisfaction_rating ?? ''}` },
  { header: 'Description', cell: ({ description }) => description },
]

/** The tickets as text cells: the headers, then a row for each. */
export const ticketTable = (tickets: readonly WholeTicket[], agentOf: AgentOf): string[][] => [
  columns.map(({ header }) => header),
  ...tickets.map((ticket) => columns.map(({ cell }) => cell(ticket, agentOf))),
]

/** Saves tickets as a file. A customer's words never become a formula there. */
export async function exportTickets(
  tickets: readonly Ticket[],
  format: 'csv' | 'xlsx',
  agentOf: AgentOf,
): Promise<void> {
  // Stops before the query, as the file would hold nothing but headers.
  if (tickets.length === 0) {
    toast.warning('No tickets to export')
    return
  }
  // Asks by id in parts, so that a long list doesn't end up in one huge request.
  const told = await inParts(
    tickets.map(({ id }) => id),
    (part) => supabase.from('assistra_tickets').select('id, description').in('id', part),
  )
  // Found by id, since the answers needn't come in the order of the tickets. A ticket without an
  // answer is still exported, with an empty description.
  const descriptions = new Map(told.map(({ id, description }) => [id, description]))
  const whole = tickets.map((ticket) => ({
    ...ticket,
    description: descriptions.get(ticket.id) ?? '',
  }))
  const rows = ticketTable(whole, agentOf)
  const name = `assistra-tickets-${localToday()}`
  if (format === 'csv') {
    saveTextFile(
      `${name}.csv`,
      writeCsv(rows, { quoteAll: true, byteOrderMark: true }),
      'text/csv;charset=utf-8;',
    )
  } else {
    // Loaded only when a workbook is asked for, so a CSV export doesn't fetch this code.
    const { writeWorkbook } = await import('#lib/tables/writeWorkbook.ts')
    // The first row is the headers, which the sheet takes as columns and not as data.
    const [headers = [], ...body] = rows
    // Each column reads its cell by position. Its width is the longest text in it, header
    // included, plus 2: "Priority" with 8 letters over "Urgent" with 6 gives 10.
    const sheet = {
      name: 'Tickets',
      rows: body,
      columns: headers.map((header, i) => ({
        header,
        value: (row: unknown) => (row as string[])[i],
        width: Math.max(...rows.map((row) => row[i]?.length ?? 0)) + 2,
      })),
    }
    saveFile(`${name}.xlsx`, await writeWorkbook([sheet]))
  }
  toast.success(`Exported ${counted(tickets.length, 'ticket')} as ${format.toUpperCase()}`)
}
