-- What is left of a credit follows from its uses.
create or replace function app.settle_credit(p_kind text, p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_used record;
  d jsonb := app.take_document(p_kind, p_id);
  v_total constant numeric := coalesce(d ->> 'amount', d ->> 'total');
begin
  execute format('select coalesce(sum(amount) filter (where bank_account_id is null), 0) as applied,
    coalesce(sum(amount) filter (where bank_account_id is not null), 0) as refunded from public.ledgra_credit_uses where %I = $1', p_kind || '_id')
  into v_used using p_id;
  d := jsonb_build_object('id', p_id, 'amount_applied', v_used.applied,
    'status', case when v_total - v_used.applied - v_used.refunded <= app.smallest_amount(d ->> 'currency') / 2 then 'closed' else 'open' end);
  if p_kind <> 'vendor_credit' then d := d || jsonb_build_object('amount_refunded', v_used.refunded); end if;
  perform app.write_row((select table_name from app.numbered where sequence_type = p_kind), d);
end $$;

create or replace function app.post_credit_note(p_id uuid) returns uuid language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_credit_notes;
begin
  select * into strict v from public.ledgra_credit_notes where id = p_id;
  return app.post_parts(v.company_id, jsonb_build_object('date', v.issue_date, 'description', 'Credit note ' || v.credit_number,
      'reference', v.credit_number, 'source_type', 'credit_note', 'source_id', v.id, 'currency', v.currency,
      'exchange_rate', v.exchange_rate, 'contact_id', v.contact_id),
    app.sales_parts('credit_note', 'Credit note ' || v.credit_number,
        (select jsonb_agg(l order by position) from public.ledgra_credit_note_lines l where credit_note_id = p_id), v.subtotal, v.tax_total)
      || app.part('credit_note', 'credit', v.total));
end $$;

-- A month is closed in the next one, when some of it is paid already: what was open on its last day counts.
create or replace function app.foreign_balances(p_company_id uuid, p_from date, p_to date)
returns table (kind text, account_id uuid, contact_id uuid, currency text, amount numeric, booked numeric)
language sql stable security definer set search_path = '' as $$
  with company as (select id, base_currency from public.ledgra_companies where id = p_company_id),
  documents as (
    select 'invoice' as kind, 1 as sign, i.contact_id, i.currency, i.exchange_rate, to_jsonb(i) as document, i.amount_due
      + (select coalesce(sum(p.amount), 0) from public.ledgra_invoice_payments p where p.invoice_id = i.id and p.payment_date > p_to)
      + (select coalesce(sum(u.amount), 0) from public.ledgra_credit_uses u where u.invoice_id = i.id and u.date > p_to) as open
    from company c join public.ledgra_invoices i on i.company_id = c.id
    where i.currency <> c.base_currency and i.issue_date between p_from and p_to and i.status not in ('draft', 'cancelled', 'void')
    union all
    select 'bill', -1, b.contact_id, b.currency, b.exchange_rate, to_jsonb(b), b.amount_due
      + (select coalesce(sum(p.amount), 0) from public.ledgra_bill_payments p where p.bill_id = b.id and p.payment_date > p_to)
      + (select coalesce(sum(u.amount), 0) from public.ledgra_credit_uses u where u.bill_id = b.id and u.date > p_to)
    from company c join public.ledgra_bills b on b.company_id = c.id
    where b.currency <> c.base_currency and b.issue_date between p_from and p_to and b.status not in ('draft', 'void')
  )
  select d.kind || 's', coalesce(app.control_account(d.kind, d.document),
      app.posting_account(p_company_id, case d.kind when 'invoice' then 'receivables' else 'payables' end)),
    d.contact_id, d.currency, d.sign * d.open, d.sign * d.open / coalesce(d.exchange_rate, 1)
  from documents d where d.open > 0
  union all
  select 'bank', m.account_id, null, m.currency, sum(m.amount), sum(m.booked) from (
    select a.account_id, a.currency, sum(l.base_debit - l.base_credit) as booked, case when e.currency = a.currency then sum(l.debit - l.credit)
      -- An entry in another currency moved as much as the account's own lines say; an opening balance has none.
      else coalesce((
        select sum(app.signed_sum(t.txn_type, t.amount)) from public.ledgra_bank_transactions t
        join public.ledgra_bank_accounts b on b.id = t.bank_account_id and b.account_id = a.account_id
        where t.journal_entry_id = e.id and t.status <> 'excluded' and not exists (select from public.ledgra_bank_transactions where matched_to = t.id)),
        sum(l.base_debit - l.base_credit) * app.exchange_rate(p_company_id, a.currency, e.date)) end as amount
    from company c
    join (select distinct company_id, b.account_id, b.currency from public.ledgra_bank_accounts b) a on a.company_id = c.id
    join public.ledgra_journal_lines l on l.account_id = a.account_id
    join public.ledgra_journal_entries e on e.id = l.journal_entry_id and e.is_posted and e.date <= p_to
    where a.currency <> c.base_currency
      -- Earlier revaluations moved no money.
      and not app.only_revalues(e)
    group by a.account_id, a.currency, e.id
  ) m where m.amount is not null
  group by m.account_id, m.currency
$$;

create or replace function public.ledgra_take_back_credit(p_use_id uuid, p_reason text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_credit_uses;
  v_kind text;
  v_credit uuid;
  v_target text;
  v_document uuid;
  c jsonb;
  d jsonb;
  v_used numeric;
begin
  select * into v from public.ledgra_credit_uses where id = p_use_id;
  perform app.require_finance(v.company_id, case when v.vendor_credit_id is null then 'sales.post' else 'purchases.post' end);
  v_kind := case when v.vendor_credit_id is not null then 'vendor_credit' when v.retainer_id is not null then 'retainer' else 'credit_note' end;
  v_credit := coalesce(v.vendor_credit_id, v.retainer_id, v.credit_note_id);
  v_target := case when v.invoice_id is not null then 'invoice' when v.bill_id is not null then 'bill' end;
  v_document := coalesce(v.invoice_id, v.bill_id);
  c := app.take_document(v_kind, v_credit);
  if v_target is not null then d := app.take_document(v_target, v_document); end if;
  if v.journal_entry_id is not null then perform app.unpay(v.journal_entry_id, p_reason); end if;
  delete from public.ledgra_credit_uses where id = p_use_id;
  perform app.settle_credit(v_kind, v_credit);
  v_used := (c ->> 'amount_applied')::numeric + coalesce((c ->> 'amount_refunded')::numeric, 0);
  perform app.even_out(c, app.control_account(v_kind, c), v.journal_entry_id, v_used, v_used - v.amount);
  if v_target is not null then
    perform app.settle(v_target, v_document);
    perform app.even_out(d, app.control_account(v_target, d), v.journal_entry_id, (d ->> 'amount_paid')::numeric,
      (app.document_row(v_target, v_document) ->> 'amount_paid')::numeric);
  end if;
end $$;
select app.offer('public.ledgra_take_back_credit(uuid,text)', 'authenticated');

-- The credit note that a refund drafted is thrown away: nothing is refunded yet.
create or replace function app.free_return() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_sales_returns set status = 'received', refund_credit_note_id = null where refund_credit_note_id = old.id;
  return null;
end $$;
