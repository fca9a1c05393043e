-- The lines of a return, with the accounts and tax rates under which they were sold.
create or replace function app.returned_lines(p_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_agg(jsonb_build_object('item_id', l.item_id, 'description', coalesce(nullif(trim(l.description), ''), i.name, 'Returned goods'),
    'quantity', l.quantity, 'unit_price', l.unit_price, 'amount', round(l.amount, digits), 'tax_amount', round(l.tax_amount, digits),
    'tax_rate_id', s.tax_rate_id, 'account_id', s.account_id) order by l.position)
  from public.ledgra_sales_return_lines l
  join (select id, app.booked_digits(currency) as digits from public.ledgra_sales_returns) r on r.id = l.return_id
  left join public.ledgra_invoice_lines s on s.id = l.original_invoice_line_id
  left join public.ledgra_items i on i.id = l.item_id
  where l.return_id = p_id
$$;

create or replace function public.ledgra_return_reasons(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    select coalesce(jsonb_agg(g order by count desc, reason), '[]') from (
      select coalesce(nullif(trim(r.reason), ''), 'Unspecified') as reason, count(*),
        sum(round(r.refund_amount / coalesce(r.exchange_rate, 1), n)) as refund_amount,
        coalesce(sum(l.units), 0) as units_returned, coalesce(sum(l.restocked), 0) as restocked_units
      from public.ledgra_sales_returns r
      cross join (select app.booked_digits(base_currency) as n from public.ledgra_companies where id = p_company_id) d
      left join (
        select return_id, sum(quantity) as units, sum(quantity) filter (where restock) as restocked
        from public.ledgra_sales_return_lines where company_id = p_company_id group by 1
      ) l on l.return_id = r.id
      where r.company_id = p_company_id and (p_from is null or return_date >= p_from) and (p_to is null or return_date <= p_to)
      group by 1) g);
end $$;
select app.offer('public.ledgra_return_reasons(uuid,date,date)', 'authenticated');

-- Of each line as much comes back as was sold, in however many returns.
create or replace function app.guard_returned() returns trigger language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  select coalesce(l.description, 'Line') as name, l.quantity, sum(r.quantity) as returned into v
  from public.ledgra_invoice_lines l
  join public.ledgra_sales_return_lines r on r.original_invoice_line_id = l.id
  join public.ledgra_sales_returns h on h.id = r.return_id and h.status <> 'cancelled'
  where l.id = new.original_invoice_line_id group by l.id;
  if v.returned > v.quantity then
    raise exception '%: % were invoiced, and % would be returned.', v.name, trim_scale(v.quantity), trim_scale(v.returned) using errcode = '23514';
  end if;
  return null;
end $$;

-- What was returned of an invoice's lines so far.
create or replace function public.ledgra_returned_quantities(p_invoice_id uuid) returns table (line_id uuid, quantity numeric)
language sql stable set search_path = '' as $$
  select r.original_invoice_line_id, sum(r.quantity)
  from public.ledgra_sales_return_lines r
  join public.ledgra_sales_returns h on h.id = r.return_id and h.status <> 'cancelled'
  where h.original_invoice_id = p_invoice_id and r.original_invoice_line_id is not null group by 1
$$;
select app.offer('public.ledgra_returned_quantities(uuid)', 'authenticated');

-- What left for an invoice, by item, and where from: with its own delivery notes or its order's, else with those of
-- its customer that nobody invoiced. Whatever a supplier sent counts as bought at the item's cost.
create or replace function app.delivered_goods(p_invoice_id uuid) returns table (item_id uuid, quantity numeric, cost numeric, warehouse_id uuid)
language sql stable security definer set search_path = '' as $$
  with notes as (
    select d.id, coalesce(d.invoice_id, o.converted_invoice_id) is not null as is_own
    from public.ledgra_invoices v join public.ledgra_delivery_notes d on d.company_id = v.company_id
    left join public.ledgra_sales_orders o on o.id = d.sales_order_id
    where v.id = p_invoice_id and (v.id in (d.invoice_id, o.converted_invoice_id)
      or d.contact_id = v.contact_id and d.invoice_id is null and o.converted_invoice_id is null)
  ), left_with as (
    select m.item_id, n.is_own, -m.quantity_delta as quantity, -m.value_delta as cost, m.warehouse_id, m.created_at
    from notes n join public.ledgra_stock_movements m on m.source_id = n.id and m.source_type = 'sale'
    union all
    select l.item_id, true, l.shipped_quantity, l.shipped_quantity * i.cost_price, null, null
    from public.ledgra_sales_orders o join public.ledgra_sales_order_lines l on l.order_id = o.id join public.ledgra_items i on i.id = l.item_id
    where o.converted_invoice_id = p_invoice_id and l.fulfillment_method = 'dropship' and l.shipped_quantity > 0
  )
  select item_id, sum(quantity), sum(cost), (array_agg(warehouse_id order by created_at desc) filter (where warehouse_id is not null))[1]
  from (select *, bool_or(is_own) over (partition by item_id) as has_own from left_with) l
  where is_own or not has_own group by 1
$$;

-- Puts returned goods back at what they left for, and no more of them than left.
create or replace function app.receive_return(p_id uuid) returns uuid language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_sales_returns;
begin
  select * into strict v from public.ledgra_sales_returns where id = p_id;
  return app.move_stock(v.company_id, 'sale_return', jsonb_build_object('date', v.return_date,
      'description', 'Return ' || v.rma_number, 'reference', v.rma_number, 'source_type', 'sales_return', 'source_id', v.id), (
    with back as (
      select m.item_id, sum(m.quantity_delta) as quantity
      from public.ledgra_sales_returns r join public.ledgra_stock_movements m on m.source_id = r.id and m.source_type = 'sale_return'
      where r.original_invoice_id = v.original_invoice_id group by 1
    ), lines as (
      select l.*, i.cost_price, coalesce(d.cost / nullif(d.quantity, 0), last.unit_cost) as left_at,
        coalesce(v.warehouse_id, d.warehouse_id, last.warehouse_id, app.default_warehouse(v.company_id)) as to_warehouse_id,
        case when v.original_invoice_id is null then l.quantity else least(l.quantity, coalesce(d.quantity, 0) - coalesce(b.quantity, 0)
          - (sum(l.quantity) over (partition by l.item_id order by l.position, l.id) - l.quantity)) end as restocked
      from public.ledgra_sales_return_lines l join public.ledgra_items i on i.id = l.item_id
      left join app.delivered_goods(v.original_invoice_id) d on d.item_id = l.item_id
      left join back b on b.item_id = l.item_id
      left join lateral (
        select m.unit_cost, m.warehouse_id from public.ledgra_stock_movements m
        where v.original_invoice_id is null and m.item_id = l.item_id and m.source_type = 'sale'
        order by m.movement_date desc, m.created_at desc limit 1
      ) last on true
      where l.return_id = p_id and l.restock
    )
    select coalesce(jsonb_agg(jsonb_build_object('item_id', item_id, 'quantity_delta', restocked, 'source_line_id', id, 'description', description,
      'unit_cost', coalesce(left_at, cost_price), 'warehouse_id', to_warehouse_id) order by position), '[]')
    from lines where restocked > 0));
end $$;

create or replace function public.ledgra_take_back_refund(p_return_id uuid, p_reason text default null, p_date date default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_sales_returns;
  v_note public.ledgra_credit_notes;
  v_entry uuid;
begin
  select * into v from public.ledgra_sales_returns where id = p_return_id;
  perform app.require_finance(v.company_id, 'sales.post');
  perform app.lock_books(v.company_id);
  select * into v from public.ledgra_sales_returns where id = p_return_id for update;
  if v.status is distinct from 'refunded' then
    raise exception 'This return isn''t refunded.' using errcode = 'PT409';
  end if;
  select * into v_note from public.ledgra_credit_notes where id = v.refund_credit_note_id;
  if v_note.status in ('open', 'closed') then
    raise exception 'Void credit note % first.', v_note.credit_number using errcode = 'PT409';
  end if;
  v_entry := app.entry_of(v.company_id, 'sales_return', v.id, 'refunded');
  if v_entry is not null then perform app.take_entry_back(v_entry, p_reason, p_date); end if;
  update public.ledgra_sales_returns set status = 'received', refund_credit_note_id = null where id = v.id;
  delete from public.ledgra_credit_notes where id = v_note.id and status = 'draft';
end $$;
select app.offer('public.ledgra_take_back_refund(uuid,text,date)', 'authenticated');

-- Back from "refunded" leads only through the function above, which takes the money's entry along.
create or replace function app.keep_refund() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if app.entry_of(new.company_id, 'sales_return', new.id, 'refunded') is not null or new.refund_credit_note_id is not null then
    raise exception 'Take the refund back instead.' using errcode = 'PT409', detail = 'status';
  end if;
  return new;
end $$;
