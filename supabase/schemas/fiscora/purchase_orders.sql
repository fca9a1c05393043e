-- What an order's line has on the account of goods that were received and not billed: so many, at so much. Below
-- 0 they were billed and are still to come.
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

-- What goods that come are owed for: those that were billed before, what the bill said of them.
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

-- Sales since a receipt left at an average that it had a part in. Once it is taken back, what is still there is
-- worth what it would be, had the goods never come, and the rest goes to the cost of what was sold.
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

-- Receives goods for an order, or takes a receipt back (p_sign -1) at the cost at which they came, on its day while that is
-- open.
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

-- Two lines of a receipt may be for the same line of an order, and two delivery notes made before either is
-- shipped. Each alone is within what was ordered.
create or replace function app.move_as_ordered() returns trigger language plpgsql set search_path = '' as $$
begin
  raise exception '%: % % exceeds the % ordered.', coalesce(new.description, 'Line'), tg_argv[0],
    trim_scale((to_jsonb(new) ->> tg_argv[1])::numeric), trim_scale(new.quantity) using errcode = '23514';
end $$;

-- An order whose bill is voided or thrown away can be billed again.
create or replace function app.free_purchase_order() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_purchase_orders set linked_bill_id = null where linked_bill_id = old.id;
  return null;
end $$;
