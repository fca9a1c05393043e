-- Stocked goods of an invoice that no delivery note takes out. Those of an order leave with the order's notes.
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

-- With the warehouse that has most of each.
create or replace function public.ledgra_undelivered_goods(p_invoice_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance((select company_id from public.ledgra_invoices where id = p_invoice_id), 'sales.view');
  return (
    select coalesce(jsonb_agg(g || jsonb_build_object('warehouse_id', (
      select s.warehouse_id from public.ledgra_stock_locations s join public.ledgra_warehouses w on w.id = s.warehouse_id
      where s.item_id = (g ->> 'item_id')::uuid and s.quantity_on_hand > 0 and w.is_active
      order by least(s.quantity_on_hand, (g ->> 'quantity')::numeric) desc, w.is_default desc, w.name limit 1)) order by n), '[]')
    from jsonb_array_elements(app.undelivered_goods(p_invoice_id)) with ordinality x (g, n));
end $$;
select app.offer('public.ledgra_undelivered_goods(uuid)', 'authenticated');

-- Takes an invoice's goods out of a warehouse, as far as they are there, with a delivery note that is shipped at once.
create or replace function public.ledgra_deliver_invoice(p_invoice_id uuid, p_warehouse_id uuid default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_warehouse uuid;
  v_there uuid[];
begin
  perform app.require_finance((select company_id from public.ledgra_invoices where id = p_invoice_id), 'sales.post');
  v_id := app.make_next('invoice', p_invoice_id, 'delivery_note');
  update public.ledgra_delivery_notes set warehouse_id = coalesce(p_warehouse_id, app.default_warehouse(company_id)) where id = v_id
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
select app.offer('public.ledgra_deliver_invoice(uuid,uuid)', 'authenticated');

-- Makes the next paper from one: a draft, but for the order that an estimate becomes. Both know each other
-- afterwards, and nothing becomes the same paper twice.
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

-- A customer's answer to an estimate that waits for one. False where it no longer does.
create or replace function public.ledgra_answer_estimate(p_link_id uuid, p_id uuid, p_answer text) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  l public.ledgra_portal_links;
  v public.ledgra_estimates;
begin
  select * into strict l from public.ledgra_portal_links where id = p_link_id and portal_type = 'client';
  if p_answer not in ('accepted', 'declined') then raise exception 'An estimate is accepted or declined.' using errcode = '22023'; end if;
  perform app.lock_books(l.company_id);
  select * into v from public.ledgra_estimates where id = p_id and contact_id = l.contact_id for update;
  if v.status is distinct from 'sent' or v.expiry_date < (now() at time zone 'utc')::date then return false; end if;
  perform app.move_document('estimate', p_id, p_answer);
  perform app.log_portal(l.company_id, 'estimate_' || p_answer, l.portal_type, l.identity_id, jsonb_build_object('number', v.estimate_number));
  perform public.schedule_work('fiscora-portal-answer', jsonb_build_object('to', address, 'company_id', l.company_id,
    'number', v.estimate_number, 'answer', p_answer, 'name', (select name from public.ledgra_contacts where id = l.contact_id)))
  from public.ledgra_portal_settings s cross join unnest(s.notify_team_emails) address
  where s.company_id = l.company_id and s.notify_on_estimate_response;
  return true;
end $$;
select app.offer('public.ledgra_answer_estimate(uuid,uuid,text)', 'service_role');

-- Who has access hears of new papers.
create or replace function app.tell_portal() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_kind constant text := tg_argv[0];
begin
  perform public.schedule_work('fiscora-portal-paper', jsonb_build_object('link_id', l.id, 'kind', v_kind,
      'number', to_jsonb(new) ->> (v_kind || '_number')), now(), v_kind || ' ' || new.id || ' ' || l.id)
  from public.ledgra_portal_links l
  join public.ledgra_portal_settings s on s.company_id = l.company_id
  where l.contact_id = new.contact_id and l.portal_type = 'client' and l.is_active and l.identity_id is not null
    and case v_kind when 'invoice' then s.notify_portal_user_on_new_invoice else s.notify_portal_user_on_new_estimate end;
  return null;
end $$;

create or replace function app.keep_billed() returns trigger language plpgsql set search_path = '' as $$
begin
  raise exception 'This was invoiced. Void the invoice, and it opens again.' using errcode = 'PT409', detail = 'status';
end $$;

-- An order that comes to nothing leaves its estimate to be taken up again.
create or replace function app.free_estimate() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'UPDATE' and new.status <> 'cancelled' then
    update public.ledgra_estimates set converted_sales_order_id = new.id
    where id = new.source_estimate_id and converted_sales_order_id is null and converted_invoice_id is null;
    if not found then
      raise exception 'Its estimate has become another paper meanwhile.' using errcode = 'PT409', detail = 'status';
    end if;
  else
    update public.ledgra_estimates set converted_sales_order_id = null where converted_sales_order_id = old.id;
  end if;
  return null;
end $$;
