-- Saudi social insurance has rates of its own, for citizens and for everyone else.
alter table public.ledgra_tax_tables
  drop constraint ledgra_tax_tables_country_check, drop constraint ledgra_tax_tables_kind_check, drop constraint kind_of_its_country,
  add constraint kind_of_its_country check (kind = any (case country
    when 'US' then '{federal_income,fica_ss,fica_medicare,state_income}'::text[]
    when 'SA' then '{gosi_employee,gosi_employer,gosi_employer_foreign}'
    when 'IN' then '{federal_income}' when 'UK' then '{federal_income}' else '{}' end));

-- After a month with a bonus, income tax may come back.
alter table public.ledgra_pay_run_lines drop constraint ledgra_pay_run_lines_federal_tax_check;

-- What a receipt's goods are owed for, until a bill takes that off again.
alter table public.ledgra_goods_receipt_lines add column accrued_cost numeric;
update public.ledgra_goods_receipt_lines l set accrued_cost = m.value
from (select source_line_id, sum(value_delta) as value from public.ledgra_stock_movements where source_type = 'grn' group by 1) m
where m.source_line_id = l.id and exists (select from public.ledgra_goods_receipts where id = l.grn_id and status = 'posted');

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.freeze_count(uuid);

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
    perform app.reverse_entry((d ->> 'journal_entry_id')::uuid, null, p_details ->> 'reason');
    delete from public.ledgra_bill_payments where payment_run_id = p_id;
    perform app.settle('bill', bill_id) from public.ledgra_payment_run_lines where run_id = p_id;
  else null;
  end case;
  perform app.write_row((select table_name from app.numbered where sequence_type = p_kind), v || jsonb_build_object('id', p_id, 'status', p_status));
end $$;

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
  -- Goods of the order are its own, also where someone typed them in.
  update public.ledgra_bill_lines b set po_line_id = (
      select p.id from public.ledgra_purchase_order_lines p where p.po_id = v.purchase_order_id and p.item_id = b.item_id order by p.position limit 1)
  where b.bill_id = p_id and b.po_line_id is null and b.goods_receipt_line_id is null and b.item_id is not null and v.purchase_order_id is not null;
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

create or replace function app.undelivered_goods(p_invoice_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_agg(jsonb_build_object('item_id', l.item_id, 'description', l.description, 'quantity', l.quantity - coalesce(n.quantity, 0)) order by l.position)
  from (
    select l.item_id, min(coalesce(nullif(trim(l.description), ''), i.name)) as description, sum(l.quantity) as quantity, min(l.position) as position
    from public.ledgra_invoices v join public.ledgra_invoice_lines l on l.invoice_id = v.id
    join public.ledgra_items i on i.id = l.item_id and i.track_inventory
    where v.id = p_invoice_id and v.status not in ('draft', 'void', 'cancelled') and v.paid_before is null
      and not exists (select from public.ledgra_sales_orders where converted_invoice_id = v.id)
    group by 1
  ) l
  left join (
    select l.item_id, sum(l.quantity) as quantity from public.ledgra_delivery_notes d join public.ledgra_delivery_note_lines l on l.delivery_note_id = d.id
    where d.invoice_id = p_invoice_id and d.status <> 'cancelled' group by 1
  ) n on n.item_id = l.item_id
  where l.quantity > coalesce(n.quantity, 0)
$$;

create or replace function public.ledgra_undelivered_goods(p_invoice_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance((select company_id from public.ledgra_invoices where id = p_invoice_id), 'sales.view');
  return coalesce(app.undelivered_goods(p_invoice_id), '[]');
end $$;

select app.offer('public.ledgra_undelivered_goods(uuid)', 'authenticated');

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
    else jsonb_build_object(case p_kind when 'invoice' then 'invoice_id' else 'sales_order_id' end, p_id) end;
  if p_kind = 'delivery_note' then
    v_next := v_next || coalesce(
      (select jsonb_build_object('currency', currency, 'exchange_rate', exchange_rate, 'salesperson_id', salesperson_id)
       from public.ledgra_sales_orders where id = (d ->> 'sales_order_id')::uuid),
      (select jsonb_build_object('currency', currency) from public.ledgra_contacts where id = (d ->> 'contact_id')::uuid), '{}');
  elsif p_to <> 'delivery_note' then
    v_next := v_next || jsonb_build_object('currency', d -> 'currency', 'exchange_rate', d -> 'exchange_rate', 'terms', d -> 'terms')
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

create or replace function public.ledgra_earlier_pays(p_company_id uuid, p_country text, p_from date, p_to date, p_before date) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'payroll.view');
  return (
    select coalesce(jsonb_object_agg(employee_id, to_jsonb(s) - 'employee_id'), '{}') from (
      select l.employee_id, sum(l.gross_pay) as gross_pay, sum(l.federal_tax) as federal_tax,
        sum(1.0 / case r.pay_frequency when 'weekly' then 52 when 'biweekly' then 26 when 'semimonthly' then 24 else 12 end) as share_of_year
      from public.ledgra_pay_runs r join public.ledgra_pay_run_lines l on l.pay_run_id = r.id
      where r.company_id = p_company_id and r.country = p_country and r.payment_date between p_from and p_to and r.pay_period_start < p_before
      group by l.employee_id
    ) s);
end $$;

select app.offer('public.ledgra_earlier_pays(uuid,text,date,date,date)', 'authenticated');

create or replace function app.unbilled_goods(p_po_line_id uuid, out quantity numeric, out value numeric)
language sql stable security definer set search_path = '' as $$
  select coalesce(sum(x.quantity), 0), coalesce(sum(x.value), 0) from (
    select received_quantity as quantity, accrued_cost as value from public.ledgra_goods_receipt_lines
    where po_line_id = p_po_line_id and accrued_cost is not null
    union all
    select -b.quantity, -b.received_cost from public.ledgra_bill_lines b join public.ledgra_bills h on h.id = b.bill_id
    where b.received_cost is not null and h.status <> 'void' and b.id in (
      select id from public.ledgra_bill_lines where po_line_id = p_po_line_id
      union select l.id from public.ledgra_goods_receipt_lines g join public.ledgra_bill_lines l on l.goods_receipt_line_id = g.id
      where g.po_line_id = p_po_line_id)
  ) x
$$;

create or replace function app.accrued_cost(p_po_line_id uuid, p_quantity numeric, p_value numeric, p_digits int) returns numeric
language plpgsql stable security definer set search_path = '' as $$
declare
  v record;
  v_billed numeric;
begin
  select -quantity as quantity, -value as value into v from app.unbilled_goods(p_po_line_id);
  if v.quantity < 0 then return p_value; end if;
  v_billed := least(p_quantity, v.quantity);
  return case when v_billed = v.quantity then v.value else round(v.value * v_billed / v.quantity, p_digits) end
    + round(p_value * (p_quantity - v_billed) / p_quantity, p_digits);
end $$;

create or replace function app.value_without_receipt(v public.ledgra_goods_receipts) returns void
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
  perform app.move_stock(v.company_id, 'rest', jsonb_build_object('date', current_date, 'description', 'Cost of goods sold without goods receipt ' || v.grn_number,
    'reference', v.grn_number, 'source_type', 'goods_receipt', 'source_id', v.id, 'source_step', 'sold before'), to_jsonb(v_changes));
end $$;

create or replace function app.post_goods_receipt(p_id uuid, p_sign int default 1) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_goods_receipts;
  o public.ledgra_purchase_orders;
  v_over record;
  v_rate numeric;
  v_digits int;
  v_entry uuid;
  v_variance numeric := 0;
  r record;
begin
  select * into strict v from public.ledgra_goods_receipts where id = p_id;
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
  v_entry := app.move_stock(v.company_id, 'grn', jsonb_build_object('date', case when p_sign > 0 then v.receipt_date else current_date end,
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
  if p_sign < 0 then perform app.value_without_receipt(v); end if;

  update public.ledgra_purchase_order_lines p set quantity_received = greatest(p.quantity_received + p_sign * l.quantity, 0)
  from (select po_line_id, sum(received_quantity) as quantity from public.ledgra_goods_receipt_lines where grn_id = p_id group by 1) l
  where p.id = l.po_line_id;
  update public.ledgra_purchase_orders set status = s.status
  from (select case when bool_and(quantity_received >= quantity) then 'received' when bool_or(quantity_received > 0) then 'partial' else 'sent' end
    as status from public.ledgra_purchase_order_lines where po_id = o.id) s
  where id = o.id and ledgra_purchase_orders.status <> s.status;
  return v_entry;
end $$;

create or replace function app.delivered_goods(p_invoice_id uuid) returns table (item_id uuid, quantity numeric, cost numeric, warehouse_id uuid)
language sql stable security definer set search_path = '' as $$
  with notes as (
    select d.id, coalesce(d.invoice_id, o.converted_invoice_id) is not null as is_own
    from public.ledgra_invoices v join public.ledgra_delivery_notes d on d.company_id = v.company_id
    left join public.ledgra_sales_orders o on o.id = d.sales_order_id
    where v.id = p_invoice_id and (v.id in (d.invoice_id, o.converted_invoice_id)
      or d.contact_id = v.contact_id and d.invoice_id is null and o.converted_invoice_id is null)
  ), left_with as (
    select m.item_id, n.is_own, -m.quantity_delta as quantity, -m.value_delta as cost, m.warehouse_id, m.created_at
    from notes n join public.ledgra_stock_movements m on m.source_id = n.id and m.source_type = 'sale'
    union all
    select l.item_id, true, l.shipped_quantity, l.shipped_quantity * i.cost_price, null, null
    from public.ledgra_sales_orders o join public.ledgra_sales_order_lines l on l.order_id = o.id join public.ledgra_items i on i.id = l.item_id
    where o.converted_invoice_id = p_invoice_id and l.fulfillment_method = 'dropship' and l.shipped_quantity > 0
  )
  select item_id, sum(quantity), sum(cost), (array_agg(warehouse_id order by created_at desc) filter (where warehouse_id is not null))[1]
  from (select *, bool_or(is_own) over (partition by item_id) as has_own from left_with) l
  where is_own or not has_own group by 1
$$;

create or replace function app.receive_return(p_id uuid) returns uuid language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_sales_returns;
begin
  select * into strict v from public.ledgra_sales_returns where id = p_id;
  return app.move_stock(v.company_id, 'sale_return', jsonb_build_object('date', (now() at time zone 'utc')::date,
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

create or replace function public.ledgra_advance_package(p_package_id uuid, p_status text, p_shipment jsonb default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_packages;
  v_id uuid;
  v_shipment constant jsonb := nullif(p_shipment - 'warehouse_id', '{}');
begin
  select * into v from public.ledgra_packages where id = p_package_id;
  perform app.require_finance(v.company_id, case when p_status = 'shipped' then 'sales.post' else 'sales.edit' end);
  perform app.lock_books(v.company_id);
  select * into strict v from public.ledgra_packages where id = p_package_id for update;
  if p_status = 'shipped' then
    if v.status <> 'packed' then raise exception 'Only packed packages can be shipped' using errcode = 'PT409'; end if;
    v.delivery_note_id := app.save_document(v.company_id, 'delivery_note', jsonb_strip_nulls(jsonb_build_object('sales_order_id', v.sales_order_id,
        'contact_id', v.contact_id, 'warehouse_id', p_shipment ->> 'warehouse_id', 'notes', v.notes, 'carrier', p_shipment ->> 'carrier',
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

create or replace function app.post_landed_cost(p_id uuid) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_landed_costs;
  v_shares record;
  v_digits int;
begin
  select * into strict v from public.ledgra_landed_costs where id = p_id;
  perform app.lock_books(v.company_id);
  select app.booked_digits(base_currency) into strict v_digits from public.ledgra_companies where id = v.company_id;
  with received as (
    select m.*, case v.allocation_method when 'quantity' then m.quantity_delta else m.value_delta end as weight,
      -- Several lines of one item share what is left of it.
      sum(m.quantity_delta) over (partition by m.item_id) as came
    from public.ledgra_stock_movements m
    where m.source_id = v.goods_receipt_id and m.source_type = 'grn' and m.quantity_delta > 0
      and exists (select from public.ledgra_goods_receipts where id = v.goods_receipt_id and status = 'posted')
  ), weighed as (
    -- Goods that cost nothing are told apart by their number.
    select *, case when sum(weight) over () > 0 then weight else quantity_delta end as part from received
  ), shared as (
    select *, round(v.amount * sum(part) over so_far / sum(part) over (), v_digits)
      - round(v.amount * (sum(part) over so_far - part) / sum(part) over (), v_digits) as share
    from weighed window so_far as (order by created_at, id)
  ), by_item as (
    select item_id, min(came) as came, sum(share) as share, min(created_at) as since, array_agg(warehouse_id) as warehouses from shared group by 1
  ), moved as (
    -- Where the goods are by now: what came by transfer since then is looked for after the warehouse they came to.
    select i.*, l.warehouse_id, case when l.warehouse_id = any (i.warehouses) then l.quantity_on_hand else least(l.quantity_on_hand, (
        select sum(t.quantity_delta) from public.ledgra_stock_movements t where t.item_id = i.item_id and t.warehouse_id = l.warehouse_id
          and t.source_type in ('transfer_in', 'transfer_out') and t.created_at > i.since)) end as there,
      l.warehouse_id <> all (i.warehouses) as is_elsewhere
    from by_item i join public.ledgra_stock_locations l on l.item_id = i.item_id and l.quantity_on_hand > 0
  ), found as (
    select *, least(sum(there) over so_far - there, came) as first, least(sum(there) over so_far, came) as last
    from moved where there > 0 window so_far as (partition by item_id order by is_elsewhere, warehouse_id)
  ), kept as (
    select *, round(share * last / came, v_digits) - round(share * first / came, v_digits) as value from found
  )
  select coalesce(jsonb_agg(jsonb_build_object('item_id', item_id, 'warehouse_id', warehouse_id, 'quantity_delta', 0, 'value_delta', value,
      'account_id', v.account_id, 'description', v.description) order by item_id, is_elsewhere, warehouse_id) filter (where value > 0), '[]') as movements,
    (select sum(share) from by_item) - coalesce(sum(value) filter (where value > 0), 0) as sold
  into v_shares from kept;
  if v_shares.sold is null then
    raise exception 'Choose a posted receipt of stocked goods.' using errcode = '23514';
  end if;
  return app.move_stock(v.company_id, 'landed_cost', jsonb_build_object('date', v.cost_date, 'description', concat('Landed cost', ': ' || nullif(v.description, '')),
      'source_type', 'landed_cost', 'source_id', v.id), v_shares.movements, false,
    app.part('landed_cost', 'sold', v_shares.sold) || app.part('landed_cost', 'counter', v_shares.sold, jsonb_build_object('account_id', v.account_id)));
end $$;

create or replace function app.freeze_count(p_count_id uuid, p_line_ids uuid[]) returns integer language plpgsql security definer set search_path = '' as $$
declare v_lines integer;
begin
  update public.ledgra_stock_count_lines l set expected_quantity = greatest(x.quantity, 0), expected_unit_cost = x.cost,
    variance_quantity = coalesce(l.counted_quantity - x.quantity, 0), variance_value = coalesce(round((l.counted_quantity - x.quantity) * x.cost, 2), 0)
  from (
    select c.id, coalesce(s.quantity_on_hand, 0) as quantity, coalesce(s.avg_cost, 0) as cost
    from public.ledgra_stock_count_lines c join public.ledgra_stock_counts h on h.id = c.count_id
    left join public.ledgra_stock_locations s on s.item_id = c.item_id and s.warehouse_id = h.warehouse_id
    where c.count_id = p_count_id and c.id = any (p_line_ids)
  ) x where x.id = l.id;
  get diagnostics v_lines = row_count;
  return v_lines;
end $$;

create or replace function public.ledgra_create_stock_count(p_company_id uuid, p_header jsonb, p_item_ids uuid[]) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  perform app.require_finance(p_company_id, 'purchases.edit');
  if p_header ->> 'warehouse_id' is null then
    raise exception 'Pick a warehouse' using errcode = '23514';
  elsif coalesce(cardinality(p_item_ids), 0) = 0 then
    raise exception 'Pick at least one item to count' using errcode = '23514';
  elsif exists (select from unnest(p_item_ids) x (id) left join public.ledgra_items i on i.id = x.id and i.company_id = p_company_id
    where i.track_inventory is not true) then
    raise exception 'Only stocked items can be counted.' using errcode = '23514';
  end if;
  v_id := app.write_row('ledgra_stock_counts', app.stock_header(p_company_id, p_header, '{warehouse_id,count_date,scope,blind_count,notes}')
    || jsonb_build_object('count_number', app.next_number(p_company_id, 'stock_count', 'CNT')));
  insert into public.ledgra_stock_count_lines (company_id, count_id, position, item_id)
  select p_company_id, v_id, min(n) - 1, id from unnest(p_item_ids) with ordinality x (id, n) group by id;
  perform app.freeze_count(v_id, array(select id from public.ledgra_stock_count_lines where count_id = v_id));
  perform app.sum_count(v_id);
  return (select to_jsonb(c) from public.ledgra_stock_counts c where id = v_id);
end $$;

select app.offer('public.ledgra_create_stock_count(uuid,jsonb,uuid[])', 'authenticated');

create or replace function public.ledgra_freeze_stock_count(p_count_id uuid) returns integer language plpgsql security definer set search_path = '' as $$
declare
  v constant public.ledgra_stock_counts := app.open_count(p_count_id, 'purchases.edit');
  v_lines integer;
begin
  if v.status not in ('draft', 'in_progress') then
    raise exception 'Only draft or in-progress counts can be re-frozen.' using errcode = 'PT409';
  end if;
  -- What is counted was compared with the books of its own moment.
  v_lines := app.freeze_count(p_count_id, array(select id from public.ledgra_stock_count_lines where count_id = p_count_id and counted_quantity is null));
  update public.ledgra_stock_counts set status = 'in_progress', frozen_at = now(), frozen_by = auth.uid() where id = p_count_id;
  perform app.sum_count(p_count_id);
  return v_lines;
end $$;

select app.offer('public.ledgra_freeze_stock_count(uuid)', 'authenticated');

create or replace function public.ledgra_save_count_entries(p_count_id uuid, p_entries jsonb) returns integer language plpgsql security definer set search_path = '' as $$
declare
  v constant public.ledgra_stock_counts := app.open_count(p_count_id, 'purchases.edit');
  v_saved integer;
  v_counted uuid[];
begin
  if v.status not in ('draft', 'in_progress') then
    raise exception 'This count is %, so its quantities stay as they are.', v.status using errcode = 'PT409';
  end if;
  -- Goods come and go while people count: a line is compared with what the books hold when it is counted.
  v_counted := array(
    select l.id from public.ledgra_stock_count_lines l join jsonb_to_recordset(p_entries) e (line_id uuid, counted_quantity numeric) on e.line_id = l.id
    where l.count_id = p_count_id and round(e.counted_quantity, 6) is distinct from l.counted_quantity);
  update public.ledgra_stock_count_lines l set counted_quantity = x.counted, note = x.note,
    counted_at = case when l.id <> all (v_counted) then l.counted_at when x.counted is not null then now() end,
    counted_by = case when l.id <> all (v_counted) then l.counted_by when x.counted is not null then auth.uid() end
  from (select line_id, round(counted_quantity, 6) as counted, nullif(trim(note), '') as note
    from jsonb_to_recordset(p_entries) e (line_id uuid, counted_quantity numeric, note text)) x
  where l.id = x.line_id and l.count_id = p_count_id;
  get diagnostics v_saved = row_count;
  perform app.freeze_count(p_count_id, v_counted);
  perform app.sum_count(p_count_id);
  return v_saved;
end $$;

select app.offer('public.ledgra_save_count_entries(uuid,jsonb)', 'authenticated');

create or replace function app.stock_elsewhere(p_item_id uuid, p_warehouse_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce((
    select ' in ' || here.name || '. Elsewhere: ' || string_agg(w.name || ' ' || trim_scale(l.quantity_on_hand), ', ' order by l.quantity_on_hand desc, w.name) || '.'
    from public.ledgra_stock_locations l join public.ledgra_warehouses w on w.id = l.warehouse_id
    cross join (select name from public.ledgra_warehouses where id = p_warehouse_id) here
    where l.item_id = p_item_id and l.warehouse_id <> p_warehouse_id and l.quantity_on_hand > 0 group by here.name), '')
$$;

create or replace function app.move_stock(
  p_company_id uuid, p_kind text, p_entry jsonb, p_movements jsonb, p_allow_negative boolean default false, p_more jsonb default '[]'
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  m record;
  v_at public.ledgra_stock_locations;
  v_quantity numeric;
  v_cost numeric;
  v_value numeric;
  v_average numeric;
  v_parts jsonb[] := '{}';
  v_new uuid[] := '{}';
  v_items uuid[] := '{}';
  v_id uuid;
  v_entry uuid;
  v_moment constant timestamptz := coalesce((p_entry ->> 'date')::date + (now() at time zone 'utc')::time at time zone 'utc', now());
  v_digits int;
begin
  perform app.require_modest_lines(jsonb_array_length(p_movements));
  perform app.lock_books(p_company_id);
  select app.booked_digits(base_currency) into strict v_digits from public.ledgra_companies where id = p_company_id;
  for m in
    select n, x.*, i.name, i.inventory_account_id, i.cogs_account_id, i.id as found, i.track_inventory
    from jsonb_array_elements(p_movements) with ordinality l (line, n)
    cross join lateral jsonb_to_record(l.line) x (item_id uuid, warehouse_id uuid, quantity_delta numeric, unit_cost numeric,
      override_unit_cost numeric, value_delta numeric, source_line_id uuid, description text, reference text, account_id uuid)
    left join public.ledgra_items i on i.id = x.item_id and i.company_id = p_company_id
    order by n
  loop
    if m.found is null then raise exception 'item_id is required' using errcode = '23514', detail = 'item_required'; end if;
    continue when not m.track_inventory;
    if m.warehouse_id is null then
      raise exception 'warehouse_id is required' using errcode = '23514', detail = 'warehouse_required';
    elsif m.quantity_delta is null then
      raise exception 'quantity_delta must be a finite number' using errcode = '23514', detail = 'not_a_number';
    end if;
    insert into public.ledgra_stock_locations (company_id, item_id, warehouse_id) values (p_company_id, m.item_id, m.warehouse_id)
    on conflict (company_id, item_id, warehouse_id) do nothing;
    select * into v_at from public.ledgra_stock_locations
    where company_id = p_company_id and item_id = m.item_id and warehouse_id = m.warehouse_id for update;

    v_quantity := round(m.quantity_delta, 6);
    if v_quantity = 0 then
      v_cost := 0;
      v_value := round(coalesce(m.value_delta, 0), v_digits);
      if v_value = 0 then
        raise exception 'Movement with zero quantity must carry a non-zero value_delta' using errcode = '23514', detail = 'zero_quantity_without_revaluation';
      elsif v_at.quantity_on_hand <= 0 then
        raise exception 'Cannot revalue a balance with zero on hand' using errcode = '23514', detail = 'revaluation_requires_positive_qty';
      elsif v_at.value + v_value < 0 then
        raise exception 'Revaluation would push inventory value below zero' using errcode = '23514', detail = 'revaluation_would_make_negative_value';
      end if;
      v_average := round((v_at.value + v_value) / v_at.quantity_on_hand, 6);
    elsif v_quantity > 0 then
      v_cost := round(m.unit_cost, 6);
      if v_cost is null then
        raise exception 'Inbound movements require a unit_cost' using errcode = '23514', detail = 'inbound_needs_cost';
      elsif v_cost < 0 then
        raise exception 'unit_cost must be ≥ 0' using errcode = '23514', detail = 'negative_unit_cost';
      end if;
      v_value := round(v_quantity * v_cost, v_digits);
      v_average := case when v_at.quantity_on_hand + v_quantity > 0 then
        round((v_at.quantity_on_hand * v_at.avg_cost + v_quantity * v_cost) / (v_at.quantity_on_hand + v_quantity), 6) else 0 end;
    else
      if -v_quantity > v_at.quantity_on_hand and not p_allow_negative then
        raise exception 'Insufficient stock: requested %, on hand %', trim_scale(-v_quantity),
            trim_scale(v_at.quantity_on_hand) || app.stock_elsewhere(m.item_id, m.warehouse_id)
          using errcode = 'PT409', detail = 'insufficient_stock', hint = m.name;
      end if;
      v_cost := case when m.override_unit_cost >= 0 then round(m.override_unit_cost, 6) else v_at.avg_cost end;
      v_value := round(v_quantity * v_cost, v_digits);
      v_average := case when v_at.quantity_on_hand + v_quantity <= 0 then 0
        -- What leaves at a cost of its own changes what the others are worth.
        when v_cost <> v_at.avg_cost then round(greatest(v_at.value + v_value, 0) / (v_at.quantity_on_hand + v_quantity), 6)
        else v_at.avg_cost end;
    end if;

    update public.ledgra_stock_locations set quantity_on_hand = quantity_on_hand + v_quantity, avg_cost = v_average,
      value = value + v_value, updated_at = now()
    where id = v_at.id returning * into v_at;
    insert into public.ledgra_stock_movements (company_id, item_id, warehouse_id, movement_date, source_type, source_id, source_line_id,
      quantity_delta, unit_cost, value_delta, running_quantity, running_avg_cost, description, reference)
    values (p_company_id, m.item_id, m.warehouse_id, v_moment, p_kind, (p_entry ->> 'source_id')::uuid, m.source_line_id,
      v_quantity, v_cost, v_value, v_at.quantity_on_hand, v_average, m.description, coalesce(m.reference, p_entry ->> 'reference'))
    returning id into v_id;
    v_new := v_new || v_id;
    v_items := v_items || m.item_id;
    v_parts := v_parts || jsonb_build_object('step', p_kind, 'part', 'inventory', 'amount', v_value, 'account_id', m.inventory_account_id);
    v_parts := v_parts || jsonb_build_object('step', p_kind, 'part', 'counter', 'amount', v_value, 'account_id',
      coalesce(m.account_id, case when p_kind in ('sale', 'sale_return') then m.cogs_account_id end));

    -- An empty or overdrawn location is worth nothing, and no other less, whatever its movements were rounded to
    -- or issued at.
    if v_at.quantity_on_hand <= 0 and v_at.value <> 0 or v_at.value < 0 then
      update public.ledgra_stock_locations set value = 0 where id = v_at.id;
      insert into public.ledgra_stock_movements (company_id, item_id, warehouse_id, movement_date, source_type, source_id, source_line_id,
        quantity_delta, value_delta, running_quantity, running_avg_cost, description, reference)
      values (p_company_id, m.item_id, m.warehouse_id, v_moment, 'rest', (p_entry ->> 'source_id')::uuid, m.source_line_id,
        0, -v_at.value, v_at.quantity_on_hand, 0, 'Value left over', p_entry ->> 'reference')
      returning id into v_id;
      v_new := v_new || v_id;
      v_parts := v_parts || jsonb_build_object('step', 'rest', 'part', 'inventory', 'amount', -v_at.value, 'account_id', m.inventory_account_id);
      v_parts := v_parts || jsonb_build_object('step', 'rest', 'part', 'counter', 'amount', -v_at.value, 'account_id', m.cogs_account_id);
    end if;
  end loop;

  v_entry := app.post_parts(p_company_id, p_entry, p_more || to_jsonb(v_parts));
  update public.ledgra_stock_movements set journal_entry_id = v_entry where id = any (v_new);
  update public.ledgra_items i set quantity_on_hand = l.quantity,
    cost_price = case when l.quantity > 0 then greatest(l.value / l.quantity, 0) else i.cost_price end
  from (
    select item_id, sum(quantity_on_hand) as quantity, sum(value) as value from public.ledgra_stock_locations
    where item_id = any (v_items) group by item_id
  ) l where i.id = l.item_id;
  return v_entry;
end $$;
set check_function_bodies = on;
-- End of the functions.
