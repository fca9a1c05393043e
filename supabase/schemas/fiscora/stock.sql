-- Adds a landed cost and posts it: cost_date, amount, goods_receipt_id, and where they apply description,
-- allocation_method, bill_id, account_id.
create or replace function public.ledgra_add_landed_cost(p_company_id uuid, p_cost jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  perform app.require_finance(p_company_id, 'purchases.post');
  perform app.require_keys(p_cost, '{cost_date,amount,goods_receipt_id,description,allocation_method,bill_id,account_id}');
  v_id := app.write_row('ledgra_landed_costs', p_cost || jsonb_build_object('company_id', p_company_id));
  update public.ledgra_landed_costs set journal_entry_id = app.post_landed_cost(v_id) where id = v_id;
  return (select to_jsonb(c) from public.ledgra_landed_costs c where id = v_id);
end $$;
select app.offer('public.ledgra_add_landed_cost(uuid,jsonb)', 'authenticated');

create or replace function public.ledgra_post_adjustment(p_company_id uuid, p_header jsonb, p_lines jsonb, p_allow_negative_stock boolean default false)
returns jsonb language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_inventory_adjustments;
begin
  perform app.require_finance(p_company_id, 'purchases.post');
  v := app.post_adjustment(p_company_id, p_header, p_lines, p_allow_negative_stock);
  return to_jsonb(v) || jsonb_build_object('movements', (select count(*) from public.ledgra_stock_movements where source_id = v.id and source_type = 'adjustment'));
end $$;
select app.offer('public.ledgra_post_adjustment(uuid,jsonb,jsonb,boolean)', 'authenticated');

-- Shares out a cost over the goods of a receipt: what is still in stock is worth more, the rest was sold.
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

-- Takes a landed cost back: off the goods as far as they are still there and worth it, and off what was sold.
create or replace function public.ledgra_take_back_landed_cost(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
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
  perform app.move_stock(v.company_id, 'landed_cost', jsonb_build_object('date', (now() at time zone 'utc')::date,
      'description', concat('Taken back: landed cost', ': ' || nullif(v.description, '')), 'source_type', 'landed_cost', 'source_id', v.id,
      'source_step', 'taken back'), v_kept.movements, false,
    app.part('landed_cost', 'sold', v_kept.value - v.amount)
      || app.part('landed_cost', 'counter', v_kept.value - v.amount, jsonb_build_object('account_id', v.account_id)));
  delete from public.ledgra_landed_costs where id = v.id;
  perform app.log_finance(v.company_id, 'landed_cost', v.id::text, 'taken back', jsonb_build_object('amount', v.amount, 'description', v.description));
end $$;
select app.offer('public.ledgra_take_back_landed_cost(uuid)', 'authenticated');

-- Corrects stock, with the caller's right checked before.
create or replace function app.post_adjustment(p_company_id uuid, p_header jsonb, p_lines jsonb, p_allow_negative boolean default false, p_must_post boolean default true)
returns public.ledgra_inventory_adjustments language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_inventory_adjustments;
  v_movements jsonb[] := '{}';
  v_account uuid;
  v_role text;
  l record;
begin
  perform app.require_modest_lines(jsonb_array_length(p_lines));
  perform app.lock_books(p_company_id);
  v.id := app.write_row('ledgra_inventory_adjustments', app.stock_header(p_company_id, p_header, '{adjustment_date,adjustment_number,description,
      notes,shrinkage_account_id,write_off_account_id,gain_account_id,revaluation_account_id}')
    || jsonb_build_object('adjustment_number', coalesce(nullif(trim(p_header ->> 'adjustment_number'), ''), app.next_number(p_company_id, 'inventory_adjustment', 'ADJ')),
      'reason', coalesce((select case when count(distinct x ->> 'reason') = 1 then min(x ->> 'reason') end from jsonb_array_elements(p_lines) x), 'other')));
  select * into strict v from public.ledgra_inventory_adjustments where id = v.id;
  for l in
    select n, x.*, i.name, i.cost_price, i.track_inventory, s.avg_cost, gen_random_uuid() as line_id
    from jsonb_array_elements(p_lines) with ordinality e (line, n)
    cross join lateral jsonb_to_record(e.line) x (item_id uuid, warehouse_id uuid, quantity_delta numeric, value_delta numeric,
      unit_cost_override numeric, reason text, description text)
    left join public.ledgra_items i on i.id = x.item_id and i.company_id = p_company_id
    left join public.ledgra_stock_locations s on s.item_id = x.item_id and s.warehouse_id = x.warehouse_id
    order by n
  loop
    if l.name is null then
      raise exception 'Line % is missing an item.', l.n using errcode = '23514';
    elsif l.warehouse_id is null then
      raise exception 'Line % is missing a warehouse.', l.n using errcode = '23514';
    elsif not l.track_inventory then
      raise exception '% is not a stocked item.', l.name using errcode = '23514';
    end if;
    l.reason := coalesce(l.reason, 'other');
    l.quantity_delta := case when l.reason = 'revaluation' then 0 else coalesce(l.quantity_delta, 0) end;
    v_role := app.adjustment_role(l.reason, l.quantity_delta);
    v_account := coalesce(case v_role when 'shrinkage' then v.shrinkage_account_id when 'write_off' then v.write_off_account_id
        when 'gain' then v.gain_account_id else v.revaluation_account_id end,
      app.default_account(p_company_id, v_role), case when v_role = 'write_off' then app.default_account(p_company_id, 'shrinkage') end);
    if v_account is null then
      raise exception 'Item "%" needs a "%" account — set it on the adjustment or in Default Accounts.', l.name, v_role using errcode = '23514';
    end if;
    insert into public.ledgra_inventory_adjustment_lines (id, company_id, adjustment_id, position, item_id, warehouse_id, quantity_delta,
      value_delta, unit_cost_override, reason, description)
    values (l.line_id, p_company_id, v.id, l.n - 1, l.item_id, l.warehouse_id, l.quantity_delta,
      case when l.reason = 'revaluation' then l.value_delta end, l.unit_cost_override, l.reason, l.description);
    -- What is found is worth what its like is worth there, else what it cost elsewhere.
    v_movements := v_movements || jsonb_build_object('item_id', l.item_id, 'warehouse_id', l.warehouse_id, 'quantity_delta', l.quantity_delta,
      'value_delta', case when l.reason = 'revaluation' then l.value_delta end, 'override_unit_cost', l.unit_cost_override,
      'unit_cost', coalesce(l.unit_cost_override, nullif(l.avg_cost, 0), l.cost_price), 'source_line_id', l.line_id,
      'account_id', v_account, 'description', l.description);
  end loop;
  if v_movements = '{}' then
    raise exception 'Add at least one line with item + warehouse before posting.' using errcode = '23514';
  end if;
  v.journal_entry_id := app.move_stock(p_company_id, 'adjustment', jsonb_build_object('date', v.adjustment_date,
      'description', concat('Inventory adjustment ', v.adjustment_number, ': ' || nullif(v.description, '')), 'reference', v.adjustment_number,
      'source_type', 'inventory_adjustment', 'source_id', v.id), to_jsonb(v_movements), p_allow_negative);
  if v.journal_entry_id is null and p_must_post then
    raise exception 'Nothing to post: no value-changing lines on this adjustment.' using errcode = '23514';
  end if;
  update public.ledgra_inventory_adjustments set journal_entry_id = v.journal_entry_id,
    total_value_delta = (select coalesce(sum(value_delta), 0) from public.ledgra_stock_movements where source_id = v.id)
  where id = v.id returning * into v;
  return v;
end $$;
