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
