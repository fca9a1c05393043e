import { Link } from 'react-router'
import { useFrame } from '#core/frame/useFrame.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { PostedEntryLink } from '../../ledger/journal/PostedEntryLink.tsx'
import { DocumentStatus } from '../../trade/DocumentStatus.tsx'
import { DocumentView } from '../../trade/DocumentView.tsx'
import type { WholeDocument } from '../../trade/documents.ts'
import { usePaper } from '../../trade/papers/usePaper.tsx'
import { CreditUses } from './CreditUses.tsx'
import { useCreditCommands } from './useCreditCommands.tsx'

export function CreditNoteView({
  creditNote: { document, lines },
}: {
  creditNote: WholeDocument<'credit_note'>
}) {
  const { day } = useFinanceFormats()
  const { open } = useFrame()
  const { paperCommand, paperDialog } = usePaper('credit_note')
  const { commandsOf, creditDialog } = useCreditCommands()
  const { credit_number: number, amount_remaining, invoice_id, journal_entry_id } = document
  const credit = {
    ...document,
    kind: 'credit_note' as const,
    number,
    amount_remaining: amount_remaining ?? 0,
  }
  return (
    <DocumentView
      title={number}
      status={<DocumentStatus status={document.status} />}
      facts={[
        ['Customer', document.contact_name],
        ['Issued', day(document.issue_date)],
        document.reason !== null && ['Reason', document.reason],
        invoice_id !== null && [
          'Invoice',
          <Link
            key="invoice"
            to={`/fiscora/invoices/${invoice_id}`}
            className="text-primary hover:underline"
          >
            Open invoice
          </Link>,
        ],
        journal_entry_id !== null && [
          'Ledger',
          <PostedEntryLink key="entry" id={journal_entry_id} />,
        ],
      ]}
      document={document}
      lines={lines}
      more={[
        ['Applied', document.amount_applied],
        ['Paid back', document.amount_refunded],
        ['Available', credit.amount_remaining],
      ]}
      commands={[paperCommand(document.id, number), ...commandsOf(credit)]}
      onClose={() => open('credit-notes')}
    >
      <CreditUses credit={credit} />
      {paperDialog}
      {creditDialog}
    </DocumentView>
  )
}
