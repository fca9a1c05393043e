-- Finance: every month keeps its own figures.

-- What settled an invoice or a bill from one day until it was taken back on a later one. Who owed what in between follows from it.
create table public.ledgra_settled_before (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  created_at timestamptz not null default clock_timestamp(),
  invoice_id uuid,
  bill_id uuid,
  what text not null,
  amount numeric not null,
  date date not null,
  taken_back_on date not null check (taken_back_on > date),
  check (num_nonnulls(invoice_id, bill_id) = 1)
);
select app.tie_finance('public.ledgra_settled_before');
alter table public.ledgra_settled_before
  add foreign key (invoice_id, company_id) references public.ledgra_invoices (id, company_id) on delete cascade,
  add foreign key (bill_id, company_id) references public.ledgra_bills (id, company_id) on delete cascade;
create index on public.ledgra_settled_before (company_id);
create index on public.ledgra_settled_before (invoice_id) where invoice_id is not null;
create index on public.ledgra_settled_before (bill_id) where bill_id is not null;
select app.protect_finance('public.ledgra_settled_before', 'reports.view', 'accounting.post');
revoke insert, update, delete on public.ledgra_settled_before from authenticated;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.post_goods_receipt(uuid,integer);

drop function ledgra_receive_transfer(uuid,jsonb);

drop function ledgra_take_back_refund(uuid,text);

drop function ledgra_take_back_landed_cost(uuid);

drop function app.reject_expense(uuid,text);

drop function ledgra_reject_expense(uuid,text);

drop function ledgra_move_reimbursement_run(uuid,text);

drop function app.value_without_receipt(ledgra_goods_receipts);

drop function ledgra_save_count_entries(uuid,jsonb);

drop function ledgra_deliver_invoice(uuid,uuid);

drop function app.unpay(uuid,text);

drop function ledgra_take_back_credit(uuid,text);

drop function ledgra_delete_payment(text,uuid,text);

drop function app.take_payments_back(uuid,text);

create or replace function app.take_difference_back(v public.ledgra_bank_transactions) returns void
language plpgsql security definer set search_path = '' as $$
declare e public.ledgra_journal_entries;
begin
  select * into e from public.ledgra_journal_entries where id = app.entry_of(v.company_id, 'bank_txn', v.id, 'difference');
  if e.id is null then return; end if;
  perform app.take_entry_back(e.id);
end $$;

create or replace function public.ledgra_take_back_credit(p_use_id uuid, p_reason text default null, p_date date default null) returns void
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
  if v.journal_entry_id is not null then
    perform app.remember_settled(app.take_entry_back(v.journal_entry_id, p_reason, p_date), v_kind, to_jsonb(v));
  end if;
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

select app.offer('public.ledgra_take_back_credit(uuid,text,date)', 'authenticated');

create or replace function app.foreign_balances(p_company_id uuid, p_from date, p_to date)
returns table (kind text, account_id uuid, contact_id uuid, currency text, amount numeric, booked numeric)
language sql stable security definer set search_path = '' as $$
  with company as (select id, base_currency from public.ledgra_companies where id = p_company_id),
  documents as (
    select 'invoice' as kind, 1 as sign, i.contact_id, i.currency, i.exchange_rate, to_jsonb(i) as document, o.open
    from company c cross join app.owed_on('invoice', c.id, p_to) o join public.ledgra_invoices i on i.id = o.id
    where i.currency <> c.base_currency and i.issue_date between p_from and p_to
    union all
    select 'bill', -1, b.contact_id, b.currency, b.exchange_rate, to_jsonb(b), o.open
    from company c cross join app.owed_on('bill', c.id, p_to) o join public.ledgra_bills b on b.id = o.id
    where b.currency <> c.base_currency and b.issue_date between p_from and p_to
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

create or replace function public.ledgra_make_statements(
  p_company_id uuid, p_contact_id uuid, p_from date, p_to date, p_message text default null, p_id uuid default null
) returns uuid[] language plpgsql security definer set search_path = '' as $$
declare
  v record;
  s public.ledgra_customer_statements;
  v_ids uuid[] := '{}';
  v_row jsonb;
begin
  perform app.require_finance(p_company_id, 'sales.edit');
  perform app.lock_books(p_company_id);
  if p_to < p_from then
    raise exception 'Period start must be on or before period end.' using errcode = '23514';
  elsif not exists (select from public.ledgra_contacts where id = p_contact_id and company_id = p_company_id) then
    raise exception 'Customer not found' using errcode = 'PT404';
  end if;
  if p_id is not null then
    select * into s from public.ledgra_customer_statements where id = p_id and company_id = p_company_id and contact_id = p_contact_id;
    if s.id is null then raise exception 'Statement not found' using errcode = 'PT404'; end if;
  end if;
  for v in
    with moves as (select * from app.customer_moves(p_contact_id) where date <= p_to),
    open as (select currency, invoice_id, sum(amount) as rest from moves group by 1, 2 having sum(amount) > 0),
    aged as (select o.currency, o.rest, p_to - i.due_date as late from open o join public.ledgra_invoices i on i.id = o.invoice_id),
    buckets as (
      select currency, jsonb_build_object('current', coalesce(sum(rest) filter (where late <= 0), 0),
        '30', coalesce(sum(rest) filter (where late between 1 and 30), 0), '60', coalesce(sum(rest) filter (where late between 31 and 60), 0),
        '90', coalesce(sum(rest) filter (where late between 61 and 90), 0), '120plus', coalesce(sum(rest) filter (where late > 90), 0)) as aging
      from aged group by 1),
    sums as (
      select currency, coalesce(sum(amount) filter (where date < p_from), 0) as forward,
        coalesce(sum(amount) filter (where date >= p_from and what in ('invoice', 'void')), 0) as invoiced,
        coalesce(-sum(amount) filter (where date >= p_from and what not in ('invoice', 'void')), 0) as paid,
        sum(amount) as closing, bool_or(date >= p_from) as has_moved
      from moves group by 1)
    select sums.*, aging from sums left join buckets using (currency)
    where (has_moved or closing <> 0 or currency = s.currency) and (s.id is null or currency = s.currency)
    union all
    -- Someone without any movement gets a statement that says so.
    select coalesce(s.currency, c.currency, b.base_currency), 0, 0, 0, 0, false, null
    from public.ledgra_contacts c join public.ledgra_companies b on b.id = c.company_id
    where c.id = p_contact_id and not exists (select from moves where s.id is null or currency = s.currency)
    order by 1
  loop
    v_row := jsonb_build_object('contact_id', p_contact_id, 'company_id', p_company_id, 'period_start', p_from, 'period_end', p_to,
      'currency', v.currency, 'balance_forward', v.forward, 'total_invoiced', v.invoiced, 'total_paid', v.paid, 'closing_balance', v.closing,
      'aging', v.aging) || case when p_message is not null then jsonb_build_object('message', p_message) else '{}' end;
    v_ids := v_ids || app.write_row('ledgra_customer_statements', v_row || case when s.id is not null then jsonb_build_object('id', s.id)
      else jsonb_build_object('status', 'issued', 'statement_number', app.next_number(p_company_id, 'statement', 'ST')) end);
  end loop;
  return v_ids;
end $$;

select app.offer('public.ledgra_make_statements(uuid,uuid,date,date,text,uuid)', 'authenticated');

create or replace function app.move_document(p_kind text, p_id uuid, p_status text, p_details jsonb default '{}') returns void
language plpgsql security definer set search_path = '' as $$
declare
  d jsonb := app.take_document(p_kind, p_id);
  v_company constant uuid := d ->> 'company_id';
  v_from constant text := d ->> 'status';
  v_due constant numeric := d ->> 'amount_due';
  v_today constant date := (now() at time zone 'utc')::date;
  v jsonb := '{}';
  v_note uuid;
  v_parts jsonb;
begin
  if v_from = p_status then return; end if;
  if p_status = 'void' and p_kind <> 'payment_run' then
    if coalesce((d ->> 'amount_paid')::numeric, 0) + coalesce((d ->> 'amount_applied')::numeric, 0) + coalesce((d ->> 'amount_refunded')::numeric, 0) > 0 then
      raise exception '% is paid or used in part. Take that back first.', d ->> 'number' using errcode = 'PT409';
    end if;
    if p_kind = 'invoice' then perform app.refuse_credited(p_id); end if;
    if d ->> 'journal_entry_id' is not null then
      perform app.take_entry_back((d ->> 'journal_entry_id')::uuid, p_details ->> 'reason', (p_details ->> 'date')::date);
    end if;
  end if;

  case p_kind || ' ' || p_status
  when 'invoice sent' then
    if v_from = 'draft' then v := jsonb_build_object('journal_entry_id', app.post_invoice(p_id), 'sent_at', now()); end if;
  when 'invoice paid' then
    if v_from = 'draft' then perform app.move_document(p_kind, p_id, 'sent'); end if;
    if v_due > app.smallest_amount(d ->> 'currency') then
      perform app.record_payment('invoice', p_id, jsonb_build_object('amount', v_due, 'payment_date', v_today, 'payment_method', 'manual',
        'reference', 'Marked paid') || p_details);
      return;
    end if;
    v := jsonb_build_object('paid_at', now());
  when 'bill awaiting_payment' then
    if v_from = 'draft' then v := jsonb_build_object('journal_entry_id', app.post_bill(p_id)); end if;
  when 'credit_note open' then
    if v_from = 'draft' then v := jsonb_build_object('journal_entry_id', app.post_credit_note(p_id)); end if;
  when 'retainer open', 'vendor_credit open' then
    if v_from = 'draft' then
      v := jsonb_build_object('journal_entry_id', app.post_parts(v_company, jsonb_build_object('date', d ->> 'issue_date',
          'description', case p_kind when 'retainer' then 'Retainer ' else 'Vendor credit ' end || (d ->> 'number'), 'reference', d ->> 'number',
          'source_type', p_kind, 'source_id', p_id, 'currency', d ->> 'currency', 'exchange_rate', d -> 'exchange_rate', 'contact_id', d -> 'contact_id'),
        app.part(p_kind, 'credit', (d ->> 'amount')::numeric) || app.part(p_kind, case p_kind when 'retainer' then 'money' else 'cost' end,
          (d ->> 'amount')::numeric, jsonb_build_object('account_id', coalesce(app.money_account(v_company, p_details), (d ->> 'account_id')::uuid)))));
    end if;
  when 'delivery_note shipped' then
    update public.ledgra_delivery_notes set ship_date = coalesce((p_details ->> 'date')::date, ship_date, v_today) where id = p_id;
    v := jsonb_build_object('journal_entry_id', app.ship_delivery_note(p_id));
  when 'delivery_note delivered' then
    v := jsonb_build_object('delivered_date', greatest(v_today, (d ->> 'ship_date')::date));
  when 'goods_receipt posted' then
    v := jsonb_build_object('journal_entry_id', app.post_goods_receipt(p_id), 'posted_at', now());
  when 'goods_receipt cancelled' then
    if v_from = 'posted' then perform app.post_goods_receipt(p_id, -1, (p_details ->> 'date')::date); end if;
  when 'sales_return received' then
    v := jsonb_build_object('journal_entry_id', app.receive_return(p_id), 'received_at', now());
  when 'purchase_order cancelled' then
    if exists (select from public.ledgra_purchase_order_lines l, app.unbilled_goods(l.id) u where l.po_id = p_id and u.quantity < 0) then
      raise exception 'Goods of this order are billed and still to come. Void the bill first.' using errcode = 'PT409';
    end if;
  when 'sales_return refunded' then
    if exists (select from public.ledgra_invoices where id = (d ->> 'original_invoice_id')::uuid and status in ('void', 'cancelled')) then
      raise exception 'The invoice of this return is void, so nothing was paid for the goods.' using errcode = 'PT409';
    end if;
    if d ->> 'refund_method' = 'credit_note' then
      v_note := app.save_document(v_company, 'credit_note', jsonb_build_object('contact_id', d -> 'contact_id', 'invoice_id', d -> 'original_invoice_id',
        'reason', trim(format('RMA %s: %s', d ->> 'number', d ->> 'reason')), 'issue_date', d -> 'return_date', 'currency', d -> 'currency',
          'exchange_rate', d -> 'exchange_rate'),
        app.returned_lines(p_id));
      v := jsonb_build_object('refund_credit_note_id', v_note);
    else
      v_parts := app.sales_parts('return_repaid', 'Return ' || (d ->> 'number'), app.returned_lines(p_id), 0, 0);
      perform app.post_parts(v_company, jsonb_build_object('date', coalesce((p_details ->> 'date')::date, v_today), 'description', 'Refund of return ' || (d ->> 'number'),
          'reference', d ->> 'number', 'source_type', 'sales_return', 'source_id', p_id, 'source_step', 'refunded', 'currency', d -> 'currency',
          'exchange_rate', d -> 'exchange_rate', 'contact_id', d -> 'contact_id'),
        v_parts || app.part('return_repaid', 'money', (select sum((p ->> 'amount')::numeric) from jsonb_array_elements(v_parts) p),
          jsonb_build_object('account_id', app.money_account(v_company, p_details))));
    end if;
  when 'payment_run processed' then
    v := jsonb_build_object('journal_entry_id', app.process_payment_run(p_id), 'processed_at', now());
  when 'payment_run void' then
    perform app.take_payments_back((d ->> 'journal_entry_id')::uuid, p_details ->> 'reason', (p_details ->> 'date')::date);
  else null;
  end case;
  perform app.write_row((select table_name from app.numbered where sequence_type = p_kind), v || jsonb_build_object('id', p_id, 'status', p_status));
end $$;

create or replace function app.make_next(p_kind text, p_id uuid, p_to text) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  d jsonb := app.take_document(p_kind, p_id);
  v_company constant uuid := d ->> 'company_id';
  v_today constant date := (now() at time zone 'utc')::date;
  v_step constant text := p_kind || ' ' || p_to;
  v_terms int;
  v_next jsonb;
  v_lines jsonb;
  v_refusal text;
  v_id uuid;
begin
  select payment_terms into v_terms from public.ledgra_contacts where id = (d ->> 'contact_id')::uuid;
  v_lines := case when v_step = 'delivery_note invoice' then app.delivered_lines(p_id)
    when v_step = 'sales_order delivery_note' then (
      select jsonb_agg(jsonb_build_object('item_id', item_id, 'description', description, 'quantity', quantity - shipped_quantity,
        'sales_order_line_id', id) order by position)
      from public.ledgra_sales_order_lines where order_id = p_id and quantity > shipped_quantity and fulfillment_method = 'stock')
    when v_step = 'invoice delivery_note' then app.undelivered_goods(p_id)
    else app.open_lines(p_kind, p_id, p_to) end;
  v_refusal := case
    when v_step in ('estimate invoice', 'estimate sales_order') then case
      when coalesce(d ->> 'converted_invoice_id', d ->> 'converted_sales_order_id') is not null then 'This estimate was already converted.'
      when d ->> 'status' not in ('accepted', 'sent') then 'Send the estimate first: only sent or accepted ones are converted.'
      when v_lines is null then 'This estimate has no lines.'
      when (d ->> 'expiry_date')::date < v_today then 'This estimate has expired.' end
    when v_step = 'sales_order invoice' then case
      when d ->> 'converted_invoice_id' is not null then 'Already converted'
      when d ->> 'status' = 'cancelled' then 'Cancelled orders cannot be converted'
      when not exists (select from public.ledgra_sales_order_lines where order_id = p_id) then 'Order has no lines'
      when v_lines is null then 'Everything on this order is invoiced with its delivery notes.' end
    when v_step = 'sales_order delivery_note' then case
      when d ->> 'status' = 'cancelled' then 'This order is cancelled.'
      when v_lines is null then 'Everything on this order is packed or shipped.' end
    when v_step = 'invoice delivery_note' then case when v_lines is null then 'Nothing on this invoice is still to leave the stock.' end
    when v_step = 'delivery_note invoice' then case
      when d ->> 'invoice_id' is not null then 'This delivery note is already invoiced.'
      when exists (
        select from public.ledgra_sales_orders o join public.ledgra_invoices v on v.id = o.converted_invoice_id
        where o.id = (d ->> 'sales_order_id')::uuid and v.status not in ('void', 'cancelled')
      ) then 'These goods were invoiced with their order.'
      when d ->> 'status' not in ('shipped', 'delivered') then 'Ship the delivery note before invoicing it.'
      when v_lines is null then 'This delivery note has no quantities to invoice.' end
    when v_step = 'purchase_order bill' then case
      when d ->> 'linked_bill_id' is not null then 'PO already has a linked bill'
      when not exists (select from public.ledgra_purchase_order_lines where po_id = p_id) then 'PO has no lines to convert'
      when d ->> 'status' = 'cancelled' then 'Cannot convert a cancelled PO'
      when d ->> 'status' = 'draft' then 'Send the PO before converting to a bill'
      when v_lines is null then 'Nothing on this PO was received that isn''t billed.' end
    else 'This can''t be made from the other.' end;
  if v_refusal is not null then raise exception '%', v_refusal using errcode = 'PT409'; end if;

  v_next := jsonb_build_object('contact_id', d -> 'contact_id', 'notes', d -> 'notes') || case p_to
    when 'invoice' then jsonb_build_object('issue_date', v_today, 'due_date', v_today + coalesce(case when p_kind = 'delivery_note' then v_terms end, 30))
    when 'bill' then jsonb_build_object('issue_date', v_today, 'due_date', v_today + coalesce(v_terms, 30), 'purchase_order_id', p_id)
    when 'sales_order' then jsonb_build_object('issue_date', v_today, 'status', 'open', 'source_estimate_id', p_id)
    -- Goods leave on the day of their sale, also when that is written up later.
    else case p_kind when 'invoice' then jsonb_build_object('invoice_id', p_id, 'ship_date', least((d ->> 'issue_date')::date, v_today))
      else jsonb_build_object('sales_order_id', p_id, 'ship_date', (
        select least(issue_date, v_today) from public.ledgra_invoices where id = (d ->> 'converted_invoice_id')::uuid)) end end;
  if p_kind = 'delivery_note' then
    v_next := v_next || coalesce(
      (select jsonb_build_object('currency', currency, 'salesperson_id', salesperson_id, 'exchange_rate',
         coalesce(app.exchange_rate(v_company, currency, v_today), exchange_rate))
       from public.ledgra_sales_orders where id = (d ->> 'sales_order_id')::uuid),
      (select jsonb_build_object('currency', currency) from public.ledgra_contacts where id = (d ->> 'contact_id')::uuid), '{}');
  elsif p_to <> 'delivery_note' then
    v_next := v_next || jsonb_build_object('currency', d -> 'currency', 'terms', d -> 'terms',
        -- Each paper is booked at the rate of its own day.
        'exchange_rate', coalesce(app.exchange_rate(v_company, d ->> 'currency', v_today), (d ->> 'exchange_rate')::numeric))
      || case when d ? 'salesperson_id' then jsonb_build_object('salesperson_id', d -> 'salesperson_id') else '{}' end;
  end if;
  v_id := app.save_document(v_company, p_to, v_next, v_lines);

  case v_step
  when 'estimate invoice' then
    update public.ledgra_estimates set status = 'converted', converted_invoice_id = v_id where id = p_id;
  when 'estimate sales_order' then
    update public.ledgra_estimates set status = 'accepted', converted_sales_order_id = v_id where id = p_id;
  when 'sales_order invoice' then
    update public.ledgra_sales_orders set status = 'closed', converted_invoice_id = v_id where id = p_id;
  when 'delivery_note invoice' then
    update public.ledgra_delivery_notes set invoice_id = v_id where id = p_id;
  when 'purchase_order bill' then
    update public.ledgra_purchase_orders set linked_bill_id = v_id where id = p_id;
  else null;
  end case;
  return v_id;
end $$;

create or replace function app.reject_expense(p_id uuid, p_reason text, p_date date default null) returns public.ledgra_expenses language plpgsql security definer set search_path = '' as $$
declare
  e public.ledgra_expenses := app.expense_for_change(p_id);
  v_run text;
begin
  if e.status = 'reimbursed' then
    raise exception 'Already reimbursed' using errcode = 'PT409';
  elsif e.status = 'approved' then
    select r.run_number into v_run from public.ledgra_reimbursement_run_lines l join public.ledgra_reimbursement_runs r on r.id = l.run_id
    where l.expense_id = p_id and l.is_held and r.status in ('approved', 'partially_failed');
    if v_run is not null then
      raise exception 'This expense is about to be paid with run %. Take it out of the run first.', v_run using errcode = 'PT409';
    end if;
    if e.journal_entry_id is not null then perform app.take_entry_back(e.journal_entry_id, p_reason, p_date); end if;
  end if;
  update public.ledgra_expenses set status = 'rejected', rejected_reason = p_reason, journal_entry_id = null, approved_by = null, approved_at = null
  where id = p_id returning * into e;
  return e;
end $$;

create or replace function public.ledgra_reject_expense(p_id uuid, p_reason text, p_date date default null) returns public.ledgra_expenses
language plpgsql security definer set search_path = '' as $$
declare
  v_reason constant text := trim(p_reason);
  e public.ledgra_expenses;
  r public.ledgra_approval_requests;
begin
  select * into e from public.ledgra_expenses where id = p_id;
  perform app.require_finance(e.company_id, null);
  if coalesce(v_reason, '') = '' then
    raise exception 'Provide a rejection reason' using errcode = '23514';
  end if;
  e := app.expense_for_change(p_id);
  select * into r from public.ledgra_approval_requests where document_id = p_id and status = 'pending';
  if r.id is not null and app.may_decide(r) then
    perform public.ledgra_decide_approval(r.id, 'rejected', v_reason);
    select * into e from public.ledgra_expenses where id = p_id;
    return e;
  end if;
  perform app.require_decider(e.company_id, 'expenses.approve', 'expense', p_id, e.submitted_by);
  perform app.end_requests(p_id);
  return app.reject_expense(p_id, v_reason, p_date);
end $$;

select app.offer('public.ledgra_reject_expense(uuid,text,date)', 'authenticated');

create or replace function app.open_day(p_company_id uuid, p_date date, p_account_ids uuid[] default '{}') returns date
language sql stable security definer set search_path = '' as $$
  select case when app.closed_because(p_company_id, p_date, p_account_ids) is null then p_date else (now() at time zone 'utc')::date end
$$;

create or replace function app.day_to_take_back(p_entry_id uuid) returns date
language sql stable security definer set search_path = '' as $$
  select app.open_day(company_id, date, array(select account_id from public.ledgra_journal_lines where journal_entry_id = p_entry_id))
  from public.ledgra_journal_entries where id = p_entry_id
$$;

create or replace function public.ledgra_day_to_take_back(p_entry_id uuid) returns date
language plpgsql stable security definer set search_path = '' as $$
begin
  if not (select company_id from public.ledgra_journal_entries where id = p_entry_id) = any (app.my_finance_companies()) then
    raise exception 'Entry not found' using errcode = 'PT404';
  end if;
  return app.day_to_take_back(p_entry_id);
end $$;

select app.offer('public.ledgra_day_to_take_back(uuid)', 'authenticated');

create or replace function app.take_entry_back(p_entry_id uuid, p_reason text default null, p_date date default null) returns date
language plpgsql security definer set search_path = '' as $$
declare
  v_booked constant date := (select date from public.ledgra_journal_entries where id = p_entry_id);
  v_date constant date := coalesce(p_date, app.day_to_take_back(p_entry_id));
begin
  if v_date < v_booked then
    raise exception 'This was booked on %, so it can''t be taken back before.', v_booked using errcode = '23514';
  end if;
  perform app.reverse_entry(p_entry_id, v_date, p_reason);
  return v_date;
end $$;

create or replace function app.owed_moves(p_kind text, p_company_id uuid, p_to date default null, p_contact_id uuid default null)
returns table (document_id uuid, date date, sort int, what text, amount numeric)
language sql stable security definer set search_path = '' as $$
  with documents as materialized (
    select d.id, d.date, d.total, d.paid_before, case when d.status = 'void' then coalesce(r.date, d.date) end as void_on
    from (
      select id, issue_date as date, total, paid_before, status, journal_entry_id from public.ledgra_invoices
      where p_kind = 'invoice' and company_id = p_company_id and status not in ('draft', 'cancelled') and (p_contact_id is null or contact_id = p_contact_id)
      union all
      select id, issue_date, total, paid_before, status, journal_entry_id from public.ledgra_bills
      where p_kind = 'bill' and company_id = p_company_id and status <> 'draft' and (p_contact_id is null or contact_id = p_contact_id)
    ) d
    left join public.ledgra_journal_entries e on d.status = 'void' and e.id = d.journal_entry_id
    left join public.ledgra_journal_entries r on r.id = e.reversal_id
  ), settled as (
    select p.invoice_id as document_id, p.payment_date as date, 'payment' as what, p.amount, null::date as taken_back_on
    from public.ledgra_invoice_payments p where p_kind = 'invoice' and p.company_id = p_company_id
    union all
    select p.bill_id, p.payment_date, 'payment', p.amount, null
    from public.ledgra_bill_payments p where p_kind = 'bill' and p.company_id = p_company_id
    union all
    select coalesce(u.invoice_id, u.bill_id), u.date,
      case when u.vendor_credit_id is not null then 'vendor_credit' when u.retainer_id is not null then 'retainer' else 'credit_note' end, u.amount, null
    from public.ledgra_credit_uses u where u.company_id = p_company_id
    union all
    select coalesce(s.invoice_id, s.bill_id), s.date, s.what, s.amount, s.taken_back_on
    from public.ledgra_settled_before s where s.company_id = p_company_id
  ), moves (document_id, date, sort, what, amount) as (
    -- What was voided on its own day never was.
    select id, date, 0, p_kind, total from documents where void_on is distinct from date
    union all select id, void_on, 3, 'void', -total from documents where void_on <> date
    union all select id, date, 1, 'paid_before', -paid_before from documents where paid_before > 0
    union all select d.id, s.date, 2, s.what, -s.amount from settled s join documents d on d.id = s.document_id
    union all select d.id, s.taken_back_on, 3, 'taken_back', s.amount from settled s join documents d on d.id = s.document_id where s.taken_back_on is not null
  )
  select * from moves where p_to is null or date <= p_to
$$;

create or replace function app.owed_on(p_kind text, p_company_id uuid, p_day date)
returns table (id uuid, open numeric, base_total numeric, base_paid numeric, base_open numeric)
language sql stable security definer set search_path = '' as $$
  with sums as (
    select document_id, coalesce(sum(amount) filter (where what in (p_kind, 'void')), 0) as total,
      -coalesce(sum(amount) filter (where what not in (p_kind, 'void')), 0) as paid
    from app.owed_moves(p_kind, p_company_id, p_day) group by 1
  ), rated as (
    -- A cent that was paid on top isn't owed.
    select s.document_id, s.total, case when s.total > 0 then least(s.paid, s.total) else s.paid end as paid, d.rate
    from sums s join (
      select id, coalesce(exchange_rate, 1) as rate from public.ledgra_invoices where p_kind = 'invoice' and company_id = p_company_id
      union all select id, coalesce(exchange_rate, 1) from public.ledgra_bills where p_kind = 'bill' and company_id = p_company_id
    ) d on d.id = s.document_id
  )
  select document_id, total - paid, round(total / rate, digits), round(paid / rate, digits), round(total / rate, digits) - round(paid / rate, digits)
  from rated, (select app.booked_digits(base_currency) as digits from public.ledgra_companies where id = p_company_id) c
  where total <> paid
$$;

create or replace function public.ledgra_aged_detail(p_company_id uuid, p_kind text, p_as_of date) returns json
language plpgsql stable security definer set search_path = '' as $$
declare
  v_kind constant text := case p_kind when 'ap' then 'bill' else 'invoice' end;
begin
  perform app.require_reports(p_company_id);
  return (
    with open as (
      select coalesce(d.contact_id::text, '__none__') as contact_id,
        coalesce(nullif(trim(c.display_name), ''), c.name, '(Unassigned)') as contact_name,
        d.id, coalesce(nullif(d.number, ''), '—') as number, d.date, d.due_date, greatest(p_as_of - d.due_date, 0) as late,
        o.base_total as total, o.base_paid as paid, o.base_open as due
      from app.owed_on(v_kind, p_company_id, p_as_of) o
      join app.reported_documents(p_company_id, v_kind) d on d.id = o.id
      left join public.ledgra_contacts c on c.id = d.contact_id
      where o.base_open <> 0
    ), aged as (
      select *, case when late = 0 then 'current' when late <= 30 then 'days30' when late <= 60 then 'days60'
        when late <= 90 then 'days90' else 'over90' end as bucket from open
    )
    select coalesce(json_agg(json_build_object('contactId', contact_id, 'contactName', contact_name, 'documents', documents,
      'subtotal', subtotal) order by outstanding desc, contact_name, contact_id), '[]')
    from (
      select contact_id, contact_name, sum(due) as outstanding,
        json_agg(json_build_object('id', id, 'number', number, 'issueDate', date, 'dueDate', due_date, 'daysOverdue', late,
          'total', total, 'paid', paid, 'outstanding', due, 'bucket', bucket) order by coalesce(due_date, date), date, number) as documents,
        json_build_object('total', sum(total), 'paid', sum(paid), 'outstanding', sum(due),
          'current', coalesce(sum(due) filter (where bucket = 'current'), 0), 'days30', coalesce(sum(due) filter (where bucket = 'days30'), 0),
          'days60', coalesce(sum(due) filter (where bucket = 'days60'), 0), 'days90', coalesce(sum(due) filter (where bucket = 'days90'), 0),
          'over90', coalesce(sum(due) filter (where bucket = 'over90'), 0)) as subtotal
      from aged group by 1, 2) groups);
end $$;

select app.offer('public.ledgra_aged_detail(uuid,text,date)', 'authenticated');

create or replace function app.customer_moves(p_contact_id uuid)
returns table (date date, sort int, what text, number text, currency text, amount numeric, invoice_id uuid)
language sql stable security definer set search_path = '' as $$
  select m.date, m.sort, case m.what when 'paid_before' then 'payment' else m.what end, i.invoice_number, i.currency, m.amount, i.id
  from app.owed_moves('invoice', (select company_id from public.ledgra_contacts where id = p_contact_id), null, p_contact_id) m
  join public.ledgra_invoices i on i.id = m.document_id
$$;

create or replace function app.move_pay_run(p_id uuid, p_status text, p_details jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_pay_runs := app.take_pay_run(p_id, null);
  v_is_back constant boolean := v.status = 'paid' or p_status = 'draft';
  v_base constant text := (select base_currency from public.ledgra_companies where id = v.company_id);
  v_negative text;
  -- The company may have chosen another account for net pay since it was approved.
  v_owed_in constant uuid := (select account_id from public.ledgra_journal_lines
    where journal_entry_id = v.journal_entry_id and description = 'Net pay' limit 1);
  v_entry jsonb := jsonb_build_object('reference', v.run_number, 'source_type', 'pay_run', 'source_id', v.id, 'currency', v.currency);
begin
  perform app.require_keys(p_details, '{from,net_total,bank_account_id,date,exchange_rate,reason}');
  if v.status = p_status then
    raise exception 'Pay run % is % already.', v.run_number, v.status using errcode = 'PT409';
  elsif p_details ->> 'from' <> v.status or (p_details ->> 'net_total')::numeric <> v.net_total then
    raise exception 'Someone has changed this pay run since you opened it. Look at it again.' using errcode = 'PT409';
  end if;

  if v_is_back then
    if v.status = 'paid' then
      -- Whoever takes a payment back must be able to make one.
      perform app.require_finance(v.company_id, 'payroll.post');
      update public.ledgra_pay_runs set status = p_status, payment_entry_id = null, bank_account_id = null, paid_on = null, paid_at = null, paid_by = null
      where id = p_id;
      if v.payment_entry_id is not null then perform app.take_entry_back(v.payment_entry_id, p_details ->> 'reason', (p_details ->> 'date')::date); end if;
    else
      update public.ledgra_pay_runs set status = p_status, journal_entry_id = null, approved_at = null, approved_by = null where id = p_id;
      if v.journal_entry_id is not null then perform app.take_entry_back(v.journal_entry_id, p_details ->> 'reason', (p_details ->> 'date')::date); end if;
    end if;

  elsif p_status = 'approved' then
    perform app.refuse_own(v.company_id, 'payroll.approve', 'pay_run', p_id, variadic v.written_by);
    if v.employee_count = 0 then raise exception 'Nobody is in this pay run.' using errcode = '23514'; end if;
    select employee_name into v_negative from public.ledgra_pay_run_lines where pay_run_id = p_id and net_pay < 0 order by position limit 1;
    if v_negative is not null then
      raise exception 'More is taken off the pay of % than there is.', v_negative using errcode = '23514';
    end if;
    perform app.refuse_double_pay(v);
    if v.currency <> v_base then
      v.exchange_rate := coalesce((p_details ->> 'exchange_rate')::numeric, v.exchange_rate, app.exchange_rate(v.company_id, v.currency, v.payment_date));
    end if;
    update public.ledgra_pay_runs set status = p_status, approved_at = now(), approved_by = auth.uid(), exchange_rate = v.exchange_rate,
      journal_entry_id = app.post_parts(v.company_id, v_entry || jsonb_build_object(
          'date', least(v.pay_period_end, v.payment_date), 'description', 'Pay run ' || v.run_number,
          'source_step', 'approved', 'exchange_rate', v.exchange_rate),
        app.part('pay_run_approved', 'wages', v.gross_total, '{"description": "Wages"}')
        || app.part('pay_run_approved', 'untaxed', v.net_total + v.withheld_total - v.gross_total, '{"description": "Reimbursements and untaxed pay"}')
        || app.part('pay_run_approved', 'employer', v.employer_total, '{"description": "Employer''s contributions"}')
        || app.part('pay_run_approved', 'net', v.net_total, '{"description": "Net pay"}')
        || app.part('pay_run_approved', 'taxes', v.withheld_total + v.employer_total, '{"description": "Taxes and contributions"}'))
    where id = p_id;

  elsif p_status = 'paid' then
    if v.status <> 'approved' then
      raise exception 'A pay run is approved before it is paid.' using errcode = 'PT409';
    elsif coalesce(p_details ->> 'bank_account_id', '') = '' then
      raise exception 'Select the bank account to pay from' using errcode = '23514';
    end if;
    update public.ledgra_pay_runs set status = p_status, paid_on = coalesce((p_details ->> 'date')::date, v.payment_date), paid_at = now(), paid_by = auth.uid(),
      bank_account_id = (p_details ->> 'bank_account_id')::uuid,
      payment_entry_id = app.post_parts(v.company_id, v_entry || jsonb_build_object(
          'date', coalesce((p_details ->> 'date')::date, v.payment_date), 'description', 'Pay run ' || v.run_number || ' paid',
          'source_step', 'paid', 'exchange_rate', case when v.currency <> v_base then coalesce((p_details ->> 'exchange_rate')::numeric,
            app.exchange_rate(v.company_id, v.currency, coalesce((p_details ->> 'date')::date, v.payment_date)), v.exchange_rate) end),
        app.part('pay_run_paid', 'net', v.net_total, jsonb_build_object('description', 'Net pay', 'account_id', v_owed_in,
          'base', case when v.currency <> v_base then app.booked_part(v.company_id, v.exchange_rate, 0, v.net_total) end))
        || app.part('pay_run_paid', 'money', v.net_total, jsonb_build_object('account_id', app.money_account(v.company_id, p_details))))
    where id = p_id;
    perform app.tell_finance(v.company_id, 'payroll.run', jsonb_build_object('text', format('Pay run %s is paid.', v.run_number)));
  end if;
  return (select to_jsonb(r) from public.ledgra_pay_runs r where id = p_id);
end $$;

create or replace function app.remember_settled(p_day date, p_what text, p_settled jsonb) returns void
language sql security definer set search_path = '' as $$
  insert into public.ledgra_settled_before (company_id, invoice_id, bill_id, what, amount, date, taken_back_on)
  select s.company_id, s.invoice_id, s.bill_id, p_what, s.amount, s.date, p_day
  from (select company_id, invoice_id, bill_id, amount, coalesce(payment_date, date) as date
    from jsonb_to_record(p_settled) x (company_id uuid, invoice_id uuid, bill_id uuid, amount numeric, payment_date date, date date)) s
  where s.date < p_day and num_nonnulls(s.invoice_id, s.bill_id) = 1
$$;

create or replace function app.take_payments_back(p_entry_id uuid, p_reason text, p_date date default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_paid constant jsonb[] := array(
    select app.take_document(kind, id) || jsonb_build_object('kind', kind) from (
      select 'invoice' as kind, invoice_id as id from public.ledgra_invoice_payments where journal_entry_id = p_entry_id
      union select 'bill', bill_id from public.ledgra_bill_payments where journal_entry_id = p_entry_id) paid order by id);
  v_day date;
  v record;
begin
  v_day := app.take_entry_back(p_entry_id, p_reason, p_date);
  perform app.remember_settled(v_day, 'payment', to_jsonb(p)) from public.ledgra_invoice_payments p where journal_entry_id = p_entry_id;
  perform app.remember_settled(v_day, 'payment', to_jsonb(p)) from public.ledgra_bill_payments p where journal_entry_id = p_entry_id;
  delete from public.ledgra_invoice_payments where journal_entry_id = p_entry_id;
  delete from public.ledgra_bill_payments where journal_entry_id = p_entry_id;
  perform app.settle(d ->> 'kind', (d ->> 'id')::uuid) from unnest(v_paid) d;
  for v in
    select min(d::text)::jsonb as document, account_id, count(*) as count, (
      select coalesce(sum(base_credit - base_debit), 0) from public.ledgra_journal_lines l
      where l.journal_entry_id = p_entry_id and l.account_id = owed.account_id and l.contact_id::text is not distinct from owed.contact_id
    ) - sum(amount) as rest
    from (
      select d, d ->> 'contact_id' as contact_id, app.control_account(d ->> 'kind', d) as account_id,
        case d ->> 'kind' when 'invoice' then 1 else -1 end * app.booked_part((d ->> 'company_id')::uuid,
          coalesce((d ->> 'exchange_rate')::numeric, 1), now.paid, (d ->> 'amount_paid')::numeric - now.paid) as amount
      from unnest(v_paid) d
      cross join lateral (select (app.document_row(d ->> 'kind', (d ->> 'id')::uuid) ->> 'amount_paid')::numeric as paid) now
    ) owed group by account_id, contact_id
  loop
    -- Whatever else the entry moved there isn't theirs.
    if v.rest <> 0 and abs(v.rest) <= v.count * 0.01 then
      perform app.book_rounding(v.document, v.account_id, p_entry_id, v.rest);
    end if;
  end loop;
end $$;

create or replace function public.ledgra_delete_payment(p_kind text, p_payment_id uuid, p_reason text default null, p_date date default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_day date;
  d jsonb;
begin
  if p_kind = 'bill' then
    select company_id, bill_id as document_id, journal_entry_id, payment_run_id, to_jsonb(p) as payment into v from public.ledgra_bill_payments p where id = p_payment_id;
  else
    select company_id, invoice_id as document_id, journal_entry_id, null::uuid as payment_run_id, to_jsonb(p) as payment into v from public.ledgra_invoice_payments p where id = p_payment_id;
  end if;
  perform app.require_finance(v.company_id, case p_kind when 'bill' then 'purchases.post' else 'sales.post' end);
  if exists (select from public.ledgra_journal_entries where id = v.journal_entry_id and source_type = 'bank_txn') then
    raise exception 'This was paid by a line of the bank. Take that line back under Transactions, and the payment goes with it.'
      using errcode = 'PT409';
  elsif v.payment_run_id is not null then
    raise exception 'This was paid in a payment run. Void the run instead.' using errcode = 'PT409';
  end if;
  d := app.take_document(p_kind, v.document_id);
  if v.journal_entry_id is not null then
    v_day := app.take_entry_back(v.journal_entry_id, p_reason, p_date);
    perform app.remember_settled(v_day, 'payment', v.payment);
  end if;
  if p_kind = 'bill' then delete from public.ledgra_bill_payments where id = p_payment_id;
  else delete from public.ledgra_invoice_payments where id = p_payment_id; end if;
  perform app.settle(p_kind, v.document_id);
  perform app.even_out(d, app.control_account(p_kind, d), v.journal_entry_id, (d ->> 'amount_paid')::numeric,
    (app.document_row(p_kind, v.document_id) ->> 'amount_paid')::numeric);
end $$;

select app.offer('public.ledgra_delete_payment(text,uuid,text,date)', 'authenticated');

create or replace function public.ledgra_portal_papers(p_link_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  with l as (select * from public.ledgra_portal_links where id = p_link_id),
  documents as (select d.* from l cross join app.portal_documents(l.contact_id, l.portal_type) d),
  moves as (
    select m.date, m.sort, m.what, d.number, d.currency, m.amount
    from l cross join lateral app.owed_moves(case l.portal_type when 'vendor' then 'bill' else 'invoice' end, l.company_id, null, l.contact_id) m
    join documents d on d.id = m.document_id
  ), ranked as (select *, row_number() over (order by date desc, sort desc, number desc) as n from moves),
  -- The month under way, and when its fiscal year began: what was earned and spent counts from there.
  span as (
    select date_trunc('month', now() at time zone 'utc')::date as month, (date_trunc('year', (now() at time zone 'utc') - make_interval(months => fiscal_year_start - 1))
      + make_interval(months => fiscal_year_start - 1))::date as year
    from public.ledgra_companies where id = (select company_id from l)
  ), held as (
    select a.code, a.name, sum(s.debit - s.credit) as rest
    from public.ledgra_monthly_sums s join public.ledgra_accounts a on a.id = s.account_id cross join span
    where s.company_id = (select company_id from l) and s.month <= span.month
      and (a.account_type not in ('revenue', 'expense') or s.month >= span.year)
    group by a.id
    union all
    select null, 'Retained Earnings of Earlier Years', sum(s.debit - s.credit)
    from public.ledgra_monthly_sums s join public.ledgra_accounts a on a.id = s.account_id cross join span
    where s.company_id = (select company_id from l) and s.month < span.year and a.account_type in ('revenue', 'expense')
  )
  select jsonb_build_object(
    'documents', (select coalesce(jsonb_agg(to_jsonb(d) - 'n' order by n), '[]')
      from (select *, row_number() over (partition by kind order by date desc, number desc) as n from documents) d where n <= 1000),
    'moves', (select coalesce(jsonb_agg(to_jsonb(r) - '{n,sort}'::text[] order by n desc), '[]') from ranked r where n <= 1000),
    'before', (select coalesce(jsonb_object_agg(currency, amount), '{}') from (select currency, sum(amount) as amount from ranked where n > 1000 group by 1) b),
    'balances', case when (select portal_type from l) = 'accountant' then (
      select coalesce(jsonb_agg(jsonb_build_object('code', code, 'name', name, 'debit', greatest(rest, 0), 'credit', greatest(-rest, 0))
        order by code, name), '[]')
      from held where rest <> 0) end,
    'balance_day', (select (month + interval '1 month')::date - 1 from span), 'balance_from', (select year from span))
$$;

select app.offer('public.ledgra_portal_papers(uuid)', 'service_role');

create or replace function app.value_without_receipt(v public.ledgra_goods_receipts, p_date date) returns void
language plpgsql security definer set search_path = '' as $$
declare
  l record;
  m record;
  v_digits int;
  v_quantity numeric;
  v_value numeric;
  v_average numeric;
  v_changes jsonb[] := '{}';
begin
  select app.booked_digits(base_currency) into strict v_digits from public.ledgra_companies where id = v.company_id;
  for l in
    select s.*, i.cogs_account_id
    from public.ledgra_stock_locations s join public.ledgra_items i on i.id = s.item_id
    where s.quantity_on_hand > 0 and (s.item_id, s.warehouse_id) in (
      select item_id, warehouse_id from public.ledgra_stock_movements where source_id = v.id and source_type = 'grn')
  loop
    v_quantity := 0;
    v_value := 0;
    v_average := 0;
    for m in
      select x.* from public.ledgra_stock_movements x left join public.ledgra_goods_receipts g on g.id = x.source_id
      where x.item_id = l.item_id and x.warehouse_id = l.warehouse_id and x.source_type <> 'rest'
        and g.id is distinct from v.id and g.status is distinct from 'cancelled'
      order by x.created_at, x.id
    loop
      -- The rule of app.move_stock: only what leaves at the average is worth something else now.
      if m.quantity_delta >= 0 then
        v_average := case when v_quantity + m.quantity_delta <= 0 then 0 when m.quantity_delta = 0 then (v_value + m.value_delta) / v_quantity
          else (v_quantity * v_average + m.quantity_delta * m.unit_cost) / (v_quantity + m.quantity_delta) end;
        v_value := v_value + m.value_delta;
      else
        v_value := v_value + round(m.quantity_delta * v_average, v_digits);
      end if;
      v_average := round(v_average, 6);
      v_quantity := v_quantity + m.quantity_delta;
      if v_quantity <= 0 then
        v_value := 0;
        v_average := 0;
      end if;
    end loop;
    if v_value > 0 and v_value <> l.value then
      v_changes := v_changes || jsonb_build_object('item_id', l.item_id, 'warehouse_id', l.warehouse_id, 'quantity_delta', 0,
        'value_delta', v_value - l.value, 'account_id', l.cogs_account_id, 'description', 'Sold at an average with goods that were taken back');
    end if;
  end loop;
  perform app.move_stock(v.company_id, 'rest', jsonb_build_object('date', p_date, 'description', 'Cost of goods sold without goods receipt ' || v.grn_number,
    'reference', v.grn_number, 'source_type', 'goods_receipt', 'source_id', v.id, 'source_step', 'sold before'), to_jsonb(v_changes));
end $$;

create or replace function app.post_goods_receipt(p_id uuid, p_sign int default 1, p_date date default null) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_goods_receipts;
  o public.ledgra_purchase_orders;
  v_over record;
  v_rate numeric;
  v_digits int;
  v_entry uuid;
  v_variance numeric := 0;
  v_date date;
  r record;
begin
  select * into strict v from public.ledgra_goods_receipts where id = p_id;
  v_date := case when p_sign > 0 then v.receipt_date else coalesce(p_date, app.open_day(v.company_id, v.receipt_date)) end;
  select * into strict o from public.ledgra_purchase_orders where id = v.po_id for update;
  if o.status = 'cancelled' then
    raise exception 'Cancelled purchase orders cannot receive goods.' using errcode = 'PT409';
  end if;
  select coalesce(l.description, 'Line') as name, l.received_quantity, p.quantity - p.quantity_received as outstanding into v_over
  from public.ledgra_goods_receipt_lines l join public.ledgra_purchase_order_lines p on p.id = l.po_line_id
  where l.grn_id = p_id and l.received_quantity > p.quantity - p.quantity_received order by l.position limit 1;
  if p_sign > 0 and v_over.name is not null then
    raise exception '%: receiving % exceeds outstanding %.', v_over.name, trim_scale(v_over.received_quantity), trim_scale(v_over.outstanding)
      using errcode = '23514';
  elsif not exists (select from public.ledgra_goods_receipt_lines where grn_id = p_id and received_quantity > 0) then
    raise exception 'Enter at least one received quantity.' using errcode = '23514';
  elsif p_sign < 0 and exists (
    select from public.ledgra_bill_lines b join public.ledgra_bills h on h.id = b.bill_id
    join public.ledgra_goods_receipt_lines g on g.id = b.goods_receipt_line_id or g.po_line_id = b.po_line_id
    where g.grn_id = p_id and b.received_cost is not null and h.status <> 'void')
  then
    raise exception 'These goods are billed. Void the bill first.' using errcode = 'PT409';
  end if;
  v_rate := coalesce(v.exchange_rate, app.exchange_rate(v.company_id, o.currency, v.receipt_date), o.exchange_rate);
  if v_rate is null and o.currency <> (select base_currency from public.ledgra_companies where id = v.company_id) then
    raise exception 'Enter the exchange rate of % on the day of receipt.', o.currency using errcode = '23514';
  end if;
  select app.booked_digits(base_currency) into strict v_digits from public.ledgra_companies where id = v.company_id;
  for r in
    select g.id, g.po_line_id, g.received_quantity as quantity, g.accrued_cost,
      round(g.received_quantity * round(coalesce(g.unit_cost, p.amount / p.quantity, 0) / coalesce(v_rate, 1), 6), v_digits) as value
    from public.ledgra_goods_receipt_lines g join public.ledgra_items i on i.id = g.item_id and i.track_inventory
    left join public.ledgra_purchase_order_lines p on p.id = g.po_line_id
    where g.grn_id = p_id and g.received_quantity > 0 order by g.position
  loop
    if p_sign > 0 then
      r.accrued_cost := app.accrued_cost(r.po_line_id, r.quantity, r.value, v_digits);
      update public.ledgra_goods_receipt_lines set accrued_cost = r.accrued_cost where id = r.id;
    else
      update public.ledgra_goods_receipt_lines set accrued_cost = null where id = r.id;
    end if;
    v_variance := v_variance + p_sign * (r.accrued_cost - r.value);
  end loop;
  if p_date < v.receipt_date then
    raise exception 'These goods came on %, so they can''t go back before.', v.receipt_date using errcode = '23514';
  end if;
  v_entry := app.move_stock(v.company_id, 'grn', jsonb_build_object('date', v_date,
      'description', case when p_sign > 0 then 'Goods receipt ' else 'Taken back: goods receipt ' end || v.grn_number,
      'reference', v.grn_number, 'source_type', 'goods_receipt', 'source_id', v.id, 'source_step', case when p_sign > 0 then '' else 'taken back' end,
      'contact_id', o.contact_id),
    (select coalesce(jsonb_agg(jsonb_build_object('item_id', l.item_id, 'quantity_delta', p_sign * l.received_quantity, 'source_line_id', l.id,
        'unit_cost', l.cost, 'override_unit_cost', l.cost, 'description', l.description,
        'warehouse_id', coalesce(l.warehouse_id, v.warehouse_id, app.default_warehouse(v.company_id))) order by l.position), '[]')
     from (select g.*, coalesce(g.unit_cost, p.amount / p.quantity, 0) / coalesce(v_rate, 1) as cost
       from public.ledgra_goods_receipt_lines g left join public.ledgra_purchase_order_lines p on p.id = g.po_line_id
       where g.grn_id = p_id and g.item_id is not null and g.received_quantity > 0) l),
    p_more => app.part('bill', 'received', -v_variance) || app.part('bill', 'variance', v_variance));
  if p_sign < 0 then perform app.value_without_receipt(v, v_date); end if;

  update public.ledgra_purchase_order_lines p set quantity_received = greatest(p.quantity_received + p_sign * l.quantity, 0)
  from (select po_line_id, sum(received_quantity) as quantity from public.ledgra_goods_receipt_lines where grn_id = p_id group by 1) l
  where p.id = l.po_line_id;
  update public.ledgra_purchase_orders set status = s.status
  from (select case when bool_and(quantity_received >= quantity) then 'received' when bool_or(quantity_received > 0) then 'partial' else 'sent' end
    as status from public.ledgra_purchase_order_lines where po_id = o.id) s
  where id = o.id and ledgra_purchase_orders.status <> s.status;
  return v_entry;
end $$;

create or replace function public.ledgra_move_reimbursement_run(p_id uuid, p_status text, p_date date default null) returns public.ledgra_reimbursement_runs
language plpgsql security definer set search_path = '' as $$
declare r public.ledgra_reimbursement_runs;
begin
  select * into r from public.ledgra_reimbursement_runs where id = p_id;
  perform app.require_finance(r.company_id, 'purchases.view');
  r := app.run_for_change(p_id);
  if not (case p_status when 'approved' then r.status = 'draft' when 'draft' then r.status = 'approved'
    when 'cancelled' then r.status <> 'cancelled' else false end)
  then
    raise exception 'Cannot move reimbursement run from % to %', r.status, p_status using errcode = 'PT409', detail = 'status';
  end if;
  if p_status = 'approved' then
    if app.agree(r.company_id, 'purchases.approve', 'reimbursement', p_id, r.created_by,
      app.approval_amount(r.company_id, r.currency, r.exchange_rate, r.total_amount))
    then
      perform app.set_run_status(r, 'approved');
      update public.ledgra_approval_requests set status = 'cancelled', completed_at = now() where document_id = p_id and status = 'pending';
    end if;
  else
    perform app.require_finance(r.company_id, case when r.status in ('processed', 'partially_failed') then 'purchases.post' else 'purchases.edit' end);
    perform app.end_requests(p_id);
    if p_status = 'cancelled' then
      perform app.take_entry_back(id, 'Reimbursement run ' || r.run_number || ' taken back', p_date) from public.ledgra_journal_entries
      where company_id = r.company_id and source_type = 'reimbursement_run' and source_id = p_id and is_posted and reversal_id is null;
      update public.ledgra_expenses set status = 'approved'
      where id in (select expense_id from public.ledgra_reimbursement_run_lines where run_id = p_id and reimbursed_at is not null);
      update public.ledgra_reimbursement_run_lines set is_held = false, reimbursed_at = null where run_id = p_id;
    end if;
    perform app.set_run_status(r, p_status);
    if p_status = 'draft' then
      perform app.put_up(r.company_id, 'reimbursement', p_id, app.approval_amount(r.company_id, r.currency, r.exchange_rate, r.total_amount), r.created_by);
    end if;
  end if;
  select * into r from public.ledgra_reimbursement_runs where id = p_id;
  return r;
end $$;

select app.offer('public.ledgra_move_reimbursement_run(uuid,text,date)', 'authenticated');

create or replace function app.ship_delivery_note(p_id uuid) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_delivery_notes;
  v_entry uuid;
begin
  select * into strict v from public.ledgra_delivery_notes where id = p_id;
  v_entry := app.move_stock(v.company_id, 'sale', jsonb_build_object('date', v.ship_date,
      'description', 'Delivery note ' || v.note_number, 'reference', v.note_number, 'source_type', 'delivery_note', 'source_id', v.id),
    (select coalesce(jsonb_agg(jsonb_build_object('item_id', l.item_id, 'quantity_delta', -l.quantity, 'source_line_id', l.id,
        'description', l.description, 'warehouse_id', coalesce(l.warehouse_id, v.warehouse_id, app.default_warehouse(v.company_id)))
        order by l.position), '[]')
     from public.ledgra_delivery_note_lines l where l.delivery_note_id = p_id and l.item_id is not null and l.quantity > 0));
  -- What a package holds counted as shipped when it was packed.
  if not exists (select from public.ledgra_packages where delivery_note_id = p_id) then
    update public.ledgra_sales_order_lines o set shipped_quantity = o.shipped_quantity + l.quantity
    from (select sales_order_line_id, sum(quantity) as quantity from public.ledgra_delivery_note_lines
      where delivery_note_id = p_id group by 1) l where o.id = l.sales_order_line_id;
  end if;
  perform app.follow_sales_order(v.sales_order_id);
  return v_entry;
end $$;

create or replace function public.ledgra_counted_since(p_kind text, p_id uuid, p_date date) returns table (count_number text, counted_on date)
language plpgsql stable security definer set search_path = '' as $$
declare v_company constant uuid := app.document_row(p_kind, p_id) ->> 'company_id';
begin
  perform app.require_finance(v_company, 'sales.view');
  return query
    select c.count_number, c.count_date
    from public.ledgra_stock_counts c join public.ledgra_stock_count_lines l on l.count_id = c.id
    where c.company_id = v_company and c.status = 'posted' and c.count_date >= p_date
      and l.item_id in (
        select item_id from public.ledgra_delivery_note_lines where p_kind = 'delivery_note' and delivery_note_id = p_id
        union select (g ->> 'item_id')::uuid from jsonb_array_elements(case p_kind when 'invoice' then app.undelivered_goods(p_id) end) g)
    group by c.id order by c.count_date, c.id;
end $$;

select app.offer('public.ledgra_counted_since(text,uuid,date)', 'authenticated');

create or replace function public.ledgra_deliver_invoice(p_invoice_id uuid, p_warehouse_id uuid default null, p_date date default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_warehouse uuid;
  v_there uuid[];
begin
  perform app.require_finance((select company_id from public.ledgra_invoices where id = p_invoice_id), 'sales.post');
  v_id := app.make_next('invoice', p_invoice_id, 'delivery_note');
  update public.ledgra_delivery_notes set warehouse_id = coalesce(p_warehouse_id, app.default_warehouse(company_id)),
    ship_date = coalesce(p_date, ship_date) where id = v_id
  returning warehouse_id into v_warehouse;
  v_there := array(select item_id from public.ledgra_stock_locations where warehouse_id = v_warehouse and quantity_on_hand > 0);
  -- The rest stays undelivered, for another warehouse. Where nothing is there at all, shipping says so.
  if exists (select from public.ledgra_delivery_note_lines where delivery_note_id = v_id and item_id = any (v_there)) then
    delete from public.ledgra_delivery_note_lines where delivery_note_id = v_id and item_id <> all (v_there);
    update public.ledgra_delivery_note_lines l set quantity = least(l.quantity, s.quantity_on_hand)
    from public.ledgra_stock_locations s where l.delivery_note_id = v_id and s.item_id = l.item_id and s.warehouse_id = v_warehouse;
  end if;
  perform app.move_document('delivery_note', v_id, 'packed');
  perform app.move_document('delivery_note', v_id, 'shipped');
  return app.document_row('delivery_note', v_id);
end $$;

select app.offer('public.ledgra_deliver_invoice(uuid,uuid,date)', 'authenticated');

create or replace function app.receive_return(p_id uuid) returns uuid language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_sales_returns;
begin
  select * into strict v from public.ledgra_sales_returns where id = p_id;
  return app.move_stock(v.company_id, 'sale_return', jsonb_build_object('date', v.return_date,
      'description', 'Return ' || v.rma_number, 'reference', v.rma_number, 'source_type', 'sales_return', 'source_id', v.id), (
    with back as (
      select m.item_id, sum(m.quantity_delta) as quantity
      from public.ledgra_sales_returns r join public.ledgra_stock_movements m on m.source_id = r.id and m.source_type = 'sale_return'
      where r.original_invoice_id = v.original_invoice_id group by 1
    ), lines as (
      select l.*, i.cost_price, coalesce(d.cost / nullif(d.quantity, 0), last.unit_cost) as left_at,
        coalesce(v.warehouse_id, d.warehouse_id, last.warehouse_id, app.default_warehouse(v.company_id)) as to_warehouse_id,
        case when v.original_invoice_id is null then l.quantity else least(l.quantity, coalesce(d.quantity, 0) - coalesce(b.quantity, 0)
          - (sum(l.quantity) over (partition by l.item_id order by l.position, l.id) - l.quantity)) end as restocked
      from public.ledgra_sales_return_lines l join public.ledgra_items i on i.id = l.item_id
      left join app.delivered_goods(v.original_invoice_id) d on d.item_id = l.item_id
      left join back b on b.item_id = l.item_id
      left join lateral (
        select m.unit_cost, m.warehouse_id from public.ledgra_stock_movements m
        where v.original_invoice_id is null and m.item_id = l.item_id and m.source_type = 'sale'
        order by m.movement_date desc, m.created_at desc limit 1
      ) last on true
      where l.return_id = p_id and l.restock
    )
    select coalesce(jsonb_agg(jsonb_build_object('item_id', item_id, 'quantity_delta', restocked, 'source_line_id', id, 'description', description,
      'unit_cost', coalesce(left_at, cost_price), 'warehouse_id', to_warehouse_id) order by position), '[]')
    from lines where restocked > 0));
end $$;

create or replace function public.ledgra_take_back_refund(p_return_id uuid, p_reason text default null, p_date date default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_sales_returns;
  v_note public.ledgra_credit_notes;
  v_entry uuid;
begin
  select * into v from public.ledgra_sales_returns where id = p_return_id;
  perform app.require_finance(v.company_id, 'sales.post');
  perform app.lock_books(v.company_id);
  select * into v from public.ledgra_sales_returns where id = p_return_id for update;
  if v.status is distinct from 'refunded' then
    raise exception 'This return isn''t refunded.' using errcode = 'PT409';
  end if;
  select * into v_note from public.ledgra_credit_notes where id = v.refund_credit_note_id;
  if v_note.status in ('open', 'closed') then
    raise exception 'Void credit note % first.', v_note.credit_number using errcode = 'PT409';
  end if;
  v_entry := app.entry_of(v.company_id, 'sales_return', v.id, 'refunded');
  if v_entry is not null then perform app.take_entry_back(v_entry, p_reason, p_date); end if;
  update public.ledgra_sales_returns set status = 'received', refund_credit_note_id = null where id = v.id;
  delete from public.ledgra_credit_notes where id = v_note.id and status = 'draft';
end $$;

select app.offer('public.ledgra_take_back_refund(uuid,text,date)', 'authenticated');

create or replace function public.ledgra_advance_package(p_package_id uuid, p_status text, p_shipment jsonb default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_packages;
  v_id uuid;
  v_shipment constant jsonb := nullif(p_shipment - '{warehouse_id,ship_date}'::text[], '{}');
begin
  select * into v from public.ledgra_packages where id = p_package_id;
  perform app.require_finance(v.company_id, case when p_status = 'shipped' then 'sales.post' else 'sales.edit' end);
  perform app.lock_books(v.company_id);
  select * into strict v from public.ledgra_packages where id = p_package_id for update;
  if p_status = 'shipped' then
    if v.status <> 'packed' then raise exception 'Only packed packages can be shipped' using errcode = 'PT409'; end if;
    v.delivery_note_id := app.save_document(v.company_id, 'delivery_note', jsonb_strip_nulls(jsonb_build_object('sales_order_id', v.sales_order_id,
        'contact_id', v.contact_id, 'warehouse_id', p_shipment ->> 'warehouse_id', 'ship_date', p_shipment ->> 'ship_date', 'notes', v.notes, 'carrier', p_shipment ->> 'carrier',
        'tracking_number', p_shipment ->> 'tracking_number')),
      (select jsonb_agg(jsonb_build_object('item_id', item_id, 'description', description, 'quantity', quantity, 'sales_order_line_id', sales_order_line_id)
        order by position) from public.ledgra_package_items where package_id = v.id));
    update public.ledgra_packages set delivery_note_id = v.delivery_note_id where id = v.id;
    perform app.move_document('delivery_note', v.delivery_note_id, 'packed');
    perform app.move_document('delivery_note', v.delivery_note_id, 'shipped');
    if v_shipment is not null then
      perform app.require_keys(v_shipment, '{carrier,carrier_account_id,service_level,tracking_number,tracking_url,cost,currency}');
      if coalesce(trim(p_shipment ->> 'carrier'), '') = '' then raise exception 'Carrier is required' using errcode = '23514';
      elsif coalesce(p_shipment ->> 'tracking_url', 'https://') !~* '^\s*https?://' then
        raise exception 'Tracking URL must start with http:// or https://' using errcode = '23514';
      end if;
      v_id := app.write_row('ledgra_shipments', jsonb_strip_nulls(v_shipment) || jsonb_build_object('company_id', v.company_id, 'package_id', v.id, 'last_status_at', now()));
      insert into public.ledgra_shipment_events (company_id, shipment_id, status, message)
      values (v.company_id, v_id, 'label_purchased', 'Shipment created with ' || trim(p_shipment ->> 'carrier'));
    end if;
  elsif p_status = 'delivered' and v.status = 'shipped' then
    perform app.move_document('delivery_note', v.delivery_note_id, 'delivered');
  elsif p_status = 'cancelled' and v.status = 'packed' then
    -- What is unpacked is still to be sent.
    update public.ledgra_sales_order_lines l set shipped_quantity = l.shipped_quantity - i.quantity,
      backorder_quantity = case when l.shipped_quantity > i.quantity then l.quantity - l.shipped_quantity + i.quantity else 0 end
    from (select sales_order_line_id, sum(quantity) as quantity from public.ledgra_package_items where package_id = v.id group by 1) i
    where l.id = i.sales_order_line_id;
    update public.ledgra_sales_orders set status = 'partially_shipped' where id = v.sales_order_id and status = 'shipped';
    update public.ledgra_sales_orders o set status = 'confirmed' where id = v.sales_order_id and status = 'partially_shipped'
      and not exists (select from public.ledgra_sales_order_lines where order_id = o.id and shipped_quantity > 0);
  end if;
  update public.ledgra_packages set status = p_status where id = v.id returning * into v;
  return to_jsonb(v);
end $$;

select app.offer('public.ledgra_advance_package(uuid,text,jsonb)', 'authenticated');

create or replace function public.ledgra_take_back_landed_cost(p_id uuid, p_date date default null) returns void language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_landed_costs;
  v_kept record;
  v_digits int;
begin
  select * into v from public.ledgra_landed_costs where id = p_id;
  perform app.require_finance(v.company_id, 'purchases.post');
  perform app.lock_books(v.company_id);
  select * into v from public.ledgra_landed_costs where id = p_id for update;
  if v.id is null then raise exception 'Landed cost not found' using errcode = 'PT404'; end if;
  select app.booked_digits(base_currency) into strict v_digits from public.ledgra_companies where id = v.company_id;
  with added as (
    select item_id, warehouse_id, sum(value_delta) as value from public.ledgra_stock_movements
    where source_id = v.id and source_type = 'landed_cost' group by 1, 2
  ), kept as (
    select a.item_id, a.warehouse_id, greatest(least(a.value, l.value, trunc(l.quantity_on_hand * l.avg_cost, v_digits)), 0) as value
    from added a join public.ledgra_stock_locations l on l.item_id = a.item_id and l.warehouse_id = a.warehouse_id and l.quantity_on_hand > 0
  )
  select coalesce(jsonb_agg(jsonb_build_object('item_id', item_id, 'warehouse_id', warehouse_id, 'quantity_delta', 0, 'value_delta', -value,
      'account_id', v.account_id, 'description', v.description)), '[]') as movements, coalesce(sum(value), 0) as value
  into v_kept from kept where value > 0;
  perform app.move_stock(v.company_id, 'landed_cost', jsonb_build_object('date', coalesce(p_date, app.open_day(v.company_id, v.cost_date)),
      'description', concat('Taken back: landed cost', ': ' || nullif(v.description, '')), 'source_type', 'landed_cost', 'source_id', v.id,
      'source_step', 'taken back'), v_kept.movements, false,
    app.part('landed_cost', 'sold', v_kept.value - v.amount)
      || app.part('landed_cost', 'counter', v_kept.value - v.amount, jsonb_build_object('account_id', v.account_id)));
  delete from public.ledgra_landed_costs where id = v.id;
  perform app.log_finance(v.company_id, 'landed_cost', v.id::text, 'taken back', jsonb_build_object('amount', v.amount, 'description', v.description));
end $$;

select app.offer('public.ledgra_take_back_landed_cost(uuid,date)', 'authenticated');

create or replace function app.freeze_count(p_count_id uuid, p_line_ids uuid[]) returns integer language plpgsql security definer set search_path = '' as $$
declare v_lines integer;
begin
  update public.ledgra_stock_count_lines l set expected_quantity = greatest(x.quantity, 0), expected_unit_cost = x.cost,
    variance_quantity = coalesce(l.counted_quantity - x.quantity, 0), variance_value = coalesce(round((l.counted_quantity - x.quantity) * x.cost, 2), 0)
  from (
    select c.id, coalesce(s.avg_cost, 0) as cost, coalesce(s.quantity_on_hand, 0) - (
      select coalesce(sum(m.quantity_delta), 0) from public.ledgra_stock_movements m
      where m.item_id = c.item_id and m.warehouse_id = h.warehouse_id and m.movement_date > c.counted_at) as quantity
    from public.ledgra_stock_count_lines c join public.ledgra_stock_counts h on h.id = c.count_id
    left join public.ledgra_stock_locations s on s.item_id = c.item_id and s.warehouse_id = h.warehouse_id
    where c.count_id = p_count_id and c.id = any (p_line_ids)
  ) x where x.id = l.id;
  get diagnostics v_lines = row_count;
  return v_lines;
end $$;

create or replace function app.compare_count(p_count_id uuid) returns boolean language plpgsql security definer set search_path = '' as $$
declare
  v_found constant jsonb := (select jsonb_object_agg(id, variance_quantity) from public.ledgra_stock_count_lines where count_id = p_count_id);
begin
  perform app.freeze_count(p_count_id, array(select id from public.ledgra_stock_count_lines where count_id = p_count_id and counted_quantity is not null));
  perform app.sum_count(p_count_id);
  return v_found <> (select jsonb_object_agg(id, variance_quantity) from public.ledgra_stock_count_lines where count_id = p_count_id);
end $$;

create or replace function public.ledgra_save_count_entries(p_count_id uuid, p_entries jsonb, p_counted_on date default null) returns integer language plpgsql security definer set search_path = '' as $$
declare
  v constant public.ledgra_stock_counts := app.open_count(p_count_id, 'purchases.edit');
  v_at constant timestamptz := least(now(), (p_counted_on + 1)::timestamp at time zone 'utc' - interval '1 second');
  v_saved integer;
  v_counted uuid[];
begin
  if v.status not in ('draft', 'in_progress') then
    raise exception 'This count is %, so its quantities stay as they are.', v.status using errcode = 'PT409';
  end if;
  v_counted := array(
    select l.id from public.ledgra_stock_count_lines l join jsonb_to_recordset(p_entries) e (line_id uuid, counted_quantity numeric) on e.line_id = l.id
    where l.count_id = p_count_id and round(e.counted_quantity, 6) is distinct from l.counted_quantity);
  update public.ledgra_stock_count_lines l set counted_quantity = x.counted, note = x.note,
    counted_at = case when l.id <> all (v_counted) then l.counted_at when x.counted is not null then v_at end,
    counted_by = case when l.id <> all (v_counted) then l.counted_by when x.counted is not null then auth.uid() end
  from (select line_id, round(counted_quantity, 6) as counted, nullif(trim(note), '') as note
    from jsonb_to_recordset(p_entries) e (line_id uuid, counted_quantity numeric, note text)) x
  where l.id = x.line_id and l.count_id = p_count_id;
  get diagnostics v_saved = row_count;
  perform app.freeze_count(p_count_id, v_counted);
  perform app.sum_count(p_count_id);
  return v_saved;
end $$;

select app.offer('public.ledgra_save_count_entries(uuid,jsonb,date)', 'authenticated');

create or replace function public.ledgra_move_stock_count(p_count_id uuid, p_from text, p_to text) returns jsonb language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_stock_counts;
begin
  v := app.open_count(p_count_id, case when p_to = 'approved' then 'purchases.approve' else 'purchases.edit' end);
  if v.status <> p_from then
    raise exception 'Someone else moved this count to % meanwhile.', replace(v.status, '_', ' ') using errcode = 'PT409';
  elsif p_to = 'posted' then
    raise exception 'Cannot move from % to %.', p_from, p_to using errcode = 'PT409';
  end if;
  if p_to in ('counted', 'approved') then perform app.compare_count(p_count_id); end if;
  update public.ledgra_stock_counts set status = p_to, counted_at = case when p_to = 'counted' and p_from = 'in_progress' then now() else counted_at end,
    approved_at = case when p_to = 'approved' then now() end, approved_by = case when p_to = 'approved' then auth.uid() end
  where id = p_count_id returning * into v;
  return to_jsonb(v);
end $$;

select app.offer('public.ledgra_move_stock_count(uuid,text,text)', 'authenticated');

create or replace function public.ledgra_post_stock_count(p_count_id uuid) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v constant public.ledgra_stock_counts := app.open_count(p_count_id, 'purchases.post');
  v_left integer;
  v_lines jsonb;
  a public.ledgra_inventory_adjustments;
  v_has_changed constant boolean := app.compare_count(p_count_id);
begin
  select count(*) filter (where counted_quantity is null), jsonb_agg(jsonb_build_object('item_id', item_id, 'warehouse_id', v.warehouse_id,
      'quantity_delta', variance_quantity, 'reason', 'cycle_count', 'description', note) order by position) filter (where variance_quantity <> 0)
  into v_left, v_lines from public.ledgra_stock_count_lines where count_id = p_count_id;
  if v.status <> 'approved' then
    raise exception 'Only an approved count can be posted.' using errcode = 'PT409';
  elsif v.frozen_at is null then
    raise exception 'Freeze the expected snapshot before posting the count.' using errcode = '23514';
  elsif v_left > 0 then
    raise exception '% line% still need to be counted.', v_left, case when v_left = 1 then '' else 's' end using errcode = '23514';
  elsif v_has_changed then
    raise exception 'Goods were moved with a date before this count since it was approved. Look at it and approve it again.' using errcode = 'PT409';
  elsif v_lines is null then
    raise exception 'No variances to post — every counted quantity matches the expected snapshot.' using errcode = '23514';
  end if;
  -- Goods without value are corrected in number alone.
  a := app.post_adjustment(v.company_id, jsonb_build_object('adjustment_date', v.count_date, 'description', 'Stocktake ' || v.count_number), v_lines, false, false);
  update public.ledgra_stock_counts set status = 'posted', adjustment_id = a.id where id = p_count_id;
  return jsonb_build_object('count_id', v.id, 'count_number', v.count_number, 'movements', jsonb_array_length(v_lines), 'total_value_delta', a.total_value_delta);
end $$;

select app.offer('public.ledgra_post_stock_count(uuid)', 'authenticated');

create or replace function public.ledgra_receive_transfer(p_transfer_id uuid, p_lines jsonb, p_date date default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_stock_transfers;
  v_wrong text;
begin
  select * into v from public.ledgra_stock_transfers where id = p_transfer_id;
  perform app.require_finance(v.company_id, 'purchases.post');
  perform app.lock_books(v.company_id);
  select * into strict v from public.ledgra_stock_transfers where id = p_transfer_id for update;
  if v.status <> 'issued' then
    raise exception 'Transfer % was already received.', v.transfer_number using errcode = 'PT409';
  elsif p_date < v.transfer_date then
    raise exception 'These goods left on %, so they can''t arrive before.', v.transfer_date using errcode = '23514';
  end if;
  update public.ledgra_stock_transfer_lines t set quantity_received = coalesce(
    (select round((x ->> 'quantity_received')::numeric, 6) from jsonb_array_elements(p_lines) x where x ->> 'line_id' = t.id::text limit 1), t.quantity)
  where transfer_id = v.id
    and coalesce((select (x ->> 'quantity_received')::numeric from jsonb_array_elements(p_lines) x where x ->> 'line_id' = t.id::text limit 1), t.quantity)
      between 0 and t.quantity;
  select i.name || ': between 0 and ' || trim_scale(t.quantity) || ' can arrive.' into v_wrong
  from public.ledgra_stock_transfer_lines t join public.ledgra_items i on i.id = t.item_id
  where t.transfer_id = v.id and t.quantity_received is null order by t.position limit 1;
  if v_wrong is not null then raise exception '%', v_wrong using errcode = '23514'; end if;
  v.receive_journal_entry_id := app.move_stock(v.company_id, 'transfer_in', jsonb_build_object('date', coalesce(p_date, v.transfer_date),
      'description', 'Transfer ' || v.transfer_number || ' received', 'reference', v.transfer_number, 'source_type', 'stock_transfer', 'source_id', v.id, 'source_step', 'received'),
    (select coalesce(jsonb_agg(jsonb_build_object('item_id', item_id, 'warehouse_id', v.to_warehouse_id, 'quantity_delta', quantity_received,
      'unit_cost', unit_cost, 'source_line_id', id, 'account_id', v.in_transit_account_id, 'description', description) order by position), '[]')
     from public.ledgra_stock_transfer_lines where transfer_id = v.id and quantity_received > 0));
  update public.ledgra_stock_transfers set status = 'received', received_at = now(), receive_journal_entry_id = v.receive_journal_entry_id,
    in_transit_value = total_value - (select coalesce(sum(value_delta), 0) from public.ledgra_stock_movements where source_id = v.id and source_type = 'transfer_in')
  where id = v.id returning * into v;
  return to_jsonb(v);
end $$;

select app.offer('public.ledgra_receive_transfer(uuid,jsonb,date)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
