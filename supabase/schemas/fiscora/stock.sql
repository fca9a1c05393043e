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

-- Moves stock at its moving average and posts what that is worth, in one entry; null where nothing has value.
-- What it takes is written at its first version. The parts are kept in an array, which grows in place.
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
        when m.override_unit_cost >= 0 then round(greatest(v_at.value + v_value, 0) / (v_at.quantity_on_hand + v_quantity), 6)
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
