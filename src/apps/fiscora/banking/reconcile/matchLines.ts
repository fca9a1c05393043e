import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { inParts } from '#core/data/inParts.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import {
  buildTransferFromPair,
  scoreTransferMatch,
  type TransferLeg,
} from '#lib/banking/reconcile/transferMatch.ts'
import { addDays } from '#lib/day.ts'
import { plural } from '#lib/text.ts'
import { financeToast } from '../../kit/financeToast.ts'
import { changeDocuments } from '../../trade/documents.ts'
import { createTransfer } from '../accounts/transfers.ts'
import { type StatementLine, showSettled } from './reconciliationDesk.ts'

const changed = ['ledgra_bank_transactions', 'ledgra_bank_accounts'] as const

export async function matchLine(line: StatementLine, candidateId: string): Promise<void> {
  await changeDocuments(async () => {
    await callDatabase('ledgra_match_bank_lines', {
      p_line_id: line.id,
      p_candidate_id: candidateId,
    })
    showSettled(line.id, 'posted', candidateId)
  })
}

type Pair = { line_id: string; candidate_id: string }

/** Ties pairs that need nobody's eye, and says how many. */
export async function applyAutoMatches(companyId: string, pairs: readonly Pair[]): Promise<void> {
  const done = await write({
    run: async () => {
      let count = 0
      // In steps that hold up nobody else's work.
      for (let from = 0; from < pairs.length; from += 250) {
        count += await callDatabase('ledgra_match_bank_pairs', {
          p_company_id: companyId,
          p_pairs: pairs.slice(from, from + 250),
        })
      }
      return count
    },
    changes: changed,
  })
  if (done === pairs.length) {
    financeToast.success(`${plural(done, 'pair')} auto-matched and reconciled`)
    return
  }
  financeToast.error(`${plural(done, 'pair')} reconciled, ${pairs.length - done} failed`, {
    description: 'Re-run suggestions after the list refreshes to retry the failed pairs.',
  })
}

/** Notes of postings whether someone has seen them on the statement. */
export const reconcileTransactions = (ids: readonly string[], is_reconciled: boolean) =>
  write({
    run: async () => {
      const rows = await inParts(ids, (part) =>
        supabase
          .from('ledgra_bank_transactions')
          .update({ is_reconciled })
          .in('id', part)
          .select('id'),
      )
      if (rows.length !== ids.length) throw new Error('Some of these lines have changed.')
    },
    changes: changed,
  })

interface TransferCandidate extends TransferLeg {
  id: string
  bank_account_name: string | null
  currency: string
}

/** Lines of the company's other accounts that may be the other side of this one, the likeliest first. */
export const transferSuggestions = (
  companyId: string | null,
  line: StatementLine | undefined,
  currency: string | undefined,
) =>
  tableQuery({
    key: ['fiscora-bank-txns', 'transfers', line?.id],
    tables: ['ledgra_bank_transactions'],
    enabled: companyId !== null && line !== undefined,
    read: async (signal) => {
      const { date, amount, txn_type, bank_account_id } = line!
      const rows = dataOf(
        await supabase
          .from('ledgra_bank_transactions')
          .select(
            'id, bank_account_id, date, amount, txn_type, description, reference, account:ledgra_bank_accounts!inner(account_name, currency)',
          )
          .eq('company_id', companyId!)
          .neq('bank_account_id', bank_account_id)
          .eq('txn_type', txn_type === 'credit' ? 'debit' : 'credit')
          .in('status', ['uncategorized', 'ai_suggested', 'categorized'])
          .eq('from_books', false)
          .eq('is_reconciled', false)
          .is('transfer_id', null)
          // The ledger takes one amount for both sides.
          .eq('amount', amount)
          .gte('date', addDays(date, -7))
          .lte('date', addDays(date, 7))
          .order('id')
          .limit(500)
          .abortSignal(signal),
      )
      return (rows ?? [])
        .map(
          ({ account, ...row }): TransferCandidate => ({
            ...row,
            currency: account.currency,
            bank_account_name: account.account_name,
          }),
        )
        .flatMap((counterpart) => {
          const match = scoreTransferMatch({ ...line!, currency }, counterpart)
          return match ? [{ counterpart, match }] : []
        })
        .sort((a, b) => b.match.score - a.match.score)
    },
  })

export async function matchAsTransfer(
  companyId: string | null,
  line: StatementLine,
  counterpart: TransferCandidate,
): Promise<void> {
  const transfer = buildTransferFromPair(line, counterpart)
  if (!transfer) throw new Error('These two lines are no transfer.')
  const [from, to] = line.txn_type === 'debit' ? [line, counterpart] : [counterpart, line]
  await createTransfer(companyId, {
    ...transfer,
    // As both banks say it: dinars have thousandths.
    amount: line.amount,
    from_line_id: from.id,
    to_line_id: to.id,
  })
  showSettled(line.id)
}
