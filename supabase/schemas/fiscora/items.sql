create or replace function app.guard_item() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if not exists (select from public.ledgra_stock_locations where item_id = old.id and (quantity_on_hand <> 0 or value <> 0)) then return new; end if;
  if not new.track_inventory then
    raise exception '"%" is in stock, so it stays tracked.', old.name using errcode = 'PT409';
  end if;
  new.cost_price := old.cost_price;
  return new;
end $$;

-- What was in stock on a day, and worth what its movements were: the inventory accounts held the same. Prices are today's.
create or replace function public.ledgra_inventory_valuation(p_company_id uuid, p_day date default null) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with stock as (
      select item_id, sum(quantity_on_hand) as quantity, sum(value) as value from public.ledgra_stock_locations
      where p_day is null and company_id = p_company_id group by 1
      union all
      select item_id, sum(quantity_delta), sum(value_delta) from public.ledgra_stock_movements
      where company_id = p_company_id and movement_date < (p_day + 1)::timestamp at time zone 'utc' group by 1
    ), valued as (
      select i.*, coalesce(s.quantity, 0) as quantity, coalesce(s.value, 0) as value,
        case when s.quantity > 0 then greatest(s.value / s.quantity, 0) else i.cost_price end as cost
      from public.ledgra_items i left join stock s on s.item_id = i.id
      where i.company_id = p_company_id and i.track_inventory and (i.is_active or s.quantity <> 0 or s.value <> 0)
    )
    select coalesce(jsonb_agg(r order by "valueCost" desc, name), '[]') from (
      select id, name, sku, quantity, cost as "unitCost", unit_price as "unitPrice", value as "valueCost",
        quantity * unit_price as "valueRetail", case when unit_price > 0 then (unit_price - cost) / unit_price * 100 else 0 end as margin,
        coalesce(quantity <= reorder_point, false) as "lowStock"
      from valued) r);
end $$;
select app.offer('public.ledgra_inventory_valuation(uuid,date)', 'authenticated');

-- What the ledger has, and what documents and stock say that it should have, at the end of a day or of all.
create or replace function public.ledgra_check_books(p_company_id uuid, p_day date default null) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with posted as materialized (
      select account_id, sum(debit) as debit, sum(credit) as credit from app.ledger_sums(p_company_id, null, p_day) group by 1
    ), stock as (
      select distinct coalesce(i.inventory_account_id, app.posting_account(p_company_id, 'inventory')) as id
      from public.ledgra_items i where i.company_id = p_company_id and i.track_inventory
    ), pairs as (
      select 1 as n, 'balance' as key, sum(debit) as booked, sum(credit) as expected, '{}'::uuid[] as account_ids from posted
      union all
      select 2, 'receivables', sum(debit - credit), app.documents_due(p_company_id, 'invoice', p_day), array_agg(account_id)
      from posted where account_id in (select app.control_accounts(p_company_id, 'invoice'))
      union all
      select 3, 'payables', sum(credit - debit), app.documents_due(p_company_id, 'bill', p_day), array_agg(account_id)
      from posted where account_id in (select app.control_accounts(p_company_id, 'bill'))
      union all
      select 4, 'inventory', sum(debit - credit), case when p_day is null
          then (select sum(value) from public.ledgra_stock_locations where company_id = p_company_id)
          else (select sum(value_delta) from public.ledgra_stock_movements
            where company_id = p_company_id and movement_date < (p_day + 1)::timestamp at time zone 'utc') end, array_agg(account_id)
      from posted where account_id in (select id from stock)
    )
    select jsonb_agg(jsonb_build_object('key', key, 'booked', coalesce(booked, 0), 'expected', coalesce(expected, 0),
      'account_ids', coalesce(account_ids, '{}')) order by n) from pairs);
end $$;
select app.offer('public.ledgra_check_books(uuid,date)', 'authenticated');

-- What is in stock leaves the account that it came to.
create or replace function app.keep_inventory_account() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_default constant uuid := app.posting_account(new.company_id, 'inventory');
begin
  if coalesce(new.inventory_account_id, v_default) is distinct from coalesce(old.inventory_account_id, v_default)
    and exists (select from public.ledgra_stock_locations where item_id = new.id and value <> 0)
  then
    raise exception '"%" is in stock, so its inventory account stays.', new.name using errcode = 'PT409';
  end if;
  return new;
end $$;

create or replace function public.ledgra_post_opening_stock(p_company_id uuid, p_opening jsonb, p_lines jsonb) returns jsonb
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
select app.offer('public.ledgra_post_opening_stock(uuid,jsonb,jsonb)', 'authenticated');

create or replace function app.tell_of_stock() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.tell_finance(new.company_id, 'low_stock', jsonb_build_object('id', new.id,
    'text', format('%s is running low: %s left.', new.name, trim_scale(new.quantity_on_hand))));
  return null;
end $$;
