import type { TestCompany } from './financeCompany.ts'

/**
 * Where a company's ledger and its documents say different things: what customers and suppliers owe, credits,
 * stock, and goods that are received and not billed. Nothing where all agree.
 */
export async function tradeFaults({
  sql,
  companyId,
}: TestCompany): Promise<Record<string, number>> {
  const [row] = await sql<{ faults: Record<string, number> }>(
    `with lines as (
      select l.* from ledgra_journal_lines l join ledgra_journal_entries e on e.id = l.journal_entry_id
      where e.is_posted and e.company_id = $1
    ), held as (
      select purpose, coalesce(sum(base_debit - base_credit), 0) as amount
      from unnest('{receivables,payables,inventory,customer_credits,supplier_credits,goods_not_billed,inventory_in_transit}'::text[]) purpose
      left join lines on account_id = app.posting_account($1, purpose) group by 1
    ), owed as (
      -- Each part of a document is booked at its rate and rounded, so the rest is a difference of two.
      select purpose, sum(side * (round(whole / coalesce(rate, 1), 2) - round(used / coalesce(rate, 1), 2))) as amount from (
        select 'receivables' as purpose, 1 as side, total as whole, amount_paid as used, exchange_rate as rate, status, company_id from ledgra_invoices
        union all select 'payables', -1, total, amount_paid, exchange_rate, status, company_id from ledgra_bills
        union all select 'customer_credits', -1, total, amount_applied + amount_refunded, exchange_rate, status, company_id from ledgra_credit_notes
        union all select 'customer_credits', -1, amount, amount_applied + amount_refunded, exchange_rate, status, company_id from ledgra_retainers
        union all select 'supplier_credits', 1, amount, amount_applied, exchange_rate, status, company_id from ledgra_vendor_credits
      ) documents where company_id = $1 and status not in ('draft', 'cancelled', 'void') group by 1
      union all select 'inventory', sum(value) from ledgra_stock_locations where company_id = $1
      union all select 'inventory_in_transit', sum(in_transit_value) from ledgra_stock_transfers where company_id = $1
      union all select 'goods_not_billed', (
          select coalesce(sum(received_cost), 0) from ledgra_bill_lines l join ledgra_bills b on b.id = l.bill_id
          where b.company_id = $1 and b.status not in ('draft', 'void'))
        - (select coalesce(sum(accrued_cost), 0) from ledgra_goods_receipt_lines where company_id = $1)
    ), moved as (
      select item_id, warehouse_id, sum(quantity_delta) as quantity, sum(value_delta) as value
      from ledgra_stock_movements where company_id = $1 group by 1, 2
    ), differences as (
      select 'balance' as what, sum(base_debit - base_credit) as amount from lines
      union all select purpose, held.amount - coalesce(owed.amount, 0) from held left join owed using (purpose)
      union all select 'movements', count(*) from ledgra_stock_locations l left join moved m using (item_id, warehouse_id)
        where l.company_id = $1 and (l.quantity_on_hand, l.value) is distinct from (coalesce(m.quantity, 0), coalesce(m.value, 0))
    )
    select coalesce(jsonb_object_agg(what, amount), '{}') as faults from differences where amount <> 0`,
    [companyId],
  )
  return row!.faults
}
