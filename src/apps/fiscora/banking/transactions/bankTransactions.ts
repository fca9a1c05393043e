import { supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { inParts } from '#core/data/inParts.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import {
  type BankTransactionInput,
  buildClassifyTxnPatch,
  buildExcludeTxnPatch,
  buildResetTxnPatch,
  type ClassifyInput,
  txnActionBlocker,
  validateBankTransaction,
} from '#lib/banking/bankTransactions.ts'
import { buildBankTxnJournalDraft, type PostedTxn } from '#lib/banking/journalDraft.ts'
import { bookedDigits } from '#lib/currency.ts'
import type { Json } from '#lib/database.generated.ts'
import { bankAccounts, taxRates } from '../../trade/choices.ts'
import { changeDocuments } from '../../trade/documents.ts'
import type { BankLine } from './bankLines.ts'

/** How one line of many fared. */
export interface BulkItemResult {
  txnId: string
  ok: boolean
  error?: string
}

const lineTables = ['ledgra_bank_transactions', 'ledgra_bank_accounts'] as const
const changeLines = <T>(run: () => Promise<T>, success?: string) =>
  write({ run, changes: lineTables, success, failure: false })

export async function createTransaction(companyId: string | null, input: BankTransactionInput) {
  if (!companyId) throw new Error('No company selected')
  const issues = validateBankTransaction(input)
  if (issues.length > 0) throw new Error(issues.map(({ message }) => message).join('; '))
  return changeLines(
    async () =>
      dataOf(
        await supabase
          .from('ledgra_bank_transactions')
          .insert({
            company_id: companyId,
            bank_account_id: input.bank_account_id!,
            date: input.date!,
            description: input.description!.trim(),
            amount: Number(input.amount),
            txn_type: input.txn_type!,
            reference: input.reference?.trim() || null,
            category: input.category?.trim() || null,
          })
          .select()
          .single(),
      )!,
    'Line added',
  )
}

type Patch =
  | ReturnType<typeof buildClassifyTxnPatch>
  | ReturnType<typeof buildExcludeTxnPatch>
  | ReturnType<typeof buildResetTxnPatch>

const moved = 'This line was changed meanwhile. Look at it again.'

/** Writes one patch to lines that still stand as they were seen, and says which were. */
async function patchLines(lines: readonly { id: string; status: string }[], patch: Patch) {
  const changed: string[] = []
  for (const [status, group] of Map.groupBy(lines, (line) => line.status)) {
    const ids = group.map(({ id }) => id)
    const rows = await inParts(ids, (part) =>
      supabase
        .from('ledgra_bank_transactions')
        .update(patch)
        .in('id', part)
        .eq('status', status)
        .select('id'),
    )
    changed.push(...rows.map(({ id }) => id))
  }
  return changed
}

const patchOne = (line: { id: string; status: string }, patch: Patch) =>
  changeLines(async () => {
    const [changed] = await patchLines([line], patch)
    if (!changed) throw new BackendError('conflict', moved)
  })

type Current = Pick<BankLine, 'id' | 'status' | 'journal_entry_id' | 'is_reconciled'>
const contextOf = ({ status, journal_entry_id, is_reconciled }: Current) => ({
  current_status: status,
  journal_entry_id,
  is_reconciled,
})

export const classifyTransaction = async (line: Current, input: ClassifyInput) =>
  patchOne(line, buildClassifyTxnPatch(input, contextOf(line)))
export const excludeTransaction = async (line: Current, notes?: string | null) =>
  patchOne(line, buildExcludeTxnPatch({ notes }, contextOf(line)))
export const resetTransaction = async (line: Current) =>
  patchOne(line, buildResetTxnPatch(contextOf(line)))

/** One decision for many lines: each that it isn't allowed for says why. */
async function patchMany(
  action: 'classify' | 'exclude' | 'reset',
  lines: readonly BankLine[],
  build: (line: BankLine) => Patch,
): Promise<BulkItemResult[]> {
  const results = new Map<string, BulkItemResult>()
  const patched: BankLine[] = []
  let patch: Patch | undefined
  for (const line of lines) {
    try {
      const blocker = txnActionBlocker(action, line)
      if (blocker) throw new Error(blocker)
      patch = build(line)
      patched.push(line)
    } catch (error) {
      results.set(line.id, { txnId: line.id, ok: false, error: (error as Error).message })
    }
  }
  if (patch) {
    const decided = patch
    const changed = new Set(await changeLines(() => patchLines(patched, decided)))
    for (const { id } of patched) {
      const ok = changed.has(id)
      results.set(id, { txnId: id, ok, ...(!ok && { error: moved }) })
    }
  }
  return lines.map(({ id }) => results.get(id)!)
}

export const bulkClassifyTransactions = (lines: readonly BankLine[], input: ClassifyInput) =>
  patchMany('classify', lines, (line) => buildClassifyTxnPatch(input, contextOf(line)))
export const bulkExcludeTransactions = (lines: readonly BankLine[], notes?: string) =>
  patchMany('exclude', lines, (line) => buildExcludeTxnPatch({ notes }, contextOf(line)))
export const bulkResetTransactions = (lines: readonly BankLine[]) =>
  patchMany('reset', lines, (line) => buildResetTxnPatch(contextOf(line)))

export type PostableLine = PostedTxn & { bank_account_id: string }

/** What drafts of the company's lines need to know, read once for all of them. */
async function draftsOf(companyId: string) {
  const [banks, rates] = await Promise.all([
    queryClient.fetchQuery(bankAccounts.list(companyId)),
    queryClient.fetchQuery(taxRates.list(companyId)),
  ])
  return (txn: PostableLine) => {
    const bank = banks.find(({ id }) => id === txn.bank_account_id)
    if (!bank?.account_id) throw new Error('Bank account is missing its ledger link')
    const tax_rate = txn.tax_rate_id ? rates.find(({ id }) => id === txn.tax_rate_id) : null
    if (txn.tax_rate_id && !tax_rate) throw new Error('Its tax rate could not be found')
    const { lines, description, reference, notes } = buildBankTxnJournalDraft({
      txn,
      bank_ledger_account_id: bank.account_id,
      currency: bank.currency,
      digits: bookedDigits(bank.currency),
      tax_rate,
    })
    return { lines: lines as unknown as Json, description, reference, notes }
  }
}

/** With `keepsCredit`, what a contact paid beyond all that is open stays as their credit. */
export const postTransaction = (companyId: string, txn: PostableLine, keepsCredit = false) =>
  changeDocuments(async () => {
    const { lines, description, reference, notes } = (await draftsOf(companyId))(txn)
    return callDatabase(keepsCredit ? 'ledgra_post_bank_txn_with_credit' : 'ledgra_post_bank_txn', {
      p_txn_id: txn.id,
      p_lines: lines,
      p_description: description,
      ...(reference && { p_reference: reference }),
      ...(notes && { p_notes: notes }),
    })
  }, 'Posted')

export async function bulkPostTransactions(
  companyId: string,
  selected: readonly { id: string }[],
): Promise<BulkItemResult[]> {
  const ids = selected.map(({ id }) => id)
  const draft = await draftsOf(companyId)
  // Read anew: a line may have been given another account since it was selected.
  const lines = await inParts(ids, (part) =>
    supabase.from('ledgra_bank_transactions').select().in('id', part),
  )
  const current = new Map(lines.map((line) => [line.id, line]))
  const failed: BulkItemResult[] = []
  const items = ids.flatMap((id) => {
    try {
      const txn = current.get(id)
      if (!txn) throw new Error(moved)
      return [{ txn_id: id, ...draft(txn) }]
    } catch (error) {
      failed.push({ txnId: id, ok: false, error: (error as Error).message })
      return []
    }
  })
  const posted = await changeDocuments(async () => {
    const results: BulkItemResult[] = []
    for (let from = 0; from < items.length; from += 100) {
      const part = await callDatabase('ledgra_post_bank_txns', {
        p_company_id: companyId,
        p_items: items.slice(from, from + 100),
      })
      results.push(...(part as unknown as BulkItemResult[]))
    }
    return results
  })
  return [...posted, ...failed]
}

/** What a line seems to be: money between two banks, or a contact's payment of open invoices or bills. */
export type RecognisedLine = { account_id: string | null; name: string } & (
  | { kind: 'transfer' }
  | {
      kind: 'invoice' | 'bill'
      contact_id: string
      /** Those that it would pay first stand first. */
      numbers: string[]
      amounts: number[]
    }
)

export const recognisedLine = (id: string, isOpen: boolean) =>
  tableQuery({
    key: ['fiscora-bank-txns', 'recognised', id],
    tables: ['ledgra_bank_transactions', 'ledgra_invoices', 'ledgra_bills', 'ledgra_contacts'],
    enabled: isOpen,
    read: async () =>
      (await callDatabase('ledgra_recognise_bank_line', {
        p_txn_id: id,
      })) as unknown as RecognisedLine | null,
  })

/** Takes back what was done with a line: its entry and payments, its transfer, or its match. */
export const takeBackTransaction = (id: string) =>
  changeDocuments(
    () => callDatabase('ledgra_unpost_bank_txn', { p_txn_id: id }),
    'Taken back. The line is open again.',
  )
