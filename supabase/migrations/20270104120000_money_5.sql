-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.ledgra_unpost_bank_txn(p_txn_id uuid, p_reason text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  c record;
  v public.ledgra_bank_transactions;
  e public.ledgra_journal_entries;
begin
  perform app.require_finance((select company_id from public.ledgra_bank_transactions where id = p_txn_id), 'banking.post');
  v := app.take_bank_line(p_txn_id);
  for c in
    select 'retainer' as kind, id from public.ledgra_retainers where bank_line_id = v.id and status <> 'void'
    union all select 'vendor_credit', id from public.ledgra_vendor_credits where bank_line_id = v.id and status <> 'void'
  loop
    perform app.move_document(c.kind, c.id, 'void', jsonb_strip_nulls(jsonb_build_object('reason', p_reason,
      'date', case when app.closed_because(v.company_id, v.date) is null then v.date end)));
  end loop;

  v := app.take_bank_line(p_txn_id);
  if v.is_reconciled or v.status = 'reconciled' then
    raise exception 'Reconciled — unreconcile first' using errcode = 'PT409', detail = 'status';
  elsif v.journal_entry_id is null or v.matched_to is not null then
    raise exception 'This line isn''t posted.' using errcode = 'PT409', detail = 'status';
  elsif exists (select from public.ledgra_bank_transactions where matched_to = v.id) then
    perform app.unmatch_bank_line(v.id);
    return;
  end if;
  select * into strict e from public.ledgra_journal_entries where id = v.journal_entry_id;
  if e.source_type not in ('bank_txn', 'bank_transfer') then
    raise exception 'This line came with entry %. Take that back where it was recorded, and the line goes with it.',
      coalesce(e.entry_number, '"' || e.description || '"') using errcode = 'PT409', detail = 'elsewhere';
  end if;
  -- A transfer's other line may be in a month that is sealed.
  perform app.take_bank_line(id) from public.ledgra_bank_transactions where journal_entry_id = e.id and id <> v.id;
  if exists (select from public.ledgra_bank_transactions where journal_entry_id = e.id and is_reconciled) then
    raise exception 'The other line of this transfer is reconciled — unreconcile it first' using errcode = 'PT409', detail = 'status';
  end if;
  perform app.take_payments_back(e.id, p_reason);
end $$;

select app.offer('public.ledgra_unpost_bank_txn(uuid,text)', 'authenticated');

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
      perform app.reverse_entry((d ->> 'journal_entry_id')::uuid, (p_details ->> 'date')::date, p_details ->> 'reason');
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
    v := jsonb_build_object('journal_entry_id', app.ship_delivery_note(p_id), 'ship_date', coalesce((d ->> 'ship_date')::date, v_today));
  when 'delivery_note delivered' then
    v := jsonb_build_object('delivered_date', v_today);
  when 'goods_receipt posted' then
    v := jsonb_build_object('journal_entry_id', app.post_goods_receipt(p_id), 'posted_at', now());
  when 'goods_receipt cancelled' then
    if v_from = 'posted' then perform app.post_goods_receipt(p_id, -1); end if;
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
        'reason', trim(format('RMA %s: %s', d ->> 'number', d ->> 'reason')), 'currency', d -> 'currency', 'exchange_rate', d -> 'exchange_rate'),
        app.returned_lines(p_id));
      v := jsonb_build_object('refund_credit_note_id', v_note);
    else
      v_parts := app.sales_parts('return_repaid', 'Return ' || (d ->> 'number'), app.returned_lines(p_id), 0, 0);
      perform app.post_parts(v_company, jsonb_build_object('date', v_today, 'description', 'Refund of return ' || (d ->> 'number'),
          'reference', d ->> 'number', 'source_type', 'sales_return', 'source_id', p_id, 'source_step', 'refunded', 'currency', d -> 'currency',
          'exchange_rate', d -> 'exchange_rate', 'contact_id', d -> 'contact_id'),
        v_parts || app.part('return_repaid', 'money', (select sum((p ->> 'amount')::numeric) from jsonb_array_elements(v_parts) p),
          jsonb_build_object('account_id', app.money_account(v_company, p_details))));
    end if;
  when 'payment_run processed' then
    v := jsonb_build_object('journal_entry_id', app.process_payment_run(p_id), 'processed_at', now());
  when 'payment_run void' then
    perform app.take_payments_back((d ->> 'journal_entry_id')::uuid, p_details ->> 'reason');
  else null;
  end case;
  perform app.write_row((select table_name from app.numbered where sequence_type = p_kind), v || jsonb_build_object('id', p_id, 'status', p_status));
end $$;

create or replace function app.even_out(d jsonb, p_account_id uuid, p_entry_id uuid, p_before numeric, p_after numeric) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_company constant uuid := d ->> 'company_id';
  v_moved numeric;
  v_rest numeric;
begin
  if d ->> 'exchange_rate' is null then return; end if;
  select coalesce(sum(base_credit - base_debit), 0) into v_moved
  from public.ledgra_journal_lines where journal_entry_id = p_entry_id and account_id = p_account_id;
  v_rest := v_moved - sign(v_moved) * app.booked_part(v_company, (d ->> 'exchange_rate')::numeric, p_after, p_before - p_after);
  if v_rest <> 0 then perform app.book_rounding(d, p_account_id, p_entry_id, v_rest); end if;
end $$;

create or replace function app.book_rounding(d jsonb, p_account_id uuid, p_entry_id uuid, p_rest numeric) returns void
language sql security definer set search_path = '' as $$
  select app.post_entry((d ->> 'company_id')::uuid, jsonb_build_object('date', (now() at time zone 'utc')::date, 'reference', d ->> 'number',
      'description', format('Rounding of %s', d ->> 'number'), 'source_type', 'exchange_rounding', 'source_id', p_entry_id,
      -- A credit and what it was used on can each leave a cent.
      'source_step', d ->> 'id'),
    jsonb_build_array(
      jsonb_build_object('account_id', p_account_id, 'contact_id', d ->> 'contact_id', case when p_rest > 0 then 'credit' else 'debit' end, abs(p_rest)),
      jsonb_build_object('account_id', app.default_account((d ->> 'company_id')::uuid, 'rounding'),
        case when p_rest > 0 then 'debit' else 'credit' end, abs(p_rest))))
$$;

create or replace function app.take_payments_back(p_entry_id uuid, p_reason text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_paid constant jsonb[] := array(
    select app.take_document(kind, id) || jsonb_build_object('kind', kind) from (
      select 'invoice' as kind, invoice_id as id from public.ledgra_invoice_payments where journal_entry_id = p_entry_id
      union select 'bill', bill_id from public.ledgra_bill_payments where journal_entry_id = p_entry_id) paid order by id);
  v record;
begin
  perform app.unpay(p_entry_id, p_reason);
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
set check_function_bodies = on;
-- End of the functions.
