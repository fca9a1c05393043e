import type { Row } from '#core/data/client.ts'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import type { Json } from '#lib/database.generated.ts'
import type { Day } from '#lib/day.ts'
import { plural } from '#lib/text.ts'
import { financeToast } from '../../kit/financeToast.ts'
import { sayClosed } from '../../kit/friendlyErrorMessage.ts'
import { changeDocuments } from '../../trade/documents.ts'

type NoteRow = Row<'ledgra_delivery_notes'>
export type DeliveryLine = Row<'ledgra_delivery_note_lines'>

export interface DeliveryNote extends NoteRow {
  contact: { name: string } | null
  order: { order_number: string } | null
  invoice: { invoice_number: string } | null
}

const columns =
  '*, contact:ledgra_contacts (name), order:ledgra_sales_orders (order_number), invoice:ledgra_invoices (invoice_number)'
const tables = [
  'ledgra_delivery_notes',
  'ledgra_contacts',
  'ledgra_sales_orders',
  'ledgra_invoices',
] as const

/** The latest notes of a company, or those of one order. */
export const deliveryNotesOf = (companyId: string | null, orderId?: string) =>
  tableQuery({
    key: ['fiscora-delivery-notes', companyId, orderId ?? null],
    tables: [...tables],
    enabled: companyId !== null,
    read: async (signal) => {
      let query = supabase
        .from('ledgra_delivery_notes')
        .select(columns)
        .eq('company_id', companyId!)
      if (orderId) query = query.eq('sales_order_id', orderId)
      return dataOf(
        await query
          .order('created_at', { ascending: false })
          .order('id')
          .limit(500)
          .abortSignal(signal),
      ) as DeliveryNote[]
    },
  })

export const deliveryNoteOf = (id: string) =>
  tableQuery({
    key: ['fiscora-delivery-notes', 'one', id],
    tables: [...tables, 'ledgra_delivery_note_lines'],
    read: async (signal) => {
      const [head, lines] = await Promise.all([
        supabase
          .from('ledgra_delivery_notes')
          .select(columns)
          .eq('id', id)
          .abortSignal(signal)
          .maybeSingle(),
        supabase
          .from('ledgra_delivery_note_lines')
          .select()
          .eq('delivery_note_id', id)
          .order('position')
          .abortSignal(signal),
      ])
      const note = dataOf(head) as DeliveryNote | null
      return note && { note, lines: dataOf(lines) ?? [] }
    },
  })

const noteRow = (answer: unknown) => answer as NoteRow

/** Stocked goods of an invoice that no delivery note takes out. */
interface UndeliveredGood {
  item_id: string
  description: string
  quantity: number
  /** Where most of it is; none where it is nowhere. */
  warehouse_id: string | null
}

export const undeliveredGoods = (invoiceId: string | null) =>
  tableQuery({
    key: ['fiscora-undelivered-goods', invoiceId],
    tables: ['ledgra_invoices', 'ledgra_delivery_notes', 'ledgra_items', 'ledgra_stock_locations'],
    enabled: invoiceId !== null,
    read: async () =>
      (await callDatabase('ledgra_undelivered_goods', {
        p_invoice_id: invoiceId!,
      })) as unknown as UndeliveredGood[],
  })

/** Says which stocktakes have counted these goods since, since they would be missing twice. */
export const countedSince =
  (kind: 'invoice' | 'delivery_note', id: string, writeDay: (day: Day) => string) =>
  async (day: Day): Promise<string | undefined> => {
    const counts = await callDatabase('ledgra_counted_since', {
      p_kind: kind,
      p_id: id,
      p_date: day,
    })
    const [count] = counts
    return (
      count &&
      `These goods were counted on ${writeDay(count.counted_on)} (${count.count_number}). If they were gone by then, they are off the books already.`
    )
  }

/** Takes them out of a warehouse, with a delivery note that is shipped at once. */
export const deliverInvoice = (invoiceId: string, warehouseId: string | null, date: Day) =>
  changeDocuments(
    () =>
      callDatabase('ledgra_deliver_invoice', {
        p_invoice_id: invoiceId,
        p_date: date,
        ...(warehouseId && { p_warehouse_id: warehouseId }),
      }).catch(sayClosed),
    'Delivered',
  )

/** A note for everything of an order that is still to be delivered. */
export const makeDeliveryNote = (orderId: string) =>
  changeDocuments(
    async () =>
      noteRow(
        await callDatabase('ledgra_make_next', {
          p_kind: 'sales_order',
          p_id: orderId,
          p_to: 'delivery_note',
        }),
      ),
    'Delivery note created',
  )

export const moveDeliveryNote = (
  id: string,
  status: string,
  success?: string,
  details: { date?: Day } = {},
) =>
  changeDocuments(
    async () =>
      noteRow(
        await callDatabase('ledgra_move_document', {
          p_kind: 'delivery_note',
          p_id: id,
          p_status: status,
          p_details: details,
        }),
      ),
    success,
  )

/** Ships a note, and says what left the stock with it. */
export async function shipDeliveryNote(
  { id, note_number }: Pick<NoteRow, 'id' | 'note_number'>,
  date: Day,
  money: (amount: number) => string,
): Promise<void> {
  const { journal_entry_id } = await moveDeliveryNote(id, 'shipped', undefined, { date })
  // Without these figures it is shipped all the same.
  const { data: moved } = journal_entry_id
    ? await supabase
        .from('ledgra_stock_movements')
        .select('value_delta')
        .eq('source_id', id)
        .eq('source_type', 'sale')
    : { data: null }
  const cost = -(moved ?? []).reduce((total, { value_delta }) => total + value_delta, 0)
  financeToast.success(
    moved?.length
      ? `Shipped ${note_number} — COGS ${money(cost)} posted across ${plural(moved.length, 'movement')}`
      : `Shipped ${note_number}`,
  )
}

export const saveDeliveryNote = (
  companyId: string,
  note: Partial<NoteRow>,
  lines: readonly Partial<DeliveryLine>[],
) =>
  changeDocuments(
    async () =>
      noteRow(
        await callDatabase('ledgra_save_document', {
          p_company_id: companyId,
          p_kind: 'delivery_note',
          p_document: note as Json,
          p_lines: lines as unknown as Json,
        }),
      ),
    'Delivery note saved',
  )
