/*
 * Imports tickets from a table file in two stages. First plan inspects the parsed records and
 * warns about names and words that will not be understood; then onImport converts them and sends
 * them to the database in batches. Both stages use the same agentOf lookup, so the warning about
 * agents agrees with what is then assigned.
 */
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { TableImportDialog } from '#core/tables/TableImportDialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted } from '#core/ui/notation.ts'
import { nameKey } from '#lib/text.ts'
import { useHelpdeskAgents } from '../records/agents.ts'
import { useHelpdesk } from '../records/desk.ts'
import {
  priorityNamed,
  statusNamed,
  type TicketRecord,
  ticketFields,
  ticketOfFile,
} from './ticketFile.ts'

/**
 * Upper limit of records in one database call.
 */
const atOnce = 500

/** Tickets from a table in a file, also one that was saved here. */
export default function ImportTicketsDialog({ onClose }: { onClose: () => void }) {
  const { workspaceId = '' } = useHelpdesk()
  const { answering } = useHelpdeskAgents()
  // Both names go through nameKey, so they are compared in the same form. The first match wins,
  // and a name without a match gives undefined.
  const agentOf = (name: string) =>
    answering.find(({ display_name }) => nameKey(display_name) === nameKey(name))?.user_id
  // Collects the distinct texts of one column that isKnown rejects. Empty cells are dropped by the
  // flatMap, and the Set keeps a name that stands in forty rows from being listed forty times.
  const unknown = (
    records: readonly TicketRecord[],
    key: 'agent' | 'status' | 'priority',
    isKnown: (text: string) => unknown,
  ) =>
    [...new Set(records.flatMap(({ values }) => values[key] || []))].filter(
      (text) => !isKnown(text),
    )
  return (
    <TableImportDialog
      title="Import tickets"
      noun="ticket"
      fields={ticketFields}
      plan={(records) => {
        // Groups without unknown names are filtered out, so an empty result means a plain info
        // notice. Of eight unknown names the notice prints five, followed by "and 3 more".
        const told = (
          [
            [
              'Nobody here answers under these names, so their tickets are nobody’s',
              unknown(records, 'agent', agentOf),
            ],
            ['Unknown statuses, read as open', unknown(records, 'status', statusNamed)],
            ['Unknown priorities, read as medium', unknown(records, 'priority', priorityNamed)],
          ] as const
        ).filter(([, names]) => names.length > 0)
        return (
          <Notice tone={told.length > 0 ? 'warning' : 'info'}>
            {counted(records.length, 'ticket')} can be brought in. No customer and no colleague is
            told. A table holds no conversations: each ticket comes with its first message alone.
            {told.map(([words, names]) => (
              <span key={words} className="block">
                {words}: {names.slice(0, 5).join(', ')}
                {names.length > 5 && ` and ${names.length - 5} more`}
              </span>
            ))}
          </Notice>
        )
      }}
      onImport={(records) =>
        write({
          run: async () => {
            let added = 0
            // Batches run one after another: 1,200 records go out as 500, 500 and 200. Each call
            // returns a number that is summed up in added.
            for (let from = 0; from < records.length; from += atOnce) {
              added += await callDatabase('assistra_import_tickets', {
                p_workspace_id: workspaceId,
                p_tickets: records
                  .slice(from, from + atOnce)
                  .map((record) => ticketOfFile(record, agentOf)),
              })
            }
            return added
          },
          changes: ['assistra_tickets', 'assistra_contacts'],
          // The sum can be lower than the number of records. With 1,200 sent and 1,150 added, the
          // message says that the others were here already.
          success: (added) =>
            added === records.length
              ? `${counted(added, 'ticket')} imported`
              : `${counted(added, 'ticket')} imported; the others were here already`,
          failure: false,
        })
      }
      onClose={onClose}
    />
  )
}
