import { type Row, supabase } from '#core/data/client.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { defineRecords } from '#core/data/records.ts'
import { exactSum } from '#lib/number.ts'

export type BankStatementRecord = Row<'ledgra_bank_statements'>

export const bankStatements = defineRecords({
  table: 'ledgra_bank_statements',
  key: 'fiscora-bank-statements',
  scope: 'company_id',
  order: [['uploaded_at', 'desc']],
  messages: { removed: 'Statement deleted' },
  alsoChanges: ['ledgra_bank_statement_lines'],
})

export const bankStatementLines = (statementId: string) =>
  tableQuery({
    key: ['fiscora-bank-statement-lines', statementId],
    tables: ['ledgra_bank_statement_lines'],
    read: (signal) =>
      readAll((from, to) =>
        supabase
          .from('ledgra_bank_statement_lines')
          .select()
          .eq('statement_id', statementId)
          .order('line_number')
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      ),
  })

/** What went in and out, and what the account held, as far as the bank said it. */
export function sumStatement(lines: readonly { amount: number; balance: number | null }[]) {
  const amounts = lines.map(({ amount }) => amount)
  const first = lines.findIndex(({ balance }) => balance !== null)
  const last = lines.findLastIndex(({ balance }) => balance !== null)
  const told = first >= 0
  return {
    totalCredits: exactSum(amounts.filter((amount) => amount > 0)),
    totalDebits: -exactSum(amounts.filter((amount) => amount < 0)) + 0,
    openingBalance: told
      ? exactSum([lines[first]!.balance!, -exactSum(amounts.slice(0, first + 1))])
      : undefined,
    closingBalance: told
      ? exactSum([lines[last]!.balance!, ...amounts.slice(last + 1)])
      : undefined,
  }
}
