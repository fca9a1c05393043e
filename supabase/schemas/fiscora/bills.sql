-- Nothing is paid by saying so: an invoice or a bill is as far as its payments are.
create or replace function app.keep_paid_status() returns trigger
language plpgsql set search_path = '' as $$
begin
  if (case
    when new.status = 'paid' then new.total - new.amount_paid > app.smallest_amount(new.currency)
    when new.status = 'partial' then new.amount_paid <= app.smallest_amount(new.currency) / 2
    when new.status in ('sent', 'viewed', 'awaiting_payment') then new.amount_paid > app.smallest_amount(new.currency) / 2
  end) then
    raise exception 'What is paid follows from the payments. Record one, or take one back.' using errcode = 'PT409', detail = 'status';
  end if;
  return new;
end $$;

-- What was credited for an invoice would stay payable once nothing is owed for it.
create or replace function app.refuse_credited(p_invoice_id uuid) returns void language plpgsql stable security definer set search_path = '' as $$
declare v_reason text;
begin
  select reason into v_reason from (
    select 1 as n, format('Take back the refund of return %s first.', rma_number) as reason
    from public.ledgra_sales_returns where original_invoice_id = p_invoice_id and status = 'refunded'
    union all
    select 2, format(case status when 'draft' then 'Delete credit note %s first.' else 'Void credit note %s first.' end, credit_number)
    from public.ledgra_credit_notes where invoice_id = p_invoice_id and status <> 'void'
  ) x order by n limit 1;
  if v_reason is not null then raise exception '%', v_reason using errcode = 'PT409'; end if;
end $$;

-- Takes a document to its next status and does what belongs to that step, all or nothing.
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

-- What a contact owes is always the sum of their open documents.
create or replace function app.follow_balance() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_sign constant int := tg_argv[0];
  v_digits constant int := app.base_digits(coalesce(new.company_id, old.company_id));
  v_old numeric := 0;
  v_new numeric := 0;
begin
  if tg_op <> 'INSERT' and old.status <> 'draft' then v_old := v_sign * round(old.amount_due / coalesce(old.exchange_rate, 1), v_digits); end if;
  if tg_op <> 'DELETE' and new.status <> 'draft' then v_new := v_sign * round(new.amount_due / coalesce(new.exchange_rate, 1), v_digits); end if;
  if tg_op = 'UPDATE' and old.contact_id = new.contact_id then
    if v_old <> v_new then
      update public.ledgra_contacts set outstanding_balance = outstanding_balance + v_new - v_old where id = new.contact_id;
    end if;
    return null;
  end if;
  if v_old <> 0 then update public.ledgra_contacts set outstanding_balance = outstanding_balance - v_old where id = old.contact_id; end if;
  if v_new <> 0 then update public.ledgra_contacts set outstanding_balance = outstanding_balance + v_new where id = new.contact_id; end if;
  return null;
end $$;

-- To void a document reverses its entry, and this one's is the opening entry of everything.
create or replace function app.keep_opening_document() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if app.entry_of(new.company_id, 'opening_balance', new.company_id) is not null then
    raise exception 'This came with the opening balances. Give a credit for it instead.' using errcode = 'PT409';
  end if;
  return new;
end $$;

create or replace function app.require_approval() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_refusal constant text := app.approval_refusal(new.company_id, tg_argv[0], new.id,
    app.approval_amount(new.company_id, new.currency, new.exchange_rate, new.total));
begin
  if v_refusal is not null then raise exception '%', v_refusal using errcode = 'PT409', detail = 'approval'; end if;
  return new;
end $$;

create or replace function app.tell_of_document() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_is_invoice constant boolean := tg_table_name = 'ledgra_invoices';
  d constant jsonb := to_jsonb(new);
  v_name constant text := concat(case when v_is_invoice then 'Invoice ' else 'Bill ' end, coalesce(d ->> 'invoice_number', d ->> 'bill_number'),
    case when v_is_invoice then ' for ' else ' of ' end || (select name from public.ledgra_contacts where id = new.contact_id));
  v_event text;
  v_word text;
begin
  for v_event, v_word in select * from (values
    (case when tg_op = 'INSERT' then 'invoice.created' end, 'was written'),
    (case when tg_op = 'UPDATE' and d ->> 'status' <> 'cancelled' and to_jsonb(old) ->> 'status' = 'draft'
      then case when v_is_invoice then 'invoice.sent' else 'bill.received' end end, case when v_is_invoice then 'was sent' else 'came in' end),
    (case when tg_op = 'UPDATE' and d ->> 'status' = 'paid' then case when v_is_invoice then 'invoice.paid' else 'bill.paid' end end, 'was paid')
  ) happened (event, word) where event is not null loop
    perform app.tell_finance(new.company_id, v_event, jsonb_build_object('id', new.id, 'number', coalesce(d ->> 'invoice_number', d ->> 'bill_number'),
      'status', new.status, 'currency', new.currency, 'total', new.total, 'amount_due', d -> 'amount_due',
      'text', format('%s %s: %s.', v_name, v_word, app.money_text(new.company_id, new.total, new.currency))));
  end loop;
  return null;
end $$;

-- What was agreed to is this supplier and this amount.
create or replace function app.end_approval() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if app.is_merging() then return null; end if;
  update public.ledgra_approval_requests set status = 'cancelled', completed_at = coalesce(completed_at, now())
  where document_id = old.id and status in ('pending', 'approved');
  return null;
end $$;

-- A bill of a cent could be called paid before it was ever posted.
create or replace function app.post_first() returns trigger language plpgsql set search_path = '' as $$
begin
  raise exception 'Draft bills cannot be paid' using errcode = 'PT409', detail = 'status';
end $$;

-- Goods that came with a receipt are taken off what is not yet billed, at what they were received for; what
-- the supplier charges beside that is a difference in price. Everything else is a cost of its own account.
create or replace function app.post_bill(p_id uuid) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_bills;
  l record;
  v_parts jsonb;
  -- Those of each line, kept apart: a list that is written anew for every line takes a minute for thousands.
  v_of_lines jsonb[] := '{}';
  v_base numeric;
  v_open record;
  v_received numeric;
  v_to_come numeric;
  v_digits int;
begin
  select * into strict v from public.ledgra_bills where id = p_id;
  select app.booked_digits(base_currency) into strict v_digits from public.ledgra_companies where id = v.company_id;
  for l in
    select b.*, coalesce(b.account_id, i.expense_account_id) as cost_account, r.input_account_id
    from public.ledgra_bill_lines b
    left join public.ledgra_items i on i.id = b.item_id
    left join public.ledgra_tax_rates r on r.id = b.tax_rate_id
    where b.bill_id = p_id order by b.position
  loop
    v_base := app.booked_part(v.company_id, coalesce(v.exchange_rate, 1), 0, l.amount);
    select u.quantity, u.value, greatest(l.quantity - greatest(u.quantity, 0), 0) as beyond, o.quantity - o.quantity_received + least(u.quantity, 0) as expected,
      i.track_inventory and not exists (select from public.ledgra_drop_shipments where purchase_order_id = o.po_id) as is_stocked
    into v_open
    from public.ledgra_purchase_order_lines o join public.ledgra_items i on i.id = o.item_id cross join app.unbilled_goods(o.id) u
    where o.id = coalesce(l.po_line_id, (select po_line_id from public.ledgra_goods_receipt_lines where id = l.goods_receipt_line_id));
    -- What is billed before it comes waits there for its receipt, at the bill's price.
    v_to_come := case when v_open.is_stocked then greatest(least(v_open.beyond, v_open.expected), 0) else 0 end;

    if v_open.quantity > 0 or v_to_come > 0 then
      v_received := coalesce(round(v_base * v_to_come / nullif(l.quantity, 0), v_digits), 0) + case when v_open.quantity < 0 then 0
        when l.quantity >= v_open.quantity then v_open.value else round(v_open.value * l.quantity / v_open.quantity, v_digits) end;
      update public.ledgra_bill_lines set received_cost = v_received where id = l.id;
      v_parts := case when v.exchange_rate is null then
          app.part('bill', 'received', v_received) || app.part('bill', 'variance', l.amount - v_received)
        else
          app.part('bill', 'received', l.amount, jsonb_build_object('base', v_received))
            || app.part('bill', 'variance', 0, jsonb_build_object('base', v_base - v_received)) end;
    else
      v_parts := app.part('bill', 'cost', l.amount, jsonb_build_object('account_id', l.cost_account, 'project_id', l.project_id));
    end if;
    v_of_lines := v_of_lines || (v_parts || app.part('bill', 'tax', l.tax_amount,
      jsonb_build_object('account_id', l.input_account_id, 'tax_rate_id', l.tax_rate_id)));
  end loop;
  select jsonb_agg(part order by n, m) into v_parts
  from unnest(v_of_lines) with ordinality x (parts, n) cross join jsonb_array_elements(parts) with ordinality y (part, m);
  if v_parts is null then
    v_parts := app.part('bill', 'cost', v.subtotal) || app.part('bill', 'tax', v.tax_total);
  end if;
  return app.post_parts(v.company_id, jsonb_build_object('date', v.issue_date, 'description', 'Bill ' || v.bill_number,
      'reference', v.bill_number, 'source_type', 'bill', 'source_id', v.id, 'currency', v.currency, 'exchange_rate', v.exchange_rate,
      'contact_id', v.contact_id),
    v_parts || app.part('bill', 'payable', v.total));
end $$;
