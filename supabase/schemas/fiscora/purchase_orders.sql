-- Receives goods for an order, or takes a receipt back (p_sign -1) at the cost at which they came.
create or replace function app.post_goods_receipt(p_id uuid, p_sign int default 1) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_goods_receipts;
  o public.ledgra_purchase_orders;
  v_over record;
  v_rate numeric;
  v_entry uuid;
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
  v_entry := app.move_stock(v.company_id, 'grn', jsonb_build_object('date', case when p_sign > 0 then v.receipt_date else current_date end,
      'description', case when p_sign > 0 then 'Goods receipt ' else 'Taken back: goods receipt ' end || v.grn_number,
      'reference', v.grn_number, 'source_type', 'goods_receipt', 'source_id', v.id, 'source_step', case when p_sign > 0 then '' else 'taken back' end,
      'contact_id', o.contact_id),
    (select coalesce(jsonb_agg(jsonb_build_object('item_id', l.item_id, 'quantity_delta', p_sign * l.received_quantity, 'source_line_id', l.id,
        'unit_cost', l.cost, 'override_unit_cost', l.cost, 'description', l.description,
        'warehouse_id', coalesce(l.warehouse_id, v.warehouse_id, app.default_warehouse(v.company_id))) order by l.position), '[]')
     from (select g.*, coalesce(g.unit_cost, p.amount / p.quantity, 0) / coalesce(v_rate, 1) as cost
       from public.ledgra_goods_receipt_lines g left join public.ledgra_purchase_order_lines p on p.id = g.po_line_id
       where g.grn_id = p_id and g.item_id is not null and g.received_quantity > 0) l));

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
