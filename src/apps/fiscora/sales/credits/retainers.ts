import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import type { Day } from '#lib/day.ts'
import { changeDocuments } from '../../trade/documents.ts'
import type { Credit } from './credits.ts'

export type Retainer = Row<'ledgra_retainers'>

export const retainers = defineRecords({
  table: 'ledgra_retainers',
  key: 'fiscora-retainers',
  scope: 'company_id',
  order: [['created_at', 'desc']],
})

export const asCredit = (retainer: Retainer): Credit => ({
  ...retainer,
  kind: 'retainer',
  number: retainer.retainer_number,
  amount_remaining: retainer.amount_remaining ?? 0,
})

interface NewRetainer {
  contact_id: string
  amount: number
  currency: string
  issue_date: Day
  description: string
  exchange_rate?: number
  retainer_number?: string
}

/** Books an advance as received: in a bank account, or as money on its way there. */
export const createRetainer = (companyId: string, retainer: NewRetainer, bankAccountId?: string) =>
  changeDocuments(
    () =>
      callDatabase('ledgra_save_document', {
        p_company_id: companyId,
        p_kind: 'retainer',
        p_document: { ...retainer },
        p_status: 'open',
        ...(bankAccountId && { p_details: { bank_account_id: bankAccountId } }),
      }),
    'Retainer created',
  )
