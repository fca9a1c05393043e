import { useState } from 'react'
import { Link } from 'react-router'
import { useFrame } from '#core/frame/useFrame.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { numberText, toNumber } from '#lib/number.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { Facts } from '../../kit/Facts.tsx'
import { useLeaveGuard } from '../../kit/leaving.ts'
import { RecordHead } from '../../kit/RecordHead.tsx'
import { PostedEntryLink } from '../../ledger/journal/PostedEntryLink.tsx'
import { warehouses } from '../../trade/choices.ts'
import { DocumentStatus } from '../../trade/DocumentStatus.tsx'
import { usePaper } from '../../trade/papers/usePaper.tsx'
import { type DeliveryLine, type DeliveryNote, saveDeliveryNote } from './deliveryNotes.ts'
import { useDeliveryNoteCommands } from './useDeliveryNoteCommands.ts'

interface DeliveryNoteViewProps {
  note: DeliveryNote
  lines: DeliveryLine[]
}

const textLink = 'text-primary hover:underline'

/** What leaves the house. As long as it is a draft, each quantity can be less than what was ordered. */
export function DeliveryNoteView({ note, lines }: DeliveryNoteViewProps) {
  const { companyId } = useCompanyContext()
  const { day, figure } = useFinanceFormats()
  const { open } = useFrame()
  const canEdit = useMay('sales.edit')
  const { rows: stores } = warehouses.useList(companyId)
  const { paperCommand, paperDialog } = usePaper('delivery_note')
  const isDraft = note.status === 'draft' && canEdit
  const [quantities, setQuantities] = useState<Record<string, string>>({})
  const [typed, setTyped] = useState<Partial<DeliveryNote>>({})
  const isDirty = Object.keys(quantities).length + Object.keys(typed).length > 0
  useLeaveGuard('delivery-note', isDirty)

  const save = async () => {
    if (!isDirty) return
    await saveDeliveryNote(
      note.company_id,
      { id: note.id, ...typed },
      // What is left out of this delivery stays open on the order.
      lines
        .map(({ created_at: _, ...line }: DeliveryLine & { created_at?: string }) => ({
          ...line,
          quantity: toNumber(quantities[line.id] ?? line.quantity),
        }))
        .filter(({ quantity }) => quantity > 0),
    )
    setQuantities({})
    setTyped({})
  }
  const keep: Command = {
    id: 'delivery.save',
    label: 'Save',
    shortcut: '⌘S',
    available: isDraft && isDirty,
    run: save,
  }
  useCommands([keep])
  const steps = useDeliveryNoteCommands()(note, save)
  const commands = [paperCommand(note.id, note.note_number), ...steps]
  const value = (key: 'carrier' | 'tracking_number') => (typed[key] ?? note[key] ?? '') as string
  const facts: [string, React.ReactNode][] = [
    ['Customer', note.contact?.name],
    [
      'Order',
      note.order && (
        <Link className={textLink} to={`/fiscora/sales-orders/${note.sales_order_id}`}>
          {note.order.order_number}
        </Link>
      ),
    ],
    [
      'Invoice',
      note.invoice && (
        <Link className={textLink} to={`/fiscora/invoices/${note.invoice_id}`}>
          {note.invoice.invoice_number}
        </Link>
      ),
    ],
    ['Shipped', note.ship_date && day(note.ship_date)],
    ['Delivered', note.delivered_date && day(note.delivered_date)],
    ['Carrier', !isDraft && note.carrier],
    ['Tracking number', !isDraft && note.tracking_number],
    ['Ledger', note.journal_entry_id && <PostedEntryLink id={note.journal_entry_id} />],
  ]

  return (
    <div className="flex flex-col gap-4">
      <RecordHead
        title={note.note_number}
        status={<DocumentStatus status={note.status} />}
        onBack={() => open('delivery-notes')}
        commands={commands}
        hasNext={steps.length > 0}
      >
        {isDraft && <CommandButton command={keep} size="sm" />}
      </RecordHead>
      <Facts facts={facts} />
      {isDraft && (
        <div className="grid shrink-0 grid-cols-3 max-sm:grid-cols-2 gap-3">
          <Field label="Leaves from">
            <Select
              value={typed.warehouse_id ?? note.warehouse_id ?? ''}
              options={[
                { value: '', label: 'Usual warehouse' },
                ...stores
                  .filter(({ is_active }) => is_active)
                  .map(({ id, name }) => ({ value: id, label: name })),
              ]}
              onValueChange={(id) => setTyped((now) => ({ ...now, warehouse_id: id || null }))}
            />
          </Field>
          <Field label="Carrier" optional>
            <Input
              value={value('carrier')}
              onValueChange={(carrier) => setTyped((now) => ({ ...now, carrier }))}
            />
          </Field>
          <Field label="Tracking number" optional>
            <Input
              value={value('tracking_number')}
              onValueChange={(text) => setTyped((now) => ({ ...now, tracking_number: text }))}
            />
          </Field>
        </div>
      )}
      <div className="shrink-0 rounded-lg border bg-card">
        <table className="w-full [&_td]:px-3 [&_td]:py-1.5 [&_th]:h-9 [&_th]:px-3 [&_th]:font-medium [&_th]:text-muted-foreground [&_th]:text-xs">
          <thead>
            <tr className="border-b text-left">
              <th>Description</th>
              <th className="w-32 text-right">Quantity</th>
            </tr>
          </thead>
          <tbody className="divide-y">
            {lines.map((line) => (
              <tr key={line.id} className="h-11">
                <td>{line.description}</td>
                <td className="text-right tabular-nums">
                  {isDraft ? (
                    <NumericInput
                      aria-label={`Quantity of ${line.description}`}
                      value={quantities[line.id] ?? numberText(line.quantity)}
                      step="1"
                      onChange={(text) => setQuantities((now) => ({ ...now, [line.id]: text }))}
                    />
                  ) : (
                    figure(line.quantity)
                  )}
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      {note.notes && <p className="whitespace-pre-line">{note.notes}</p>}
      {paperDialog}
    </div>
  )
}
