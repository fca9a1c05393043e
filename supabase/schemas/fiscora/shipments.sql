-- Packs quantities of an order's lines. Packed counts as shipped for the order; the stock stays until the package leaves.
create or replace function public.ledgra_build_package(p_company_id uuid, p_package jsonb, p_lines jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  o public.ledgra_sales_orders;
  l record;
  v_issues text[] := '{}';
begin
  perform app.require_finance(p_company_id, 'sales.edit');
  perform app.require_keys(p_package, '{sales_order_id,package_number,weight,weight_unit,notes}');
  perform app.lock_books(p_company_id);
  select * into o from public.ledgra_sales_orders where id = (p_package ->> 'sales_order_id')::uuid and company_id = p_company_id for update;
  if o.id is null then raise exception 'Choose a sales order.' using errcode = '23514';
  elsif o.status in ('closed', 'cancelled') then raise exception 'This order is %.', o.status using errcode = 'PT409'; end if;
  v_id := app.write_row('ledgra_packages', jsonb_strip_nulls(p_package - 'package_number') || jsonb_build_object('company_id', p_company_id,
    'contact_id', o.contact_id, 'package_date', (now() at time zone 'utc')::date,
    'package_number', coalesce(nullif(trim(p_package ->> 'package_number'), ''), app.next_number(p_company_id, 'package', 'PKG'))));
  for l in
    select x.n, x.quantity, s.id, s.item_id, s.description, s.fulfillment_method, greatest(s.quantity - s.shipped_quantity, 0) as remaining
    from (select n, (e ->> 'line_id')::uuid as line_id, (e ->> 'quantity')::numeric as quantity from jsonb_array_elements(p_lines) with ordinality z (e, n)) x
    left join public.ledgra_sales_order_lines s on s.id = x.line_id and s.order_id = o.id
    where x.quantity is distinct from 0 order by x.n
  loop
    if l.quantity is null or l.quantity < 0 then v_issues := v_issues || format('Line %s: quantity must be ≥ 0', l.n);
    elsif l.id is null then v_issues := v_issues || format('Line %s: unknown sales-order line', l.n);
    elsif l.quantity > l.remaining + 0.0001 then
      v_issues := v_issues || format('Line %s: cannot pack %s — only %s remaining', l.n, trim_scale(l.quantity), trim_scale(l.remaining));
    elsif l.fulfillment_method = 'dropship' then v_issues := v_issues || format('Line %s: its supplier ships it', l.n);
    elsif l.remaining > 0 then
      insert into public.ledgra_package_items (company_id, package_id, sales_order_line_id, item_id, description, quantity, position)
      values (p_company_id, v_id, l.id, l.item_id, l.description, least(l.quantity, l.remaining), l.n - 1);
      update public.ledgra_sales_order_lines set shipped_quantity = shipped_quantity + least(l.quantity, l.remaining),
        backorder_quantity = greatest(quantity - shipped_quantity - least(l.quantity, l.remaining), 0) where id = l.id;
    end if;
  end loop;
  if v_issues <> '{}' then raise exception '%', array_to_string(v_issues, '; ') using errcode = '23514'; end if;
  update public.ledgra_packages set items_count = (select coalesce(sum(quantity), 0) from public.ledgra_package_items where package_id = v_id) where id = v_id;
  if not exists (select from public.ledgra_package_items where package_id = v_id) then
    raise exception 'Select at least one line with quantity > 0' using errcode = '23514';
  end if;
  perform app.follow_sales_order(o.id);
  return (select to_jsonb(p) from public.ledgra_packages p where id = v_id);
end $$;
select app.offer('public.ledgra_build_package(uuid,jsonb,jsonb)', 'authenticated');

-- Takes a package to its next status. What leaves the house gets a delivery note, which moves the stock and posts its cost.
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

-- What is known of a shipment's way, and where it stands since.
create or replace function public.ledgra_add_tracking_event(p_shipment_id uuid, p_event jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_shipments;
  v_to constant text := p_event ->> 'status';
  v_at constant timestamptz := coalesce((p_event ->> 'occurred_at')::timestamptz, now());
  v_steps constant jsonb := '{
    "label_purchased": ["in_transit", "out_for_delivery", "delivered", "exception", "cancelled"],
    "in_transit": ["in_transit", "out_for_delivery", "delivered", "exception", "returned"],
    "out_for_delivery": ["in_transit", "delivered", "exception", "returned"],
    "exception": ["in_transit", "out_for_delivery", "delivered", "exception", "returned"],
    "delivered": ["returned"], "returned": [], "cancelled": []}';
begin
  select * into v from public.ledgra_shipments where id = p_shipment_id for update;
  perform app.require_finance(v.company_id, 'sales.edit');
  perform app.require_keys(p_event, '{status,message,location,occurred_at}');
  if not coalesce(v_steps ? v_to, false) then raise exception 'Unknown shipment status' using errcode = '23514';
  elsif not coalesce(v_steps -> v.status ? v_to, true) then
    raise exception 'A shipment that is % can''t become %.', replace(v.status, '_', ' '), replace(v_to, '_', ' ') using errcode = 'PT409';
  elsif length(p_event ->> 'message') > 500 then raise exception 'Message must be 500 characters or fewer' using errcode = '23514';
  elsif length(p_event ->> 'location') > 200 then raise exception 'Location must be 200 characters or fewer' using errcode = '23514';
  end if;
  insert into public.ledgra_shipment_events (company_id, shipment_id, status, message, location, occurred_at)
  values (v.company_id, v.id, v_to, nullif(trim(p_event ->> 'message'), ''), nullif(trim(p_event ->> 'location'), ''), v_at);
  update public.ledgra_shipments set status = v_to, last_status_at = v_at where id = v.id;
end $$;
select app.offer('public.ledgra_add_tracking_event(uuid,jsonb)', 'authenticated');

-- The shipment that someone asks its carrier about.
create or replace function public.ledgra_shipment_to_track(p_shipment_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare v public.ledgra_shipments;
begin
  select * into v from public.ledgra_shipments where id = p_shipment_id;
  perform app.require_finance(v.company_id, 'sales.edit');
  return jsonb_build_object('carrier', v.carrier, 'tracking_number', v.tracking_number);
end $$;
select app.offer('public.ledgra_shipment_to_track(uuid)', 'authenticated');

-- Keeps what a carrier knows of a shipment, each event once, and where it stands since. Gives how many were new.
create or replace function public.ledgra_store_carrier_events(p_shipment_id uuid, p_source text, p_events jsonb) returns integer
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_shipments;
  v_added integer;
begin
  select * into v from public.ledgra_shipments where id = p_shipment_id for update;
  insert into public.ledgra_shipment_events (company_id, shipment_id, status, message, location, occurred_at, source)
  select distinct on (x.occurred_at, x.status, x.message) v.company_id, v.id, x.status, left(nullif(trim(x.message), ''), 500),
    left(nullif(trim(x.location), ''), 200), x.occurred_at, p_source
  from jsonb_to_recordset(p_events) x (status text, message text, location text, occurred_at timestamptz)
  where not exists (select from public.ledgra_shipment_events e where e.shipment_id = v.id and e.source = p_source
    and e.occurred_at = x.occurred_at and e.status = x.status and e.message is not distinct from left(nullif(trim(x.message), ''), 500));
  get diagnostics v_added = row_count;
  if v_added > 0 then
    update public.ledgra_shipments s set status = e.status, last_status_at = e.occurred_at
    from (select status, occurred_at from public.ledgra_shipment_events
      where shipment_id = v.id and source = p_source order by occurred_at desc, id limit 1) e
    where s.id = v.id and (s.last_status_at is null or e.occurred_at >= s.last_status_at or s.status = 'label_purchased');
  end if;
  return v_added;
end $$;
select app.offer('public.ledgra_store_carrier_events(uuid,text,jsonb)', 'service_role');
