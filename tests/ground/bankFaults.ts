import type { TestCompany } from './financeCompany.ts'

/**
 * Where a company's ledger and the lines of its banks say different things: each entry on a bank account has just
 * one line that counts, pairs share their entry, and lines, ledger and balance come to the same. Nothing where all
 * agree. For accounts in the company's own currency that began with nothing.
 */
export async function bankFaults({ sql, companyId }: TestCompany): Promise<string[]> {
  const [row] = await sql<{ faults: string[] }>(
    `with banks as (
      select * from ledgra_bank_accounts b where company_id = $1
        and currency = (select base_currency from ledgra_companies where id = $1)
    ), lines as (
      select *, app.signed_sum(txn_type, amount) as moved from ledgra_bank_transactions where company_id = $1
    ), booked as (
      select e.*, b.id as bank_id, sum(l.base_debit - l.base_credit) as moved
      from ledgra_journal_entries e join ledgra_journal_lines l on l.journal_entry_id = e.id join banks b using (account_id)
      where e.is_posted and coalesce(e.source_type, '') not in ('opening_balance', 'migration', 'fx_revaluation') group by e.id, b.id
    ), faults as (
      select format('%s holds %s, its lines come to %s', account_name, balance, moved) as fault from banks b
      cross join lateral (select coalesce(sum(moved), 0) as moved from lines where bank_account_id = b.id and status <> 'excluded') l
      where balance <> moved
      union all
      select format('%s has %s in the ledger, its posted lines come to %s', account_name, ledger, told) from banks b
      cross join lateral (select coalesce(sum(moved), 0) as ledger from booked where bank_id = b.id) e
      cross join lateral (select coalesce(sum(moved), 0) as told from lines
        where bank_account_id = b.id and journal_entry_id is not null and status <> 'excluded') l
      where ledger <> told
      union all
      select format('%s has %s lines', entry_number, count) from booked e
      cross join lateral (select count(*) from lines where journal_entry_id = e.id and bank_account_id = bank_id and status <> 'excluded') l
      where moved <> 0 and reversal_id is null and source_type <> 'reversal' and source_step <> 'difference' and count <> 1
      union all
      select format('The pair of %s has come apart', t.id) from lines t join lines told on told.id = t.matched_to
      where told.journal_entry_id is distinct from t.journal_entry_id or told.status not in ('posted', 'reconciled')
    )
    select coalesce(array_agg(fault), '{}') as faults from faults`,
    [companyId],
  )
  return row!.faults
}
