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

export function sumStatement(lines: readonly { amount: number; balance: number }[]) {
  const [first, last] = [lines[0], lines.at(-1)]
  const amounts = lines.map(({ amount }) => amount)
  return {
    totalCredits: exactSum(amounts.filter((amount) => amount > 0)),
    totalDebits: -exactSum(amounts.filter((amount) => amount < 0)) + 0,
    openingBalance: first ? exactSum([first.balance, -first.amount]) : 0,
    closingBalance: last?.balance ?? 0,
  }
}
