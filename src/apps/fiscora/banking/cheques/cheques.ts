import { type NewRow, type Row, supabase } from '#core/data/client.ts'
import { inParts } from '#core/data/inParts.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { financeToast } from '../../kit/financeToast.ts'

export type Cheque = Row<'ledgra_cheques'>

const records = defineRecords({
  table: 'ledgra_cheques',
  key: 'fiscora-cheques',
  scope: 'company_id',
  order: [['cheque_date', 'desc']],
  alsoChanges: ['ledgra_audit_log'],
})
const changes = ['ledgra_cheques', 'ledgra_audit_log'] as const

interface ChequeUpdate {
  success?: string
  /** Leaves out those that someone has voided meanwhile. */
  keepsVoid?: boolean
}

const update = (
  ids: readonly string[],
  values: Partial<Cheque>,
  { success, keepsVoid }: ChequeUpdate = {},
) =>
  write({
    run: async () => {
      const rows = await inParts(ids, (part) => {
        const asked = supabase.from('ledgra_cheques').update(values).in('id', part)
        return (keepsVoid ? asked.neq('status', 'voided') : asked).select('id')
      })
      if (rows.length === 0) {
        throw new Error('This cheque wasn’t changed. You may not have the right.')
      }
    },
    changes,
    success,
    failure: false,
  })

/** The number after the highest one of an account, with as many digits. */
export function nextChequeNumber(cheques: readonly Cheque[], bankAccountId: string): string {
  const numbers = cheques
    .filter((cheque) => cheque.bank_account_id === bankAccountId)
    .map(({ cheque_number }) => cheque_number ?? '')
    .filter((number) => /^\d{1,15}$/.test(number))
  const last = numbers.toSorted((a, b) => Number(b) - Number(a))[0]
  return last ? String(Number(last) + 1).padStart(last.length, '0') : '1001'
}

/** The paper cheques that the company writes. */
export function useCheques() {
  const { companyId } = useCompanyContext()
  const { rows, isLoading, query } = records.useList(companyId)

  const voidCheque = async ({ id, reason }: { id: string; reason: string }) => {
    const { data } = await supabase
      .from('ledgra_cheques')
      .select('status')
      .eq('id', id)
      .maybeSingle()
    const priorStatus = data?.status ?? 'issued'
    await update([id], {
      status: 'voided',
      voided_at: new Date().toISOString(),
      void_reason: reason.trim() || null,
    })
    financeToast.undo('Cheque voided', async () => {
      try {
        await update([id], { status: priorStatus, voided_at: null, void_reason: null })
        financeToast.restored('Cheque')
      } catch (error) {
        financeToast.error(error, 'Could not restore cheque')
      }
    })
    return { id, priorStatus }
  }

  return {
    cheques: rows,
    isLoading,
    query,
    create: async (cheque: Omit<NewRow<'ledgra_cheques'>, 'company_id'>) => {
      if (!companyId) throw new Error('No company')
      const added = await records.add({ company_id: companyId, status: 'draft', ...cheque })
      financeToast.created('Cheque')
      return added
    },
    markPrinted: (ids: readonly string[]) =>
      update(
        ids,
        { status: 'printed', printed_at: new Date().toISOString() },
        { success: 'Cheques marked printed', keepsVoid: true },
      ),
    voidCheque,
    remove: records.remove,
  }
}
