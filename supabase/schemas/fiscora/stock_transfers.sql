create or replace function public.ledgra_issue_transfer(p_company_id uuid, p_header jsonb, p_lines jsonb, p_allow_negative_stock boolean default false)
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
select app.offer('public.ledgra_issue_transfer(uuid,jsonb,jsonb,boolean)', 'authenticated');

-- What arrived, by line, and when, if not on the day it left: from nothing to all that was sent. The rest stays in transit until it is adjusted.
create or replace function public.ledgra_receive_transfer(p_transfer_id uuid, p_lines jsonb, p_date date default null) returns jsonb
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
  elsif p_date < v.transfer_date then
    raise exception 'These goods left on %, so they can''t arrive before.', v.transfer_date using errcode = '23514';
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
  v.receive_journal_entry_id := app.move_stock(v.company_id, 'transfer_in', jsonb_build_object('date', coalesce(p_date, v.transfer_date),
      'description', 'Transfer ' || v.transfer_number || ' received', 'reference', v.transfer_number, 'source_type', 'stock_transfer', 'source_id', v.id, 'source_step', 'received'),
    (select coalesce(jsonb_agg(jsonb_build_object('item_id', item_id, 'warehouse_id', v.to_warehouse_id, 'quantity_delta', quantity_received,
      'unit_cost', unit_cost, 'source_line_id', id, 'account_id', v.in_transit_account_id, 'description', description) order by position), '[]')
     from public.ledgra_stock_transfer_lines where transfer_id = v.id and quantity_received > 0));
  update public.ledgra_stock_transfers set status = 'received', received_at = now(), receive_journal_entry_id = v.receive_journal_entry_id,
    in_transit_value = total_value - (select coalesce(sum(value_delta), 0) from public.ledgra_stock_movements where source_id = v.id and source_type = 'transfer_in')
  where id = v.id returning * into v;
  return to_jsonb(v);
end $$;
select app.offer('public.ledgra_receive_transfer(uuid,jsonb,date)', 'authenticated');
