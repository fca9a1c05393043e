-- What people do with stock outside buying and selling: correct it, move it between warehouses, count it and
-- bring in what was there before. Each is one function that moves the stock and posts what it is worth.

-- What a document here is stored with, and no more.
create function app.stock_header(p_company_id uuid, p_header jsonb, p_keys text[]) returns jsonb
language plpgsql immutable set search_path = '' as $$
begin
  perform app.require_keys(p_header, p_keys);
  return jsonb_strip_nulls(p_header) || jsonb_build_object('company_id', p_company_id);
end $$;

-- ---------------------------------------------------------------- adjustments

-- Which account takes the other side. src/lib/stock/adjustments.ts says the same for plans.
create function app.adjustment_role(p_reason text, p_quantity numeric) returns text language sql immutable set search_path = '' as $$
  select case
    when p_reason = 'revaluation' then 'revaluation'
    when p_reason = 'found_stock' or p_quantity > 0 then 'gain'
    when p_reason in ('damage', 'expired', 'write_off') then 'write_off'
    else 'shrinkage' end
$$;

-- Corrects stock, with the caller's right checked before. Lines name item_id, warehouse_id, quantity_delta and
-- reason, and where they apply value_delta, unit_cost_override and description.
create function app.post_adjustment(p_company_id uuid, p_header jsonb, p_lines jsonb, p_allow_negative boolean default false, p_must_post boolean default true)
returns public.ledgra_inventory_adjustments language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_inventory_adjustments;
  v_movements jsonb := '[]';
  v_account uuid;
  v_role text;
  l record;
begin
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
  if v_movements = '[]' then
    raise exception 'Add at least one line with item + warehouse before posting.' using errcode = '23514';
  end if;
  v.journal_entry_id := app.move_stock(p_company_id, 'adjustment', jsonb_build_object('date', v.adjustment_date,
      'description', concat('Inventory adjustment ', v.adjustment_number, ': ' || nullif(v.description, '')), 'reference', v.adjustment_number,
      'source_type', 'inventory_adjustment', 'source_id', v.id), v_movements, p_allow_negative);
  if v.journal_entry_id is null and p_must_post then
    raise exception 'Nothing to post: no value-changing lines on this adjustment.' using errcode = '23514';
  end if;
  update public.ledgra_inventory_adjustments set journal_entry_id = v.journal_entry_id,
    total_value_delta = (select coalesce(sum(value_delta), 0) from public.ledgra_stock_movements where source_id = v.id)
  where id = v.id returning * into v;
  return v;
end $$;

create function public.ledgra_post_adjustment(p_company_id uuid, p_header jsonb, p_lines jsonb, p_allow_negative_stock boolean default false)
returns jsonb language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_inventory_adjustments;
begin
  perform app.require_finance(p_company_id, 'purchases.post');
  v := app.post_adjustment(p_company_id, p_header, p_lines, p_allow_negative_stock);
  return to_jsonb(v) || jsonb_build_object('movements', (select count(*) from public.ledgra_stock_movements where source_id = v.id and source_type = 'adjustment'));
end $$;
select app.offer('public.ledgra_post_adjustment(uuid, jsonb, jsonb, boolean)', 'authenticated');

-- ---------------------------------------------------------------- transfers

create function public.ledgra_issue_transfer(p_company_id uuid, p_header jsonb, p_lines jsonb, p_allow_negative_stock boolean default false)
returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_stock_transfers;
  l record;
begin
  perform app.require_finance(p_company_id, 'purchases.post');
  perform app.lock_books(p_company_id);
  if p_header ->> 'from_warehouse_id' is null then
    raise exception 'Pick a source warehouse.' using errcode = '23514';
  elsif p_header ->> 'to_warehouse_id' is null then
    raise exception 'Pick a destination warehouse.' using errcode = '23514';
  elsif p_header ->> 'from_warehouse_id' = p_header ->> 'to_warehouse_id' then
    raise exception 'Source and destination warehouses must differ.' using errcode = '23514';
  end if;
  v.id := app.write_row('ledgra_stock_transfers', app.stock_header(p_company_id, p_header, '{transfer_date,from_warehouse_id,to_warehouse_id,
      in_transit_account_id,notes}') || jsonb_build_object('transfer_number', app.next_number(p_company_id, 'stock_transfer', 'TRF')));
  select * into strict v from public.ledgra_stock_transfers where id = v.id;
  for l in
    select n, x.*, i.name, i.track_inventory, count(*) over (partition by x.item_id) as uses
    from jsonb_array_elements(p_lines) with ordinality e (line, n)
    cross join lateral jsonb_to_record(e.line) x (item_id uuid, quantity numeric, description text)
    left join public.ledgra_items i on i.id = x.item_id and i.company_id = p_company_id
    order by n
  loop
    if l.name is null then
      raise exception 'Pick an item.' using errcode = '23514';
    elsif not l.track_inventory then
      raise exception '% is not a stocked item.', l.name using errcode = '23514';
    elsif l.quantity is null or round(l.quantity, 6) <= 0 then
      raise exception 'Quantity must be > 0.' using errcode = '23514';
    elsif l.uses > 1 then
      raise exception '% appears on more than one line — combine them.', l.name using errcode = '23514';
    end if;
    insert into public.ledgra_stock_transfer_lines (company_id, transfer_id, position, item_id, quantity, description)
    values (p_company_id, v.id, l.n - 1, l.item_id, round(l.quantity, 6), l.description);
  end loop;
  if not exists (select from public.ledgra_stock_transfer_lines where transfer_id = v.id) then
    raise exception 'Add at least one transfer line.' using errcode = '23514';
  end if;
  v.issue_journal_entry_id := app.move_stock(p_company_id, 'transfer_out', jsonb_build_object('date', v.transfer_date,
      'description', 'Transfer ' || v.transfer_number || ' issued', 'reference', v.transfer_number, 'source_type', 'stock_transfer', 'source_id', v.id, 'source_step', 'issued'),
    (select jsonb_agg(jsonb_build_object('item_id', item_id, 'warehouse_id', v.from_warehouse_id, 'quantity_delta', -quantity, 'source_line_id', id,
      'account_id', v.in_transit_account_id, 'description', description) order by position)
     from public.ledgra_stock_transfer_lines where transfer_id = v.id), p_allow_negative_stock);
  update public.ledgra_stock_transfer_lines t set unit_cost = m.unit_cost
  from public.ledgra_stock_movements m where m.source_line_id = t.id and m.source_type = 'transfer_out' and t.transfer_id = v.id;
  update public.ledgra_stock_transfers t set issue_journal_entry_id = v.issue_journal_entry_id, total_value = m.value, in_transit_value = m.value
  from (select -sum(value_delta) as value from public.ledgra_stock_movements where source_id = v.id and source_type = 'transfer_out') m
  where t.id = v.id returning t.* into v;
  return to_jsonb(v);
end $$;
select app.offer('public.ledgra_issue_transfer(uuid, jsonb, jsonb, boolean)', 'authenticated');

-- What arrived, by line: from nothing to all that was sent. The rest stays in transit until it is adjusted.
create function public.ledgra_receive_transfer(p_transfer_id uuid, p_lines jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_stock_transfers;
  v_wrong text;
begin
  select * into v from public.ledgra_stock_transfers where id = p_transfer_id;
  perform app.require_finance(v.company_id, 'purchases.post');
  perform app.lock_books(v.company_id);
  select * into strict v from public.ledgra_stock_transfers where id = p_transfer_id for update;
  if v.status <> 'issued' then
    raise exception 'Transfer % was already received.', v.transfer_number using errcode = 'PT409';
  end if;
  update public.ledgra_stock_transfer_lines t set quantity_received = coalesce(
    (select round((x ->> 'quantity_received')::numeric, 6) from jsonb_array_elements(p_lines) x where x ->> 'line_id' = t.id::text limit 1), t.quantity)
  where transfer_id = v.id
    and coalesce((select (x ->> 'quantity_received')::numeric from jsonb_array_elements(p_lines) x where x ->> 'line_id' = t.id::text limit 1), t.quantity)
      between 0 and t.quantity;
  select i.name || ': between 0 and ' || trim_scale(t.quantity) || ' can arrive.' into v_wrong
  from public.ledgra_stock_transfer_lines t join public.ledgra_items i on i.id = t.item_id
  where t.transfer_id = v.id and t.quantity_received is null order by t.position limit 1;
  if v_wrong is not null then raise exception '%', v_wrong using errcode = '23514'; end if;
  v.receive_journal_entry_id := app.move_stock(v.company_id, 'transfer_in', jsonb_build_object('date', (now() at time zone 'utc')::date,
      'description', 'Transfer ' || v.transfer_number || ' received', 'reference', v.transfer_number, 'source_type', 'stock_transfer', 'source_id', v.id, 'source_step', 'received'),
    (select coalesce(jsonb_agg(jsonb_build_object('item_id', item_id, 'warehouse_id', v.to_warehouse_id, 'quantity_delta', quantity_received,
      'unit_cost', unit_cost, 'source_line_id', id, 'account_id', v.in_transit_account_id, 'description', description) order by position), '[]')
     from public.ledgra_stock_transfer_lines where transfer_id = v.id and quantity_received > 0));
  update public.ledgra_stock_transfers set status = 'received', received_at = now(), receive_journal_entry_id = v.receive_journal_entry_id,
    in_transit_value = total_value - (select coalesce(sum(value_delta), 0) from public.ledgra_stock_movements where source_id = v.id and source_type = 'transfer_in')
  where id = v.id returning * into v;
  return to_jsonb(v);
end $$;
select app.offer('public.ledgra_receive_transfer(uuid, jsonb)', 'authenticated');

-- ---------------------------------------------------------------- what was there before

create function public.ledgra_post_opening_stock(p_company_id uuid, p_opening jsonb, p_lines jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_id constant uuid := gen_random_uuid();
  v_reference constant text := nullif(trim(p_opening ->> 'reference'), '');
  v_inventory constant uuid := app.default_account(p_company_id, 'inventory');
  v_equity uuid;
  v_entry uuid;
  l record;
begin
  perform app.require_finance(p_company_id, 'purchases.post');
  perform app.require_keys(p_opening, '{posting_date,reference,opening_equity_account_id}');
  v_equity := coalesce((p_opening ->> 'opening_equity_account_id')::uuid, app.default_account(p_company_id, 'opening_balance_equity'));
  if v_equity is null then
    raise exception 'Opening Balance Equity account is required' using errcode = '23514';
  elsif v_equity = v_inventory or exists (select from jsonb_array_elements(p_lines) x join public.ledgra_items i
    on i.id = (x ->> 'item_id')::uuid and i.inventory_account_id = v_equity) then
    raise exception 'Inventory and Opening Equity accounts must be different' using errcode = '23514';
  end if;
  for l in
    select x.*, i.track_inventory, i.name, count(*) over (partition by x.item_id, x.warehouse_id) as uses
    from jsonb_to_recordset(p_lines) x (item_id uuid, warehouse_id uuid, quantity numeric, unit_cost numeric)
    left join public.ledgra_items i on i.id = x.item_id and i.company_id = p_company_id
  loop
    if l.name is null then raise exception 'Pick an item' using errcode = '23514';
    elsif l.warehouse_id is null then raise exception 'Pick a warehouse' using errcode = '23514';
    elsif not l.track_inventory then raise exception '% is not a stocked item.', l.name using errcode = '23514';
    elsif l.quantity is null or l.quantity <= 0 then raise exception 'Enter at least one line with a positive quantity' using errcode = '23514';
    elsif l.unit_cost is null or l.unit_cost <= 0 then raise exception 'Unit cost must be > 0 when quantity > 0' using errcode = '23514';
    elsif l.uses > 1 then raise exception 'Same item & warehouse already appears on this opening balance' using errcode = '23514';
    end if;
  end loop;
  if jsonb_array_length(p_lines) = 0 then
    raise exception 'Enter at least one line with a positive quantity' using errcode = '23514';
  end if;
  v_entry := app.move_stock(p_company_id, 'opening', jsonb_strip_nulls(jsonb_build_object('date', p_opening ->> 'posting_date',
      'description', concat('Inventory opening balance', ' — ' || v_reference), 'reference', v_reference,
      'source_type', 'inventory_opening', 'source_id', v_id)),
    (select jsonb_agg(jsonb_build_object('item_id', x ->> 'item_id', 'warehouse_id', x ->> 'warehouse_id', 'quantity_delta', x -> 'quantity',
      'unit_cost', x -> 'unit_cost', 'account_id', v_equity, 'description', 'Opening balance')) from jsonb_array_elements(p_lines) x));
  return jsonb_build_object('journal_entry_id', v_entry, 'movements', jsonb_array_length(p_lines));
end $$;
select app.offer('public.ledgra_post_opening_stock(uuid, jsonb, jsonb)', 'authenticated');

-- ---------------------------------------------------------------- counts

-- What the books expect, as it stands now.
create function app.freeze_count(p_count_id uuid) returns integer language plpgsql security definer set search_path = '' as $$
declare v_lines integer;
begin
  update public.ledgra_stock_count_lines l set expected_quantity = greatest(x.quantity, 0), expected_unit_cost = x.cost,
    variance_quantity = case when l.counted_quantity is null then 0 else l.counted_quantity - greatest(x.quantity, 0) end,
    variance_value = case when l.counted_quantity is null then 0 else round((l.counted_quantity - greatest(x.quantity, 0)) * x.cost, 2) end
  from (
    select c.id, coalesce(s.quantity_on_hand, 0) as quantity, coalesce(s.avg_cost, 0) as cost
    from public.ledgra_stock_count_lines c join public.ledgra_stock_counts h on h.id = c.count_id
    left join public.ledgra_stock_locations s on s.item_id = c.item_id and s.warehouse_id = h.warehouse_id
    where c.count_id = p_count_id
  ) x where x.id = l.id;
  get diagnostics v_lines = row_count;
  return v_lines;
end $$;

create function app.sum_count(p_count_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.ledgra_stock_counts c set total_lines = l.lines, total_variance_value = l.value
  from (select count(*) as lines, coalesce(sum(variance_value), 0) as value from public.ledgra_stock_count_lines where count_id = p_count_id) l
  where c.id = p_count_id
$$;

create function app.open_count(p_count_id uuid, p_capability text) returns public.ledgra_stock_counts
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_stock_counts;
begin
  select * into v from public.ledgra_stock_counts where id = p_count_id;
  perform app.require_finance(v.company_id, p_capability);
  perform app.lock_books(v.company_id);
  select * into v from public.ledgra_stock_counts where id = p_count_id for update;
  return v;
end $$;

create function public.ledgra_create_stock_count(p_company_id uuid, p_header jsonb, p_item_ids uuid[]) returns jsonb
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
  perform app.freeze_count(v_id);
  perform app.sum_count(v_id);
  return (select to_jsonb(c) from public.ledgra_stock_counts c where id = v_id);
end $$;
select app.offer('public.ledgra_create_stock_count(uuid, jsonb, uuid[])', 'authenticated');

create function public.ledgra_freeze_stock_count(p_count_id uuid) returns integer language plpgsql security definer set search_path = '' as $$
declare
  v constant public.ledgra_stock_counts := app.open_count(p_count_id, 'purchases.edit');
  v_lines integer;
begin
  if v.status not in ('draft', 'in_progress') then
    raise exception 'Only draft or in-progress counts can be re-frozen.' using errcode = 'PT409';
  end if;
  v_lines := app.freeze_count(p_count_id);
  update public.ledgra_stock_counts set status = 'in_progress', frozen_at = now(), frozen_by = auth.uid() where id = p_count_id;
  perform app.sum_count(p_count_id);
  return v_lines;
end $$;
select app.offer('public.ledgra_freeze_stock_count(uuid)', 'authenticated');

create function public.ledgra_save_count_entries(p_count_id uuid, p_entries jsonb) returns integer language plpgsql security definer set search_path = '' as $$
declare
  v constant public.ledgra_stock_counts := app.open_count(p_count_id, 'purchases.edit');
  v_saved integer;
begin
  if v.status not in ('draft', 'in_progress') then
    raise exception 'This count is %, so its quantities stay as they are.', v.status using errcode = 'PT409';
  end if;
  update public.ledgra_stock_count_lines l set counted_quantity = x.counted, note = x.note,
    variance_quantity = coalesce(x.counted - l.expected_quantity, 0),
    variance_value = coalesce(round((x.counted - l.expected_quantity) * l.expected_unit_cost, 2), 0),
    counted_at = case when x.counted is not null then now() end, counted_by = case when x.counted is not null then auth.uid() end
  from (select line_id, round(counted_quantity, 6) as counted, nullif(trim(note), '') as note
    from jsonb_to_recordset(p_entries) e (line_id uuid, counted_quantity numeric, note text)) x
  where l.id = x.line_id and l.count_id = p_count_id;
  get diagnostics v_saved = row_count;
  perform app.sum_count(p_count_id);
  return v_saved;
end $$;
select app.offer('public.ledgra_save_count_entries(uuid, jsonb)', 'authenticated');

create function public.ledgra_move_stock_count(p_count_id uuid, p_from text, p_to text) returns jsonb language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_stock_counts;
begin
  v := app.open_count(p_count_id, case when p_to = 'approved' then 'purchases.approve' else 'purchases.edit' end);
  if v.status <> p_from then
    raise exception 'Someone else moved this count to % meanwhile.', replace(v.status, '_', ' ') using errcode = 'PT409';
  elsif p_to = 'posted' then
    raise exception 'Cannot move from % to %.', p_from, p_to using errcode = 'PT409';
  end if;
  update public.ledgra_stock_counts set status = p_to, counted_at = case when p_to = 'counted' and p_from = 'in_progress' then now() else counted_at end,
    approved_at = case when p_to = 'approved' then now() end, approved_by = case when p_to = 'approved' then auth.uid() end
  where id = p_count_id returning * into v;
  return to_jsonb(v);
end $$;
select app.offer('public.ledgra_move_stock_count(uuid, text, text)', 'authenticated');

-- What was counted more or less than expected becomes an adjustment.
create function public.ledgra_post_stock_count(p_count_id uuid) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v constant public.ledgra_stock_counts := app.open_count(p_count_id, 'purchases.post');
  v_left integer;
  v_lines jsonb;
  a public.ledgra_inventory_adjustments;
begin
  select count(*) filter (where counted_quantity is null), jsonb_agg(jsonb_build_object('item_id', item_id, 'warehouse_id', v.warehouse_id,
      'quantity_delta', variance_quantity, 'reason', 'cycle_count', 'description', note) order by position) filter (where variance_quantity <> 0)
  into v_left, v_lines from public.ledgra_stock_count_lines where count_id = p_count_id;
  if v.status <> 'approved' then
    raise exception 'Only an approved count can be posted.' using errcode = 'PT409';
  elsif v.frozen_at is null then
    raise exception 'Freeze the expected snapshot before posting the count.' using errcode = '23514';
  elsif v_left > 0 then
    raise exception '% line% still need to be counted.', v_left, case when v_left = 1 then '' else 's' end using errcode = '23514';
  elsif v_lines is null then
    raise exception 'No variances to post — every counted quantity matches the expected snapshot.' using errcode = '23514';
  end if;
  -- Goods without value are corrected in number alone.
  a := app.post_adjustment(v.company_id, jsonb_build_object('adjustment_date', v.count_date, 'description', 'Stocktake ' || v.count_number), v_lines, false, false);
  update public.ledgra_stock_counts set status = 'posted', adjustment_id = a.id where id = p_count_id;
  return jsonb_build_object('count_id', v.id, 'count_number', v.count_number, 'movements', jsonb_array_length(v_lines), 'total_value_delta', a.total_value_delta);
end $$;
select app.offer('public.ledgra_post_stock_count(uuid)', 'authenticated');

-- ---------------------------------------------------------------- warehouses

-- One warehouse is the usual one; the other steps back in the same moment.
create function public.ledgra_set_default_warehouse(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare v_company constant uuid := (select company_id from public.ledgra_warehouses where id = p_id);
begin
  if not coalesce(v_company = any (app.my_finance_companies('sales.edit')), false) then
    perform app.require_finance(v_company, 'purchases.edit');
  end if;
  update public.ledgra_warehouses set is_default = false where company_id = v_company and is_default and id <> p_id;
  update public.ledgra_warehouses set is_default = true where id = p_id;
end $$;
select app.offer('public.ledgra_set_default_warehouse(uuid)', 'authenticated');

-- ---------------------------------------------------------------- packages and their way

-- Packs quantities of an order's lines. Packed counts as shipped for the order; the stock stays until the package leaves.
create function public.ledgra_build_package(p_company_id uuid, p_package jsonb, p_lines jsonb) returns jsonb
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
select app.offer('public.ledgra_build_package(uuid, jsonb, jsonb)', 'authenticated');

-- Takes a package to its next status. What leaves the house gets a delivery note, which moves the stock and posts its cost.
create function public.ledgra_advance_package(p_package_id uuid, p_status text, p_shipment jsonb default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_packages;
  v_id uuid;
begin
  select * into v from public.ledgra_packages where id = p_package_id;
  perform app.require_finance(v.company_id, case when p_status = 'shipped' then 'sales.post' else 'sales.edit' end);
  perform app.lock_books(v.company_id);
  select * into strict v from public.ledgra_packages where id = p_package_id for update;
  if p_status = 'shipped' then
    if v.status <> 'packed' then raise exception 'Only packed packages can be shipped' using errcode = 'PT409'; end if;
    v.delivery_note_id := app.save_document(v.company_id, 'delivery_note', jsonb_strip_nulls(jsonb_build_object('sales_order_id', v.sales_order_id,
        'contact_id', v.contact_id, 'notes', v.notes, 'carrier', p_shipment ->> 'carrier', 'tracking_number', p_shipment ->> 'tracking_number')),
      (select jsonb_agg(jsonb_build_object('item_id', item_id, 'description', description, 'quantity', quantity, 'sales_order_line_id', sales_order_line_id)
        order by position) from public.ledgra_package_items where package_id = v.id));
    update public.ledgra_packages set delivery_note_id = v.delivery_note_id where id = v.id;
    perform app.move_document('delivery_note', v.delivery_note_id, 'packed');
    perform app.move_document('delivery_note', v.delivery_note_id, 'shipped');
    if p_shipment is not null then
      perform app.require_keys(p_shipment, '{carrier,carrier_account_id,service_level,tracking_number,tracking_url,cost,currency}');
      if coalesce(trim(p_shipment ->> 'carrier'), '') = '' then raise exception 'Carrier is required' using errcode = '23514';
      elsif coalesce(p_shipment ->> 'tracking_url', 'https://') !~* '^\s*https?://' then
        raise exception 'Tracking URL must start with http:// or https://' using errcode = '23514';
      end if;
      v_id := app.write_row('ledgra_shipments', jsonb_strip_nulls(p_shipment) || jsonb_build_object('company_id', v.company_id, 'package_id', v.id, 'last_status_at', now()));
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
select app.offer('public.ledgra_advance_package(uuid, text, jsonb)', 'authenticated');

-- ---------------------------------------------------------------- back-orders

create function public.ledgra_move_backorder(p_line_id uuid, p_status text) returns void language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance((select company_id from public.ledgra_sales_order_lines where id = p_line_id), 'sales.edit');
  update public.ledgra_sales_order_lines set backorder_status = p_status,
    backorder_released_at = case when p_status = 'released' then now() else backorder_released_at end,
    backorder_quantity = case when p_status = 'cancelled' then 0 else backorder_quantity end
  where id = p_line_id and backorder_quantity > 0 and p_status in ('released', 'cancelled');
  if not found then raise exception 'This is no back-order any more.' using errcode = 'PT409'; end if;
end $$;
select app.offer('public.ledgra_move_backorder(uuid, text)', 'authenticated');

-- Releases what the stock covers, the earliest promise first. What was released before and isn't packed yet keeps its share.
create function public.ledgra_release_backorders(p_company_id uuid) returns integer language plpgsql security definer set search_path = '' as $$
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

-- ---------------------------------------------------------------- tracking

-- What is known of a shipment's way, and where it stands since.
create function public.ledgra_add_tracking_event(p_shipment_id uuid, p_event jsonb) returns void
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
select app.offer('public.ledgra_add_tracking_event(uuid, jsonb)', 'authenticated');

-- ---------------------------------------------------------------- goods that the supplier sends straight to the customer

-- Orders lines of a sales order from a supplier, who ships them. They never enter the stock, so their cost goes to the goods sold.
create function public.ledgra_create_drop_shipment(p_company_id uuid, p_shipment jsonb, p_lines jsonb) returns jsonb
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
select app.offer('public.ledgra_create_drop_shipment(uuid, jsonb, jsonb)', 'authenticated');

create function public.ledgra_advance_drop_shipment(p_id uuid, p_status text, p_tracking_number text default null) returns void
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
select app.offer('public.ledgra_advance_drop_shipment(uuid, text, text)', 'authenticated');
