import { useQuery } from '@tanstack/react-query'
import { FileText } from 'lucide-react'
import { useMemo, useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { utcToday } from '#lib/day.ts'
import { shownInvoiceStatus } from '#lib/trade/invoiceStatus.ts'
import { formatCompanyAddress } from '#lib/trade/papers/buildTradePaper.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { Facts } from '../../kit/Facts.tsx'
import { RecordHead } from '../../kit/RecordHead.tsx'
import { useConfirm } from '../../kit/useConfirm.ts'
import type { FinanceContact } from '../../trade/ContactPicker.tsx'
import { contacts } from '../../trade/choices.ts'
import { DocumentStatus } from '../../trade/DocumentStatus.tsx'
import { ContactEditorDialog } from './ContactEditorDialog.tsx'
import type { ContactKind } from './ContactsPage.tsx'
import { CreditStatusBadge } from './CreditStatusBadge.tsx'
import { contactCommands } from './contactCommands.ts'
import { MergeContactDialog } from './MergeContactDialog.tsx'

/** Each kind of paper, and the section that shows it. */
const papers: Record<string, { label: string; place: string }> = {
  invoice: { label: 'Invoice', place: 'invoices' },
  estimate: { label: 'Estimate', place: 'estimates' },
  sales_order: { label: 'Order', place: 'sales-orders' },
  credit_note: { label: 'Credit note', place: 'credit-notes' },
  retainer: { label: 'Retainer', place: 'retainers' },
  bill: { label: 'Bill', place: 'bills' },
  purchase_order: { label: 'Purchase order', place: 'purchase-orders' },
}

const papersOf = (contactId: string) =>
  tableQuery({
    key: ['fiscora-contact-papers', contactId],
    tables: [
      'ledgra_invoices',
      'ledgra_estimates',
      'ledgra_sales_orders',
      'ledgra_credit_notes',
      'ledgra_retainers',
      'ledgra_bills',
      'ledgra_purchase_orders',
    ],
    read: () => callDatabase('ledgra_contact_papers', { p_contact_id: contactId }),
  })
/** Counted over all of them, however many the list shows. */
const figuresOf = (contactId: string) =>
  tableQuery({
    key: ['fiscora-contact-figures', contactId],
    tables: [
      'ledgra_invoices',
      'ledgra_credit_notes',
      'ledgra_retainers',
      'ledgra_bills',
      'ledgra_vendor_credits',
    ],
    read: async () =>
      (await callDatabase('ledgra_contact_figures', { p_contact_id: contactId }))[0] ?? null,
  })
/** As many as the database answers with. */
const listedPapers = 200

type ContactPaper = Awaited<ReturnType<typeof callDatabase<'ledgra_contact_papers'>>>[number]

interface ContactCardProps {
  kind: ContactKind
  contact: FinanceContact
  onClose: () => void
}

/** Who someone is, what is open between us, and every paper that went back and forth. */
export function ContactCard({ kind, contact, onClose }: ContactCardProps) {
  const { companyId } = useCompanyContext()
  const { money, day } = useFinanceFormats()
  const { open } = useFrame()
  const confirm = useConfirm()
  const canEdit = useMay('edit')
  const { rows: others } = contacts.useList(companyId)
  const query = useQuery(papersOf(contact.id))
  const [isEditing, setIsEditing] = useState(false)
  const [isMerging, setIsMerging] = useState(false)
  const successor = others.find(({ id }) => id === contact.merged_into_id)
  const place = kind === 'vendor' ? 'vendors' : 'customers'
  const today = utcToday()
  const commands = contactCommands(contact, {
    canEdit,
    others,
    confirm,
    onEdit: () => setIsEditing(true),
    onMerge: () => setIsMerging(true),
  })
  const { data: figures } = useQuery(figuresOf(contact.id))
  const isVendor = kind === 'vendor'

  const columns = useMemo<Column<ContactPaper>[]>(
    () => [
      {
        id: 'number',
        header: 'Number',
        width: 130,
        sort: ({ number }) => number,
        cell: ({ number }) => number,
      },
      {
        id: 'kind',
        header: 'Paper',
        sort: (paper) => papers[paper.kind]?.label ?? paper.kind,
        cell: (paper) => papers[paper.kind]?.label,
      },
      {
        id: 'date',
        spare: 2,
        header: 'Date',
        width: 120,
        sort: ({ date }) => date,
        cell: ({ date }) => day(date),
      },
      {
        id: 'status',
        header: 'Status',
        width: 140,
        sort: ({ status }) => status,
        cell: (paper) => (
          <DocumentStatus
            status={
              paper.kind === 'invoice'
                ? shownInvoiceStatus({ status: paper.status, due_date: paper.due }, today)
                : paper.status
            }
          />
        ),
      },
      {
        id: 'total',
        spare: 1,
        header: 'Total',
        width: 130,
        align: 'right',
        sort: ({ total }) => total,
        cell: ({ total, currency }) => money(total, currency),
      },
      {
        id: 'open',
        header: 'Open',
        width: 130,
        align: 'right',
        sort: (paper) => paper.open,
        cell: (paper) => (paper.open ? money(paper.open, paper.currency) : ''),
      },
    ],
    [money, day, today],
  )
  const facts: [string, string | null | undefined][] = [
    ['E-mail', contact.email],
    ['Phone', contact.phone],
    ['Address', formatCompanyAddress(contact.billing_address)],
    ['Tax ID', contact.tax_id],
    ['Days to pay', contact.payment_terms?.toString()],
    ['Remarks', contact.remarks],
  ]
  const owedTo = kind === 'vendor' ? -contact.outstanding_balance : contact.outstanding_balance

  return (
    <>
      <RecordHead
        title={contact.name}
        status={
          <>
            {!contact.is_active && <Badge>{successor ? 'Merged' : 'Archived'}</Badge>}
            {successor && (
              <Button variant="link" size="sm" onClick={() => open(`${place}/${successor.id}`)}>
                {successor.name}
              </Button>
            )}
            {kind === 'customer' && <CreditStatusBadge contactId={contact.id} />}
          </>
        }
        onBack={onClose}
        commands={canEdit ? commands : []}
        hasNext={false}
      />
      <FigureRow>
        <Figure label={kind === 'vendor' ? 'You owe them' : 'They owe you'} value={money(owedTo)} />
        <Figure
          label={isVendor ? 'Open bills' : 'Open invoices'}
          value={(isVendor ? figures?.open_bills : figures?.open_invoices) ?? '—'}
        />
        <Figure
          label="Overdue"
          value={(isVendor ? figures?.late_bills : figures?.late_invoices) ?? '—'}
        />
        <Figure label="Credits to use" value={figures?.credits ?? '—'} />
      </FigureRow>
      <Facts facts={facts} />
      <DataTable
        label="Papers"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={(paper) => paper.id}
        fill
        onOpen={(paper) => open(`${papers[paper.kind]?.place}/${paper.id}`)}
        empty={
          <EmptyState
            icon={FileText}
            title="No papers yet"
            description="Estimates, orders, invoices and whatever else you exchange will be listed here."
          />
        }
      />
      {query.data?.length === listedPapers && (
        <p className="shrink-0 text-muted-foreground text-xs">
          These are the latest {listedPapers}. The others stand in their own lists.
        </p>
      )}
      {isMerging && (
        <MergeContactDialog
          contact={contact}
          onClose={() => setIsMerging(false)}
          onMerged={(id) => open(`${place}/${id}`)}
        />
      )}
      {isEditing && (
        <ContactEditorDialog kind={kind} contact={contact} onClose={() => setIsEditing(false)} />
      )}
    </>
  )
}
