/*
 * Reads the invoices that bill a workspace's matters through the database function
 * `juriva_invoices`, narrowed by matter and status and cut to a limit. For a sample workspace the
 * query stays disabled, and the same two filters run over invoices held in memory.
 */
import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import type { Day } from '#lib/day.ts'
import { isSample } from './sampled.ts'
import { sampleInvoices } from './samples/invoices.ts'

/** An invoice of the books that bills a matter. */
export interface LegalInvoice {
  id: string
  invoice_number: string
  client: string | null
  matter_id: string
  matter: string
  status: string
  total: number
  /** What came in for it. */
  paid: number
  /** What was taken off it afterwards. */
  credited: number
  due_date: Day
  currency: string
}

interface InvoiceWish {
  matterId?: string
  status?: string
  atMost?: number
}

/** The newest invoices for matters. */
export function useInvoices(scopeId: string | undefined, wish: InvoiceWish = {}) {
  const { matterId, status, atMost = 60 } = wish
  // Called for samples too, since hooks must run in the same order on every render; `enabled`
  // keeps it from reading there.
  const query = useQuery(
    tableQuery<LegalInvoice[]>({
      key: ['juriva-invoices', scopeId ?? null, matterId ?? null, status ?? null, atMost],
      tables: [
        'ledgra_invoices',
        'ledgra_invoice_payments',
        'ledgra_credit_uses',
        'juriva_matters',
      ],
      enabled: Boolean(scopeId) && !isSample(scopeId),
      // Spreading undefined adds nothing, so an unset filter is left out of the call altogether
      // rather than sent as null.
      read: async () =>
        (await callDatabase('juriva_invoices', {
          p_workspace_id: scopeId ?? '',
          p_limit: atMost,
          ...(matterId && { p_matter_id: matterId }),
          ...(status && { p_status: status }),
        })) as LegalInvoice[],
    }),
  )
  if (!isSample(scopeId)) return query
  const data = sampleInvoices().filter(
    (each) => (!matterId || each.matter_id === matterId) && (!status || each.status === status),
  )
  // Carries the fields of a query that callers may use for either source; there is nothing to
  // fetch again, so `refetch` does nothing.
  return { data, error: null, refetch: () => undefined }
}
