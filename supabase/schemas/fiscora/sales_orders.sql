-- An order is as far as its lines are.
create or replace function app.follow_sales_order(p_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.ledgra_sales_orders o set status = l.status
  from (
    select case when bool_and(shipped_quantity >= quantity) then 'shipped' else 'partially_shipped' end as status
    from public.ledgra_sales_order_lines where order_id = p_id having bool_or(shipped_quantity > 0)
  ) l where o.id = p_id and o.status not in ('closed', 'cancelled') and o.status <> l.status
$$;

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

-- Goods that never left, or came straight back, are in stock again at what they left for, and their order is open for them.
create or replace function app.take_delivery_back(p_id uuid, p_date date) returns void language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_delivery_notes;
  v_return text;
begin
  select * into strict v from public.ledgra_delivery_notes where id = p_id;
  select r.rma_number into v_return from public.ledgra_sales_returns r
  where r.original_invoice_id = v.invoice_id and exists (select from public.ledgra_stock_movements where source_id = r.id and source_type = 'sale_return') limit 1;
  if v_return is not null then
    raise exception 'Some of these goods came back with return %.', v_return using errcode = 'PT409';
  elsif p_date < v.ship_date then
    raise exception 'These goods left on %, so they can''t come back before.', v.ship_date using errcode = '23514';
  end if;
  perform app.move_stock(v.company_id, 'sale', jsonb_build_object('date', coalesce(p_date, app.open_day(v.company_id, v.ship_date)),
      'description', 'Taken back: delivery note ' || v.note_number, 'reference', v.note_number, 'source_type', 'delivery_note', 'source_id', v.id,
      'source_step', 'taken back'),
    (select coalesce(jsonb_agg(jsonb_build_object('item_id', item_id, 'warehouse_id', warehouse_id, 'quantity_delta', -quantity_delta,
        'unit_cost', unit_cost, 'source_line_id', source_line_id, 'description', description) order by created_at, id), '[]')
     from public.ledgra_stock_movements where source_id = p_id and source_type = 'sale' and quantity_delta < 0));
  update public.ledgra_sales_order_lines o set shipped_quantity = greatest(o.shipped_quantity - l.quantity, 0)
  from (select sales_order_line_id, sum(quantity) as quantity from public.ledgra_delivery_note_lines
    where delivery_note_id = p_id group by 1) l where o.id = l.sales_order_line_id;
  update public.ledgra_packages set status = 'cancelled' where delivery_note_id = p_id;
  update public.ledgra_sales_orders set status = 'partially_shipped' where id = v.sales_order_id and status = 'shipped';
  update public.ledgra_sales_orders o set status = 'confirmed' where id = v.sales_order_id and status = 'partially_shipped'
    and not exists (select from public.ledgra_sales_order_lines where order_id = o.id and shipped_quantity > 0);
end $$;

-- What a delivery note's goods are billed at: the order's prices, else the items' own.
create or replace function app.delivered_lines(p_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_agg(jsonb_build_object('item_id', l.item_id, 'description', coalesce(nullif(trim(l.description), ''), o.description, i.name, 'Item'),
    'quantity', l.quantity, 'unit_price', coalesce(o.unit_price, i.unit_price, 0), 'discount_percent', o.discount_pct,
    'discount_amount', round(o.discount_amount * l.quantity / o.quantity, d.digits), 'tax_rate_id', coalesce(o.tax_rate_id, i.tax_rate_id),
    'tax_amount', round(o.tax_amount * l.quantity / o.quantity, d.digits), 'account_id', o.account_id, 'project_id', o.project_id) order by l.position)
  from public.ledgra_delivery_note_lines l
  left join public.ledgra_sales_order_lines o on o.id = l.sales_order_line_id
  left join lateral (select app.booked_digits(currency) as digits from public.ledgra_sales_orders where id = o.order_id) d on true
  left join public.ledgra_items i on i.id = l.item_id
  where l.delivery_note_id = p_id and l.quantity > 0
$$;

create or replace function public.ledgra_backorder_aging(p_company_id uuid, p_today date default (now() at time zone 'utc')::date)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    select coalesce(jsonb_agg(r order by units_pending desc, item_name, item_id), '[]') from (
      select l.item_id, case when l.item_id is null then '— No item —' else coalesce(i.name, 'Unknown item') end as item_name,
        count(*) as open_lines, sum(units) as units_pending,
        coalesce(sum(units) filter (where late < -3), 0) as upcoming,
        coalesce(sum(units) filter (where late between -3 and 0), 0) as due_soon,
        coalesce(sum(units) filter (where late between 1 and 30), 0) as late_0_30,
        coalesce(sum(units) filter (where late between 31 and 60), 0) as late_31_60,
        coalesce(sum(units) filter (where late > 60), 0) as late_60_plus,
        coalesce(sum(units) filter (where late is null), 0) as no_promise
      from (
        select item_id, backorder_quantity as units, p_today - promise_date as late from public.ledgra_sales_order_lines
        where company_id = p_company_id and backorder_quantity > 0 and backorder_status = 'open'
      ) l left join public.ledgra_items i on i.id = l.item_id group by 1, 2) r);
end $$;
select app.offer('public.ledgra_backorder_aging(uuid,date)', 'authenticated');

create or replace function public.ledgra_move_backorder(p_line_id uuid, p_status text) returns void language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance((select company_id from public.ledgra_sales_order_lines where id = p_line_id), 'sales.edit');
  update public.ledgra_sales_order_lines set backorder_status = p_status,
    backorder_released_at = case when p_status = 'released' then now() else backorder_released_at end,
    backorder_quantity = case when p_status = 'cancelled' then 0 else backorder_quantity end
  where id = p_line_id and backorder_quantity > 0 and p_status in ('released', 'cancelled');
  if not found then raise exception 'This is no back-order any more.' using errcode = 'PT409'; end if;
end $$;
select app.offer('public.ledgra_move_backorder(uuid,text)', 'authenticated');

-- Releases what the stock covers, the earliest promise first. What was released before and isn't packed yet keeps its share.
create or replace function public.ledgra_release_backorders(p_company_id uuid) returns integer language plpgsql security definer set search_path = '' as $$
declare
  l record;
  v_left jsonb;
  v_released integer := 0;
begin
  perform app.require_finance(p_company_id, 'sales.edit');
  perform app.lock_books(p_company_id);
  -- Packed goods are still in stock, and promised.
  select coalesce(jsonb_object_agg(i.id, i.quantity_on_hand - coalesce(r.quantity, 0) - coalesce(k.quantity, 0)), '{}') into v_left
  from public.ledgra_items i
  left join (select item_id, sum(backorder_quantity) as quantity from public.ledgra_sales_order_lines
    where company_id = p_company_id and backorder_status = 'released' group by 1) r on r.item_id = i.id
  left join (select x.item_id, sum(x.quantity) as quantity from public.ledgra_package_items x join public.ledgra_packages p on p.id = x.package_id
    where p.company_id = p_company_id and p.status = 'packed' group by 1) k on k.item_id = i.id
  where i.company_id = p_company_id and i.track_inventory;
  for l in
    select s.id, s.item_id, s.backorder_quantity from public.ledgra_sales_order_lines s join public.ledgra_sales_orders o on o.id = s.order_id
    where s.company_id = p_company_id and s.backorder_quantity > 0 and s.backorder_status = 'open' and o.status not in ('closed', 'cancelled')
    order by s.promise_date nulls last, o.created_at, s.position
  loop
    continue when l.item_id is null or coalesce((v_left ->> l.item_id::text)::numeric, 0) < l.backorder_quantity;
    v_left := v_left || jsonb_build_object(l.item_id, (v_left ->> l.item_id::text)::numeric - l.backorder_quantity);
    update public.ledgra_sales_order_lines set backorder_status = 'released', backorder_released_at = now() where id = l.id;
    v_released := v_released + 1;
  end loop;
  return v_released;
end $$;
select app.offer('public.ledgra_release_backorders(uuid)', 'authenticated');

-- Orders lines of a sales order from a supplier, who ships them. They never enter the stock, so their cost goes to the goods sold.
create or replace function public.ledgra_create_drop_shipment(p_company_id uuid, p_shipment jsonb, p_lines jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  o public.ledgra_sales_orders;
  v_order uuid;
  v_id uuid;
  v_lines jsonb;
  v_wrong text;
begin
  perform app.require_finance(p_company_id, 'sales.edit');
  perform app.require_finance(p_company_id, 'purchases.edit');
  perform app.require_keys(p_shipment, '{sales_order_id,vendor_id,expected_date,currency,notes,ship_to_override}');
  perform app.lock_books(p_company_id);
  select * into o from public.ledgra_sales_orders where id = (p_shipment ->> 'sales_order_id')::uuid and company_id = p_company_id for update;
  if o.id is null then raise exception 'Choose a sales order.' using errcode = '23514';
  elsif o.status in ('closed', 'cancelled') then raise exception 'This order is %.', o.status using errcode = 'PT409';
  elsif p_shipment ->> 'vendor_id' is null then raise exception 'Vendor is required' using errcode = '23514'; end if;
  select jsonb_agg(jsonb_build_object('item_id', s.item_id, 'description', coalesce(nullif(trim(s.description), ''), i.name, 'Item'),
      'quantity', x.quantity, 'unit_price', coalesce(x.unit_cost, 0), 'tax_amount', 0,
      'account_id', coalesce(i.cogs_account_id, app.default_account(p_company_id, 'cost_of_goods'))) order by s.position),
    -- What is packed or on its way already isn't ordered again.
    min(coalesce(s.description, i.name)) filter (where s.shipped_quantity > 0 and x.quantity > s.quantity - s.shipped_quantity
      or x.quantity > s.quantity or s.fulfillment_method = 'dropship')
  into v_lines, v_wrong
  from jsonb_to_recordset(p_lines) x (line_id uuid, quantity numeric, unit_cost numeric)
  join public.ledgra_sales_order_lines s on s.id = x.line_id and s.order_id = o.id
  left join public.ledgra_items i on i.id = s.item_id
  where x.quantity > 0;
  if v_lines is null then raise exception 'Select at least one line with quantity > 0' using errcode = '23514';
  elsif v_wrong is not null then raise exception '%: that much isn''t left to send.', v_wrong using errcode = 'PT409'; end if;
  v_order := app.save_document(p_company_id, 'purchase_order', jsonb_strip_nulls(jsonb_build_object('contact_id', p_shipment -> 'vendor_id',
    'reference', 'Drop-ship for SO ' || left(o.id::text, 8), 'order_date', (now() at time zone 'utc')::date,
    'expected_date', p_shipment -> 'expected_date', 'currency', p_shipment -> 'currency', 'notes', p_shipment -> 'notes')), v_lines);
  v_id := app.write_row('ledgra_drop_shipments', jsonb_strip_nulls(p_shipment - '{expected_date,currency}'::text[])
    || jsonb_build_object('company_id', p_company_id, 'purchase_order_id', v_order));
  update public.ledgra_sales_order_lines set fulfillment_method = 'dropship', linked_drop_shipment_id = v_id
  where order_id = o.id and id in (select (x ->> 'line_id')::uuid from jsonb_array_elements(p_lines) x where (x ->> 'quantity')::numeric > 0);
  return (select to_jsonb(d) || jsonb_build_object('po_number', p.po_number) from public.ledgra_drop_shipments d
    join public.ledgra_purchase_orders p on p.id = d.purchase_order_id where d.id = v_id);
end $$;
select app.offer('public.ledgra_create_drop_shipment(uuid,jsonb,jsonb)', 'authenticated');

create or replace function public.ledgra_advance_drop_shipment(p_id uuid, p_status text, p_tracking_number text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_drop_shipments;
begin
  select * into v from public.ledgra_drop_shipments where id = p_id;
  perform app.require_finance(v.company_id, 'sales.edit');
  perform app.lock_books(v.company_id);
  update public.ledgra_drop_shipments set status = p_status, tracking_number = coalesce(p_tracking_number, tracking_number)
  where id = p_id and status <> p_status returning * into v;
  if v.id is null then return; end if;
  if p_status = 'shipped' then
    update public.ledgra_sales_order_lines set shipped_quantity = quantity, backorder_quantity = 0 where linked_drop_shipment_id = p_id;
    perform app.follow_sales_order(v.sales_order_id);
    -- The customer has them, so the supplier's bill can come.
    update public.ledgra_purchase_order_lines set quantity_received = quantity where po_id = v.purchase_order_id;
    update public.ledgra_purchase_orders set status = 'received' where id = v.purchase_order_id and status <> 'cancelled';
  elsif p_status = 'cancelled' then
    update public.ledgra_sales_order_lines set fulfillment_method = 'stock', linked_drop_shipment_id = null where linked_drop_shipment_id = p_id;
    update public.ledgra_purchase_orders set status = 'cancelled' where id = v.purchase_order_id and status in ('draft', 'sent', 'approved');
  end if;
end $$;
select app.offer('public.ledgra_advance_drop_shipment(uuid,text,text)', 'authenticated');

-- A receipt fills its own order, and so does a delivery. Lines of another one would be counted there while
-- this order's status, bills and approvals are looked at, and goods that nobody ordered pass every limit.
create or replace function app.keep_to_own_order() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_wrong text;
begin
  if tg_table_name = 'ledgra_goods_receipts' then
    select coalesce(l.description, o.description, 'Line') into v_wrong
    from public.ledgra_goods_receipt_lines l left join public.ledgra_purchase_order_lines o on o.id = l.po_line_id
    where l.grn_id = new.id and l.received_quantity > 0 and o.po_id is distinct from new.po_id limit 1;
  elsif tg_table_name = 'ledgra_delivery_notes' then
    select coalesce(l.description, o.description, 'Line') into v_wrong
    from public.ledgra_delivery_note_lines l join public.ledgra_sales_order_lines o on o.id = l.sales_order_line_id
    where l.delivery_note_id = new.id and o.order_id is distinct from new.sales_order_id limit 1;
  else
    select coalesce(l.description, o.description, 'Line') into v_wrong
    from public.ledgra_sales_return_lines l join public.ledgra_invoice_lines o on o.id = l.original_invoice_line_id
    where l.return_id = new.id and o.invoice_id is distinct from new.original_invoice_id limit 1;
  end if;
  if v_wrong is not null then
    raise exception '“%” isn''t on the document that this is for.', v_wrong using errcode = '23514';
  end if;
  return new;
end $$;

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

-- The posted stocktakes that counted the goods of an invoice or a delivery note on a day or later. Goods that left before were
-- missing there already.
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

-- Takes an invoice's goods out of a warehouse, as far as they are there, with a delivery note that is shipped at once: on the
-- invoice's day, unless another is given.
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
