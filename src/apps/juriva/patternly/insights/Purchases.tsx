/*
 * Lists the workspace's purchases in a table and offers two commands on a row: installing the
 * bought template and giving the purchase back. Rows come from the purchases query, and
 * useLiveRows is pointed at the same workspace's rows. What a row offers follows from its status,
 * its stamps and who is looking, all worked out anew at each render. Installing leaves this page
 * for the new copy; giving back stays on it.
 */
import { useQuery } from '@tanstack/react-query'
import { Download, ShoppingBag, Undo2 } from 'lucide-react'
import { useNavigate } from 'react-router'
import { useLiveRows } from '#core/data/liveRows.ts'
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Price } from '../market/Price.tsx'
import { usePatternly } from '../parts/usePatternly.ts'
import { giveBack, purchases } from '../records/money.ts'
import { copyTemplate } from '../records/templates.ts'

/**
 * Looked up by a row's status. A status without an entry here still shows, as its raw text and
 * without a tone.
 */
const states: Record<string, { label: string; tone: Tone }> = {
  open: { label: 'Waits for payment', tone: 'neutral' },
  paid: { label: 'Paid', tone: 'success' },
  refunding: { label: 'Given back', tone: 'warning' },
  refunded: { label: 'Money returned', tone: 'neutral' },
}

/**
 * In milliseconds: 14 × 86,400,000 = 1,209,600,000. A purchase paid at 10:00 on 1 March can be
 * given back until just before 10:00 on the 15th (UTC), as the comparison is strict. Without
 * paid_at the age is NaN, which is less than nothing, so the command stays unavailable.
 */
const twoWeeks = 14 * 86_400_000

/** What the workspace bought. */
export function Purchases() {
  const { workspaceId = '', isAdmin, canEdit, userId } = usePatternly()
  const navigate = useNavigate()
  const { shortMoment } = useNotation()
  useLiveRows(['patternly_purchases'], 'workspace_id', workspaceId)
  const query = useQuery(purchases(workspaceId))
  return (
    <DataTable
      label="Purchases"
      rows={query.data}
      query={query}
      rowId={({ id }) => id}
      columns={[
        { id: 'template', header: 'Template', cell: ({ template_title }) => template_title },
        {
          id: 'price',
          header: 'Price',
          align: 'right',
          width: 110,
          cell: ({ price_minor, currency }) => <Price minor={price_minor} currency={currency} />,
        },
        {
          id: 'status',
          header: 'Status',
          width: 170,
          cell: ({ status }) => (
            <StatusBadge tone={states[status]?.tone}>{states[status]?.label ?? status}</StatusBadge>
          ),
        },
        {
          id: 'bought',
          header: 'Bought',
          width: 150,
          // An unpaid purchase has no paid_at yet, so the moment its row was created stands in.
          cell: ({ paid_at, created_at }) => shortMoment(paid_at ?? created_at),
        },
      ]}
      rowCommands={(row) => [
        {
          id: `purchase.install.${row.id}`,
          label: 'Install',
          icon: Download,
          available: canEdit && row.status === 'paid' && Boolean(row.template_id),
          // The command needs a template_id to be available, so the empty fallback below just
          // satisfies the type.
          run: async () => {
            const success = 'Template installed in your workspace'
            const copyId = await copyTemplate(row.template_id ?? '', workspaceId, success)
            // Needs the id of the finished copy, so it waits for copyTemplate; if that rejects,
            // the page stays where it is.
            void navigate(`/juriva/templates/${copyId}`)
          },
        },
        {
          id: `purchase.return.${row.id}`,
          label: 'Give back…',
          icon: Undo2,
          available:
            row.status === 'paid' &&
            !row.used_at &&
            (isAdmin || row.buyer_id === userId) &&
            Date.now() - Date.parse(row.paid_at ?? '') < twoWeeks,
          // Offered to admins and to the buyer, as long as used_at is unset. Nothing is sent until
          // the question is answered with yes.
          run: async () => {
            const isSure = await confirm({
              title: `Give “${row.template_title}” back?`,
              description:
                'The template and its copies leave your workspace, and you are paid back.',
              confirmLabel: 'Give back',
              destructive: true,
            })
            if (isSure) await giveBack(row.id)
          },
        },
      ]}
      empty={
        <EmptyState
          icon={ShoppingBag}
          title="Nothing bought yet"
          description="Templates that your workspace buys in the marketplace stand here."
        />
      }
    />
  )
}
