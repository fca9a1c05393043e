import { supabase } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import { pairWithBooks } from '#lib/banking/pairWithBooks.ts'
import type { BankStatement, StatementLine } from '#lib/banking/parseBankStatement.ts'
import type { SimpleRule } from '#lib/banking/simpleRules.ts'
import type { Json } from '#lib/database.generated.ts'
import { addDays } from '#lib/day.ts'
import { runRulesOn, suggestAccountsFor } from '../rules/bankRules.ts'

type SealedLine = Pick<StatementLine, 'date' | 'description' | 'amount' | 'txn_type'>

/** What became of a statement's lines. */
export interface ImportOutcome {
  added: number
  /** They came with an earlier file. */
  known: number
  /** New to the books, but of a month that is reconciled and sealed. */
  sealed: SealedLine[]
  /** The books told of them already. */
  matched: number
  /** Rules decided about them, and posted some. */
  classified: number
  posted: number
  /** Why a line that a rule decided about couldn't be posted. */
  problem?: string | null
}

interface ImportOptions {
  companyId: string
  bankAccountId: string
  fileName: string
  statement: BankStatement
  /** The file shows money in and out the other way round, and the next one will too. */
  isTurned: boolean
  /** How lines are tied to what the books know; not at all without it. */
  matching?: Parameters<typeof pairWithBooks>[2]
  /** What the banking defaults say of lines that no rule takes. */
  simpleRules: readonly SimpleRule[]
  /** So many of the lines that rules know are done. */
  onProgress?: (done: number, total: number) => void
}

const changed = [
  'ledgra_bank_transactions',
  'ledgra_bank_accounts',
  'ledgra_bank_statements',
  'ledgra_bank_statement_lines',
] as const

async function matchWithBooks(
  companyId: string,
  bankAccountId: string,
  added: ReadonlySet<string>,
  { lines }: BankStatement,
  matching: NonNullable<ImportOptions['matching']>,
): Promise<number> {
  // Some files are in the order of amounts or names.
  const days = lines.map(({ date }) => date).sort()
  const [first, last] = [days[0]!, days.at(-1)!]
  const reach = Math.max(14, matching.mostDays)
  const read = (from: string, to: string, status: string, from_books: boolean) =>
    readAll((start, end) =>
      supabase
        .from('ledgra_bank_transactions')
        .select('id, date, amount, txn_type, description, reference')
        .match({ bank_account_id: bankAccountId, status, from_books })
        .match({ is_reconciled: false, is_taken_back: false })
        .gte('date', from)
        .lte('date', to)
        .order('id')
        .range(start, end),
    )
  const booked = await read(addDays(first, -reach), addDays(last, reach), 'posted', true)
  if (booked.length === 0) return 0
  const told = (await read(first, last, 'uncategorized', false)).filter(({ id }) => added.has(id))
  const pairs = pairWithBooks(told, booked, matching)
  let count = 0
  for (let from = 0; from < pairs.length; from += 500) {
    count += await callDatabase('ledgra_match_bank_pairs', {
      p_company_id: companyId,
      p_pairs: pairs.slice(from, from + 500) as unknown as Json,
    })
  }
  return count
}

/** Brings a statement in, ties its lines to what the books know, and has the rules look at the others. */
export async function importStatement({
  companyId,
  bankAccountId,
  fileName,
  statement,
  isTurned,
  matching,
  simpleRules,
  onProgress,
}: ImportOptions): Promise<ImportOutcome> {
  const { added, known, sealed } = await write({
    run: async () =>
      (await callDatabase('ledgra_import_bank_lines', {
        p_bank_account_id: bankAccountId,
        p_lines: statement.lines as unknown as Json,
        p_statement: {
          file_name: fileName,
          ...statement.metadata,
          inverted: isTurned,
          ...(statement.closingBalance !== undefined && {
            closing_balance: statement.closingBalance,
          }),
        },
      })) as unknown as {
        added: string[]
        known: number
        sealed: SealedLine[]
      },
    changes: changed,
    failure: false,
  })
  const outcome = { added: added.length, known, sealed, matched: 0, classified: 0, posted: 0 }
  if (added.length === 0) return outcome
  // The lines are in. What follows can be done again by hand, so its failure is told and takes nothing back.
  try {
    if (matching) {
      outcome.matched = await write({
        run: () => matchWithBooks(companyId, bankAccountId, new Set(added), statement, matching),
        changes: changed,
        failure: false,
      })
    }
    const run = await runRulesOn(companyId, added, onProgress)
    await write({
      run: () => suggestAccountsFor(companyId, added, simpleRules),
      changes: changed,
      failure: false,
    })
    return { ...outcome, classified: run.applied, posted: run.posted, problem: run.error }
  } catch (error) {
    return { ...outcome, problem: (error as Error).message }
  }
}
