-- The warehouse that goods leave from or come to where nothing names one.
create or replace function app.default_warehouse(p_company_id uuid) returns uuid language sql stable security definer set search_path = '' as $$
  select id from public.ledgra_warehouses where company_id = p_company_id and is_active order by is_default desc, created_at, id limit 1
$$;

-- One warehouse is the usual one; the other steps back in the same moment.
create or replace function public.ledgra_set_default_warehouse(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare v_company constant uuid := (select company_id from public.ledgra_warehouses where id = p_id);
begin
  if not coalesce(v_company = any (app.my_finance_companies('sales.edit')), false) then
    perform app.require_finance(v_company, 'purchases.edit');
  end if;
  update public.ledgra_warehouses set is_default = false where company_id = v_company and is_default and id <> p_id;
  update public.ledgra_warehouses set is_default = true where id = p_id;
end $$;
select app.offer('public.ledgra_set_default_warehouse(uuid)', 'authenticated');

-- Where else there is some of what a warehouse lacks, as the end of a sentence.
create or replace function app.stock_elsewhere(p_item_id uuid, p_warehouse_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce((
    select ' in ' || here.name || '. Elsewhere: ' || string_agg(w.name || ' ' || trim_scale(l.quantity_on_hand), ', ' order by l.quantity_on_hand desc, w.name) || '.'
    from public.ledgra_stock_locations l join public.ledgra_warehouses w on w.id = l.warehouse_id
    cross join (select name from public.ledgra_warehouses where id = p_warehouse_id) here
    where l.item_id = p_item_id and l.warehouse_id <> p_warehouse_id and l.quantity_on_hand > 0 group by here.name), '')
$$;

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
