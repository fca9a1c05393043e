-- What the books held of these lines when each was counted, and how far that is from it; of the others, on the day of the count.
create or replace function app.freeze_count(p_count_id uuid, p_line_ids uuid[]) returns integer language plpgsql security definer set search_path = '' as $$
declare v_lines integer;
begin
  update public.ledgra_stock_count_lines l set expected_quantity = greatest(x.quantity, 0), expected_unit_cost = x.cost,
    variance_quantity = coalesce(l.counted_quantity - x.quantity, 0), variance_value = coalesce(round((l.counted_quantity - x.quantity) * x.cost, 2), 0)
  from (
    select c.id, coalesce(s.avg_cost, 0) as cost, coalesce(s.quantity_on_hand, 0) - (
      select coalesce(sum(m.quantity_delta), 0) from public.ledgra_stock_movements m
      where m.item_id = c.item_id and m.warehouse_id = h.warehouse_id and m.movement_date > coalesce(c.counted_at, (h.count_date + 1)::timestamp at time zone 'utc')) as quantity
    from public.ledgra_stock_count_lines c join public.ledgra_stock_counts h on h.id = c.count_id
    left join public.ledgra_stock_locations s on s.item_id = c.item_id and s.warehouse_id = h.warehouse_id
    where c.count_id = p_count_id and c.id = any (p_line_ids)
  ) x where x.id = l.id;
  get diagnostics v_lines = row_count;
  return v_lines;
end $$;

create or replace function app.sum_count(p_count_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.ledgra_stock_counts c set total_lines = l.lines, total_variance_value = l.value
  from (select count(*) as lines, coalesce(sum(variance_value), 0) as value from public.ledgra_stock_count_lines where count_id = p_count_id) l
  where c.id = p_count_id
$$;

-- Goods may have been written up since, with a day before they were counted. Whether that changed what is missing or found.
create or replace function app.compare_count(p_count_id uuid) returns boolean language plpgsql security definer set search_path = '' as $$
declare
  v_found constant jsonb := (select jsonb_object_agg(id, variance_quantity) from public.ledgra_stock_count_lines where count_id = p_count_id);
begin
  perform app.freeze_count(p_count_id, array(select id from public.ledgra_stock_count_lines where count_id = p_count_id and counted_quantity is not null));
  perform app.sum_count(p_count_id);
  return v_found <> (select jsonb_object_agg(id, variance_quantity) from public.ledgra_stock_count_lines where count_id = p_count_id);
end $$;

create or replace function app.open_count(p_count_id uuid, p_capability text) returns public.ledgra_stock_counts
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_stock_counts;
begin
  select * into v from public.ledgra_stock_counts where id = p_count_id;
  perform app.require_finance(v.company_id, p_capability);
  perform app.lock_books(v.company_id);
  select * into v from public.ledgra_stock_counts where id = p_count_id for update;
  return v;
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

-- Goods come and go while people count, and what was counted on paper is typed in later: each line is compared with what the
-- books held when it was counted. That is now, or the evening of p_counted_on.
create or replace function public.ledgra_save_count_entries(p_count_id uuid, p_entries jsonb, p_counted_on date default null) returns integer language plpgsql security definer set search_path = '' as $$
declare
  v constant public.ledgra_stock_counts := app.open_count(p_count_id, 'purchases.edit');
  v_at constant timestamptz := least(now(), (p_counted_on + 1)::timestamp at time zone 'utc' - interval '1 second');
  v_saved integer;
  v_counted uuid[];
begin
  if v.status not in ('draft', 'in_progress') then
    raise exception 'This count is %, so its quantities stay as they are.', v.status using errcode = 'PT409';
  end if;
  v_counted := array(
    select l.id from public.ledgra_stock_count_lines l join jsonb_to_recordset(p_entries) e (line_id uuid, counted_quantity numeric) on e.line_id = l.id
    where l.count_id = p_count_id and round(e.counted_quantity, 6) is distinct from l.counted_quantity);
  update public.ledgra_stock_count_lines l set counted_quantity = x.counted, note = x.note,
    counted_at = case when l.id <> all (v_counted) then l.counted_at when x.counted is not null then v_at end,
    counted_by = case when l.id <> all (v_counted) then l.counted_by when x.counted is not null then auth.uid() end
  from (select line_id, round(counted_quantity, 6) as counted, nullif(trim(note), '') as note
    from jsonb_to_recordset(p_entries) e (line_id uuid, counted_quantity numeric, note text)) x
  where l.id = x.line_id and l.count_id = p_count_id;
  get diagnostics v_saved = row_count;
  perform app.freeze_count(p_count_id, v_counted);
  perform app.sum_count(p_count_id);
  return v_saved;
end $$;
select app.offer('public.ledgra_save_count_entries(uuid,jsonb,date)', 'authenticated');

create or replace function public.ledgra_move_stock_count(p_count_id uuid, p_from text, p_to text) returns jsonb language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_stock_counts;
begin
  v := app.open_count(p_count_id, case when p_to = 'approved' then 'purchases.approve' else 'purchases.edit' end);
  if v.status <> p_from then
    raise exception 'Someone else moved this count to % meanwhile.', replace(v.status, '_', ' ') using errcode = 'PT409';
  elsif p_to = 'posted' then
    raise exception 'Cannot move from % to %.', p_from, p_to using errcode = 'PT409';
  end if;
  if p_to in ('counted', 'approved') then perform app.compare_count(p_count_id); end if;
  update public.ledgra_stock_counts set status = p_to, counted_at = case when p_to = 'counted' and p_from = 'in_progress' then now() else counted_at end,
    approved_at = case when p_to = 'approved' then now() end, approved_by = case when p_to = 'approved' then auth.uid() end
  where id = p_count_id returning * into v;
  return to_jsonb(v);
end $$;
select app.offer('public.ledgra_move_stock_count(uuid,text,text)', 'authenticated');

-- What was counted more or less than expected becomes an adjustment.
create or replace function public.ledgra_post_stock_count(p_count_id uuid) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v constant public.ledgra_stock_counts := app.open_count(p_count_id, 'purchases.post');
  v_left integer;
  v_lines jsonb;
  a public.ledgra_inventory_adjustments;
  v_has_changed constant boolean := app.compare_count(p_count_id);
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
  elsif v_has_changed then
    raise exception 'Goods were moved with a date before this count since it was approved. Look at it and approve it again.' using errcode = 'PT409';
  elsif v_lines is null then
    raise exception 'No variances to post — every counted quantity matches the expected snapshot.' using errcode = '23514';
  end if;
  -- Goods without value are corrected in number alone.
  a := app.post_adjustment(v.company_id, jsonb_build_object('adjustment_date', v.count_date, 'description', 'Stocktake ' || v.count_number), v_lines, false, false);
  update public.ledgra_stock_counts set status = 'posted', adjustment_id = a.id where id = p_count_id;
  return jsonb_build_object('count_id', v.id, 'count_number', v.count_number, 'movements', jsonb_array_length(v_lines), 'total_value_delta', a.total_value_delta);
end $$;
select app.offer('public.ledgra_post_stock_count(uuid)', 'authenticated');
